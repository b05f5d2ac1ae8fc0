#pragma once
// Loads data that several screens share, at login and again when a screen opens. With a callback, a loading overlay is
// shown, and a toast if the request fails. Wrap callbacks that use a screen in `ifValid`.

#include <functional>
#include <string>

#include "engine/io/Json.h"
#include "src/player/Lists.h"

namespace AM {
using Loaded = std::function<void()>;
using PageLoaded = std::function<void(int entries)>;

// `store` gets the reply's `data`, also if another screen is open by then. It isn't called after a new login.
void loadData(const std::string& link, const Json& params, std::function<void(const Json& data)> store,
              Loaded callback = {});

// Loads a page and appends it to `list`. Page 1 starts the list again, and replaces the old rows when it arrives. A
// later page is loaded only if there are more and no page is on its way. Until page 1 has arrived, it is loaded
// whatever `page` says.
// `callback` gets the number of new rows. Without it, `onBackgroundLoad` is called instead. A page that arrives after
// the list was started again is dropped.
void loadPage(PagedList& list, const std::string& link, Json params, int page, PageLoaded callback = {},
              Loaded onBackgroundLoad = {});
}  // namespace AM

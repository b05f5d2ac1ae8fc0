#pragma once
// How data that several screens share comes from the server: at login, and again when a screen opens. With a
// callback somebody waits: the loading overlay shows, and a failure is told. Callbacks that touch a screen
// are wrapped in `alive`.

#include <functional>
#include <string>

#include "engine/io/Json.h"
#include "src/player/Lists.h"

namespace AM {
using Loaded = std::function<void()>;
using PageLoaded = std::function<void(int entries)>;

// `store` takes the reply's `data`, whatever screen is open then; not in another login.
void loadData(const std::string& link, const Json& params, std::function<void(const Json& data)> store,
              Loaded callback = {});

// Page 1 starts the list afresh, which keeps its old rows until the new ones are there; later pages only while there
// are more and none is on its way. While the first has not come, it is asked for, whatever `page` says. `callback`
// hears how many came, `isUnrequested` is called where there is none. A page that comes for a list that was started afresh
// meanwhile is dropped.
void loadPage(PagedList& list, const std::string& link, Json params, int page, PageLoaded callback = {},
              Loaded unasked = {});
}  // namespace AM

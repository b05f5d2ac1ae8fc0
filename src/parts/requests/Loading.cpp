/*
 * Sends requests for shared data and hands the replies to a store or a paged list. `loadData` ties
 * a reply to the login in which it was asked for, `loadPage` to the list's `loadNumber`; a reply
 * that no longer fits is dropped without a word.
 */
#include "src/parts/requests/Loading.h"

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Given.h"
#include "src/player/User.h"

namespace AM {
void loadData(const std::string& link, const Json& params, std::function<void(const Json&)> store, Loaded callback) {
    // Read before `callback` is moved into the lambda, after which it may be empty.
    const bool hasCallback = bool(callback);
    auto onReply = [store = std::move(store), callback = std::move(callback),
                    login = PD::loginNumber](const Reply& reply) {
        if (login != PD::loginNumber) return;
        // Stored before the callback runs, so that a screen draws from the new data.
        if (reply.ok()) store(PD::given::object(reply.data()));
        if (!callback) return;
        if (reply.ok()) callback();
        else TipMg::showTip(reply.message());
    };
    Machine::requestMsg(link, params, onReply, {.withAnimi = hasCallback, .forceCallBack = true});
}

void loadPage(PagedList& list, const std::string& link, Json params, int page, PageLoaded callback,
              Loaded onBackgroundLoad) {
    // Shared by all lists, so each fresh start gets a number of its own.
    static int lastNumber = 0;
    if (page > 1 && (list.isLoading || list.loadOver)) return;
    if (page <= 1 || list.page == 0) {  // page 1 must come first
        page = 1;
        // Resets the page, the end mark and the loading flag, but keeps the old rows.
        list = {.data = std::move(list.data), .hasLoaded = list.hasLoaded, .loadNumber = ++lastNumber};
    }
    list.isLoading = true;
    params.set("page", page);
    const bool hasCallback = bool(callback);
    // Holds the list by reference, so the list must outlive the request.
    auto onReply = [&list, page, number = list.loadNumber, callback = std::move(callback),
                    onBackgroundLoad](const Reply& reply) {
        if (list.loadNumber != number) return;
        list.isLoading = false;
        // `page` is not raised on failure, so the same page can be asked for again.
        if (!reply.ok()) {
            if (callback) TipMg::showTip(reply.message());
            return;
        }
        if (page == 1) list.data.clear();
        const Json& entries = reply.data()["list"];
        for (const Json& entry : entries) list.data.push_back(entry);
        list.page = page;
        list.hasLoaded = true;
        list.fans_type = reply.data()["type"];
        list.offset = reply.data()["offset"];
        // The end shows only in an empty page: if page 3 is the last with rows, page 4 has to be
        // fetched to learn it.
        list.loadOver = entries.size() == 0;
        if (callback) callback(int(entries.size()));
        else if (onBackgroundLoad) onBackgroundLoad();
    };
    Machine::requestMsg(link, params, onReply, {.withAnimi = hasCallback, .forceCallBack = true});
}
}  // namespace AM

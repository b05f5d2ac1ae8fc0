#include "src/parts/requests/Loading.h"

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"

namespace AM {
void loadData(const std::string& link, const Json& params, std::function<void(const Json&)> store, Loaded callback) {
    const bool awaited = bool(callback);
    auto answered = [store = std::move(store), callback = std::move(callback),
                     login = PD::loginNumber](const Reply& reply) {
        if (login != PD::loginNumber) return;
        if (reply.ok()) store(reply.data());
        if (!callback) return;
        reply.ok() ? callback() : TipMg::showTip(reply.message());
    };
    Machine::requestMsg(link, params, answered, {.withAnimi = awaited, .forceCallBack = true});
}

void loadPage(PagedList& list, const std::string& link, Json params, int page, PageLoaded callback, Loaded unasked) {
    static int lists = 0;
    if (page > 1 && (list.isLoading || list.loadOver)) return;
    if (page <= 1 || list.page == 0) {  // no other before the first has come
        page = 1;
        list = {.data = std::move(list.data), .hasLoaded = list.hasLoaded, .number = ++lists};
    }
    list.isLoading = true;
    params.set("page", page);
    const bool awaited = bool(callback);
    auto answered = [&list, page, number = list.number, callback = std::move(callback), unasked](const Reply& reply) {
        if (list.number != number) return;
        list.isLoading = false;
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
        list.loadOver = entries.size() == 0;
        if (callback) callback(int(entries.size()));
        else if (unasked) unasked();
    };
    Machine::requestMsg(link, params, answered, {.withAnimi = awaited, .forceCallBack = true});
}
}  // namespace AM

// The night markets, two events that sell goods for diamonds and for money: one for themed skins, and the time market.
// Most goods have a limit, for a day or for the whole round.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/Products.h"

namespace {
constexpr int kRefused = 301, kTooFew = 402;

// The position of a row in this list identifies the goods everywhere: it is the key of the
// purchase count, cloudId minus one, and the offset from the first product id. Inserting or
// reordering rows therefore moves counts and ids to other goods.
const Json& goodsOf(const char* market) { return Economy::at("blackMarkets")[market]; }

struct Market {
    Market(const char* name, int firstProduct, CentreEventPara para)
        : name(name), firstProduct(firstProduct), event(withTitles(std::move(para), name)) {}
    // Adds the titles of the goods to the event's entry.
    static CentreEventPara withTitles(CentreEventPara para, const char* name) {
        // The titles are read at each call, not when the market is constructed. Titles A and B
        // give A|B.
        para.extraFields = [name](Call&) {
            std::string titles;
            for (const Json& row : goodsOf(name)) titles += (titles.empty() ? "" : "|") + row["title"].text();
            return Json{{"coinName", titles}};
        };
        return para;
    }
    const char* name;
    int firstProduct;
    CentreEvent event;
};
// The themed goods can use the ids 544 to 547. A fifth row would get 548, which is the id of the
// first row of the time market.
Market themed("themed", 544, {.type = 19, .title = "霓裳夜市", .place = 23, .fromDay = 2});
Market timed("time", 548, {.type = 20, .title = "时光夜市", .place = 31, .fromDay = 3});

// Returns how often each of the goods was bought. Goods with a daily limit are counted anew each day.
Json& countsOf(Call& call, const Market& market, int index) {
    Json& record = market.event.playerRecord(call);
    return (goodsOf(market.name)[index]["daily"].flag() ? todaysRecord(record, call.server.now()) : record)
        .ensure("bought");
}
int64_t bought(Call& call, const Market& market, int index) {
    return countsOf(call, market, index)[std::to_string(index)].integer();
}
// A limit of 0 means that there is none. With a limit of 2, the goods are sold out once the count
// is 2.
bool soldOut(Call& call, const Market& market, int index) {
    const int64_t limit = goodsOf(market.name)[index]["limit"].integer();
    return limit > 0 && bought(call, market, index) >= limit;
}
// Both ways of buying end here, `buy` for diamonds and the `give` function of a product for money,
// so `soldOut` and `page` see one count.
void countPurchase(Call& call, const Market& market, int index) {
    countsOf(call, market, index).addTo(std::to_string(index), 1);
}

Json page(Call& call, const Market& market) {
    Json list = Json::list();
    for (const Json& row : goodsOf(market.name)) {
        // Taken before the push, so the first row gets 0. The third row of the time market has
        // index 2, id 550 and cloudId 3.
        const int index = int(list.size());
        const bool forMoney = row["yuan"].exists();
        Json entry = contentOf(goodsIn(row["goods"].text()));
        list.push(entry.set("id", market.firstProduct + index)
                      .set("cloudId", index + 1)
                      .set("name", row["title"])
                      .set("price", row[forMoney ? "yuan" : "diamonds"])
                      .set("isOc", forMoney)
                      .set("limit", row["limit"].integer())
                      .set("limitType", row["daily"].flag() ? 0 : 1)
                      .set("times", bought(call, market, index)));
    }
    return ok({{"list", list}, {"showId", market.event.id(call.server.now())}});
}

Json buy(Call& call, const Market& market) {
    const int64_t id = call.params["cloudId"].integer();
    const Json& goods = goodsOf(market.name);
    // The range is checked on the 64-bit number, before the cast. An id outside the list gives -1,
    // and the next line refuses that before it indexes the list.
    const int index = id >= 1 && id <= int64_t(goods.size()) ? int(id) - 1 : -1;
    // Goods without a price in diamonds can't be bought here; `sellGoods` offers those for money
    // as products.
    if (index < 0 || !goods[index]["diamonds"].exists()) return refused(kRefused, "商品不存在");
    if (soldOut(call, market, index)) return refused(kRefused, "已经售罄");
    // An empty reason means that the price was paid. The purchase is counted and the goods are
    // granted only after that.
    if (std::string reason = charge(call.account, {.diamonds = goods[index]["diamonds"].integer()}); !reason.empty())
        return refused(kTooFew, reason);
    countPurchase(call, market, index);
    return ok(grantPrizes(call, rewardIn(goods[index]["goods"].text())));
}

void sellGoods(const Market& market) {
    int index = -1;
    for (const Json& row : goodsOf(market.name)) {
        // Rows without a price in money are counted too, so that the product ids match those that
        // `page` sends.
        ++index;
        if (!row["yuan"].exists()) continue;
        // The functions of the product keep references to the market and to the row, so both must
        // stay in place as long as the product exists.
        market.event.addProduct(
            {.id = market.firstProduct + index,
             .name = row["title"].text(),
             .price = int(row["yuan"].integer()),
             .give =
                 [&market, &row, index](Call& call) {
                     countPurchase(call, market, index);
                     reward(call.account, call.server.now(), goodsIn(row["goods"].text()));
                 },
             .refusalReason = [&market, index](Call& call) { return soldOut(call, market, index) ? "已经售罄" : ""; }});
    }
}

Feature feature("blackMarkets", [](Handlers& on) {
    // The handlers keep a reference to the market, so pass only one that outlives them, like the
    // two global ones.
    auto addLinks = [&on](const Market& market, const char* list, const char* purchase) {
        sellGoods(market);
        market.event.link(on, list, [&market](Call& call) { return page(call, market); });
        market.event.link(on, purchase, [&market](Call& call) { return buy(call, market); });
    };
    addLinks(themed, "ni_activity_shop", "ni_activity_shop_buy");
    addLinks(timed, "history_black_shop", "history_black_shop_buy");
});
}  // namespace

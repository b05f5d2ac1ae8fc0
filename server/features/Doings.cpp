/*
 * Turns reward texts into lists of items and puts packs up for sale under consecutive product
 * numbers.
 */
#include "server/features/Doings.h"

#include "server/Economy.h"
#include "server/Products.h"

std::vector<Prop> rewardIn(std::string_view text) {
    std::vector<Prop> all;
    for (const Prize& one : prizesIn(text)) all.push_back(one.item);
    return all;
}

void sellPacks(const Json& packs, int firstProduct, void (*count)(Call&, const std::string&),
               std::string (*refuse)(Call&, const std::string&)) {
    for (const Json& pack : packs) {
        // Taken before `firstProduct++` below, so that this text and the product's `id` are the
        // same number.
        const std::string product = std::to_string(firstProduct);
        sell({.id = firstProduct++,
              .name = pack["name"].text(),
              .price = int(pack["price"].integer()),
              .give =
                  [goods = goodsIn(pack["goods"].text()), count, product](Call& call) {
                      // Runs before the reward, so `count` sees the account without the new goods.
                      count(call, product);
                      reward(call.account, call.server.now(), goods);
                  },
              .refuse = [refuse, product](Call& call) { return refuse(call, product); }});
    }
}

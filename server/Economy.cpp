/*
 * Looks up amounts in the table `economy` and derives from them what goods are worth in diamonds
 * and what an item adds to the dress value. An item's row in `items` gives its kind and quality,
 * and these choose the price list and the entry in it. Missing paths and items of unknown worth
 * throw. Texts of goods and chest contents go through `numbersIn`, which just collects the
 * numbers.
 */
#include "server/Economy.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>
#include <string>

#include "server/Tables.h"

namespace {
// Values of the field `itemTpye` in the table `items`.
enum Kind { skin = 2, killEffect = 3, frame = 7, chest = 10, avatar = 11, pendant = 15, gift = 17, themedSkin = 21 };

// Returns the list in economy.json that has the dress values for a kind of item.
const char* dressList(int64_t kind) {
    switch (kind) {
        case skin:
        case themedSkin:
            return "dress.skin";
        case killEffect:
            return "dress.effect";
        case frame:
        case avatar:
            return "dress.frame";
        case pendant:
            return "dress.pendant";
        default:
            return nullptr;
    }
}

const Json& itemRow(int item) {
    static const Json& items = table("items");
    return items[std::to_string(item)];
}

// Returns the worth of one item in diamonds. That is the price for items in economy.json, wearable items and their
// pieces. A chest is worth its average content, which is in the table as "id,num,chance;...". Frames and avatars are
// never sold, so their worth is what they add to the dress value.
double worthOf(int item) {
    const Json &row = itemRow(item), &listed = Economy::at("worth")[std::to_string(item)];
    const int64_t kind = row["itemTpye"].integer();
    // A listed worth comes first, so it overrides all rules below, also for chests.
    if (listed.exists()) return listed.number();
    if (item == ItemId::gold) return 1 / Economy::at("goldPerDiamond").number();
    if (item == ItemId::diamonds) return 1;
    // A piece names its whole item in `skin`. If that item is worth 80 and its quality takes 20
    // pieces, one piece is worth 4.
    if (const int whole = int(row["skin"].integer()))
        return worthOf(whole) / double(Economy::ofQuality("price.pieces", qualityOf(whole)));
    if (kind == skin || kind == themedSkin) return double(Economy::ofQuality("price.skin", qualityOf(item)));
    if (kind == killEffect || kind == pendant) return double(Economy::ofQuality("price.effect", qualityOf(item)));
    if (kind == frame || kind == avatar) return double(dressValueOf(item));
    if (kind != chest && kind != gift)
        throw std::out_of_range("the economy knows no worth of item " + std::to_string(item));
    double sum = 0;
    // With 100 gold to the diamond, "6,500,50" adds 0.01 * 500 * 50 / 100 = 2.5 diamonds. An
    // incomplete triple at the end is ignored.
    const std::vector<int64_t> content = numbersIn(row["pram"].text());
    for (size_t i = 0; i + 2 < content.size(); i += 3)
        sum += worthOf(int(content[i])) * double(content[i + 1] * content[i + 2]) / 100;
    return sum;
}
}  // namespace

const Json& Economy::at(std::string_view path) {
    static const Json& all = table("economy");
    const Json& found = all.at(path);
    if (!found.exists()) throw std::out_of_range("the economy has no " + std::string(path));
    return found;
}

int64_t Economy::amount(std::string_view path) { return at(path).integer(); }
Goods Economy::goods(std::string_view path) { return goodsIn(at(path).text()); }

int64_t Economy::ofQuality(std::string_view path, int quality) {
    const Json& list = at(path);
    // In a list of three, quality 5 reads the third entry and quality 0 the first. The inner `max`
    // keeps the upper bound of `clamp` at 1 for an empty list.
    return list[std::clamp(quality, 1, std::max(1, int(list.size()))) - 1].integer();
}

std::vector<int64_t> numbersIn(std::string_view text) {
    std::vector<int64_t> found;
    for (const char *at = text.data(), *end = at + text.size(); at < end;) {
        int64_t number = 0;
        // After an error, the search moves on by one character, so "6,500;4,20" gives 6, 500, 4
        // and 20. A minus sign directly before a digit belongs to the number.
        auto [rest, error] = std::from_chars(at, end, number);
        if (error == std::errc()) found.push_back(number);
        at = error == std::errc() ? rest : at + 1;
    }
    return found;
}

int64_t worthOf(const Goods& goods) {
    double sum = double(goods.gold) * worthOf(ItemId::gold) + double(goods.diamonds);
    for (const Prop& prop : goods.props) sum += worthOf(prop.id) * double(prop.num);
    // Rounds once, after adding, so that many cheap items still count. Empty goods are worth 1.
    return std::max<int64_t>(1, std::llround(sum));
}

Goods goodsIn(std::string_view text) {
    const std::vector<int64_t> numbers = numbersIn(text);
    Goods goods;
    // A last id without a count is ignored.
    for (size_t i = 0; i + 1 < numbers.size(); i += 2) {
        const int id = int(numbers[i]);
        if (id == ItemId::gold) goods.gold += numbers[i + 1];
        else if (id == ItemId::diamonds) goods.diamonds += numbers[i + 1];
        else goods.props.push_back({id, numbers[i + 1]});
    }
    return goods;
}

int qualityOf(int item) { return std::max(1, int(itemRow(item)["quality"].integer())); }

int64_t dressValueOf(int item) {
    const char* list = dressList(itemRow(item)["itemTpye"].integer());
    return list ? Economy::ofQuality(list, qualityOf(item)) : 0;
}

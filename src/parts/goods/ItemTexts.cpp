/*
 * Turns the compact texts of tables and replies into values, and numbers and ids into texts for
 * the screen. Lists, granted skins and versions are split by `splitStr`, and their pieces are read
 * as numbers through Json. Entries that the tables don't know are left out or give an empty
 * result, while the description functions fall back to a text with the id. Nothing is kept between
 * calls, but results depend on the GD tables and, for compareAppVer, on the platform and
 * PD::publicParam.
 */
#include "src/parts/goods/ItemTexts.h"

#include <cstdio>

#include "shell/PhoneShell.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/player/User.h"

namespace {
constexpr int kTemporary = 1;  // marks a skin that expires

std::vector<AM::ItemCount> parseItems(const std::string& text, const char* separator) {
    std::vector<AM::ItemCount> items;
    for (const std::string& piece : AM::splitStr(text, separator)) {
        const std::vector<std::string> pair = AM::splitStr(piece);
        // Skips pieces that aren't a pair: "501,1;502" gives just item 501.
        if (pair.size() != 2) continue;
        const AM::ItemCount item{Json(pair[0]).integer(), Json(pair[1]).integer()};
        // Counts of zero or less are dropped along with unknown items. The order stays, and an
        // item listed twice gives two entries.
        if (item.num > 0 && GD::items[item.id]) items.push_back(item);
    }
    return items;
}

// Splits "2.0.10" into 2, 0 and 10. As a text, it would be less than "2.0.9".
std::vector<int64_t> versionNumbers(const std::string& version) {
    // Zeros at the end are cut, so that "2.0" and "2" are equal. Compared as vectors, {2, 0} would
    // be greater than {2}.
    std::vector<int64_t> numbers;
    for (const std::string& part : AM::splitStr(version, ".")) numbers.push_back(Json(part).integer());
    while (!numbers.empty() && numbers.back() == 0) numbers.pop_back();
    return numbers;
}
}  // namespace

namespace AM {
std::vector<ItemCount> ParseItemByStr(const std::string& parm) { return parseItems(parm, ";"); }
std::vector<ItemCount> ParseItemByStr2(const std::string& parm) { return parseItems(parm, "|"); }

std::optional<GrantedSkin> GetSkinById(int64_t itemId) {
    const Item* item = GD::items[itemId];
    if (!item || (item->itemTpye != BD::SKIN_FIGHT && item->itemTpye != BD::SKIN_IN)) return {};
    const std::vector<std::string> parts = splitStr(item->pram, "|");
    // Without a "|" part, the item is the skin itself and lasts forever.
    if (parts.size() < 2) return GrantedSkin{itemId, itemId, 0};
    const int64_t skin = Json(parts[0]).integer();
    // For "1001|1,30" the skin is 1001, the first number marks it as temporary and it lasts 30
    // minutes. With "1001|0,30" the 30 is ignored and validtime is 0, forever.
    const std::vector<std::string> validity = splitStr(parts[1]);
    // The skin must exist both as an item and in skinClient, or the caller would get one that
    // can't be drawn.
    if (!GD::items[skin] || !GD::skinClient[skin] || validity.size() < 2) return {};
    const bool isTemporary = Json(validity[0]).integer() == kTemporary;
    return GrantedSkin{itemId, skin, isTemporary ? Json(validity[1]).integer() : 0};
}

int64_t checkSkinClient(int64_t skinId) {
    // Falls back to skin 1 if the setting is missing too.
    return GD::skinClient[skinId] ? skinId : GD::setting["skinDefault"].integer(1);
}

bool compareAppVer(int64_t propId) {
    const Item* item = GD::items[propId];
    if (!item) return false;
    const std::string& needed = shell().platform() == Platform::ios ? item->iosver : item->ver;
    const Json app = Json::parse(PD::publicParam);
    // `ver` comes first; `appver` is used if it is missing.
    const std::string version = app["ver"].text(app["appver"].text());
    // A missing version on either side gives false. The numbers are compared from the left: 2.0.10
    // is enough for 2.0.9, since 10 is greater than 9.
    return !needed.empty() && !version.empty() && versionNumbers(version) >= versionNumbers(needed);
}

std::string setLanguage(int64_t languageId) {
    const PlainRow* row = GD::Language[languageId];
    return row ? (*row)["desc"].text() : "无效id" + std::to_string(languageId);
}

std::string getPotentialDescription(int64_t id) {
    // The kinds start at 1, so a type of 0 falls to the default, which returns the id as text.
    enum Kind { plain = 1, percent, tenThousandths, nothing };
    const PlainRow* row = GD::potential[id];
    if (!row) return std::to_string(id);
    const std::string description = (*row)["des"].text();
    const Json& value = (*row)["value"];
    switch ((*row)["type"].integer()) {
        case plain:
            return description + "+" + value.text();
        case percent:
            return description + "+" + value.text() + "%";
        case tenThousandths:
            // The value is in hundredths of a percent: 2000 gives "+20%".
            return description + "+" + Json(value.number() / 100).text() + "%";
        case nothing:
            return description;
        default:
            return std::to_string(id);
    }
}

std::string getDate(int64_t time) {
    const std::string dateAndTime = fmSystemTime(time);  // "2026年01月09日 23:05:09"
    // If there is no space, `find` returns npos and the whole text is kept.
    return dateAndTime.substr(0, dateAndTime.find(' '));
}

std::string Stringsplicing(const std::string& content, int64_t complete, int64_t times) {
    // "%M" must come before "%D". With 2 and 5, "Win %M/%D games" becomes "Win 2/5 games";
    // whatever stands between the markers is replaced too. If one is missing, the text stays as it
    // is.
    const size_t from = content.find("%M"), to = content.find("%D");
    if (from == std::string::npos || to == std::string::npos) return content;
    return content.substr(0, from) + std::to_string(complete) + "/" + std::to_string(times) + content.substr(to + 2);
}

std::string rgbToString(Color color) {
    // Room for "#", six digits and the closing zero, which fits as long as each channel is from 0
    // to 255.
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", color.r, color.g, color.b);
    return text;
}

std::vector<TextPart> getDecodeColorText(const std::string& text) {
    const std::string open = "<color>", close = "</color>";
    std::vector<TextPart> parts;
    auto add = [&](size_t from, size_t to, bool hasColor) {
        // Leaves out empty pieces, such as the one before a tag at the very start.
        if (to > from) parts.push_back({text.substr(from, to - from), hasColor});
    };
    // `at` is the end of the text handled so far; each search for a tag starts there.
    size_t at = 0;
    for (size_t tag = text.find(open); tag != std::string::npos; tag = text.find(open, at)) {
        add(at, tag, false);
        const size_t begin = tag + open.size(), end = text.find(close, begin);
        if (end == std::string::npos) {
            // A tag that is never closed is shown as plain text, together with the rest after it.
            add(tag, text.size(), false);
            return parts;
        }
        add(begin, end, true);
        at = end + close.size();
    }
    // Bypasses `add`, so the result has at least one part here: "a<color>b</color>" gives "a", a
    // coloured "b" and an empty part, and an empty text gives one empty part.
    parts.push_back({text.substr(at), false});
    return parts;
}
}  // namespace AM

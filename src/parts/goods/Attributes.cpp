// What skins add in a match, as the player reads it.

#include "src/base/texts/Languages.h"
#include "src/parts/goods/Items.h"

namespace {
const LG::Attribute* attribute(int id) {
    for (const LG::Attribute& one : LG::propAttribute) {
        if (one.id == id) return &one;
    }
    return nullptr;
}
}  // namespace

namespace AM {
std::string getPropAttributeName(int id) {
    const LG::Attribute* found = attribute(id);
    return found ? found->name : "";
}

std::string getPropAttributeType(int id, const Json& num) {
    const LG::Attribute* found = attribute(id);
    switch (found ? found->kind : 0) {
        case 1:
            return "+" + num.text();
        case 2:
            return "+" + num.text() + "%";
        case 3:
            return "+" + Json(num.number() / 100).text() + "%";
        case 4:
            return "+" + Json(num.number() / 1000).text() + LG::second;
        default:
            return "0";
    }
}
}  // namespace AM

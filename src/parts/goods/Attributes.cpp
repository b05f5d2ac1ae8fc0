// Texts for the attributes that skins add in a match.

#include "src/base/texts/Languages.h"
#include "src/parts/goods/Items.h"

namespace {
// Returns a pointer into the table, or null for an unknown id, which both callers handle.
const LG::Attribute* findAttribute(int id) {
    for (const LG::Attribute& attribute : LG::propAttribute) {
        if (attribute.id == id) return &attribute;
    }
    return nullptr;
}
}  // namespace

namespace AM {
std::string getPropAttributeName(int id) {
    const LG::Attribute* found = findAttribute(id);
    return found ? found->name : "";
}

std::string getPropAttributeType(int id, const Json& num) {
    const LG::Attribute* found = findAttribute(id);
    // An unknown id counts as kind 0 and so ends in the default, "0" without a plus sign.
    switch (found ? found->kind : 0) {
        case 1:
            return "+" + num.text();
        case 2:
            return "+" + num.text() + "%";
        case 3:
            // The number is in hundredths of a percent: 250 gives "+2.5%".
            return "+" + Json(num.number() / 100).text() + "%";
        case 4:
            // The number is in thousandths of a second: 1500 gives "+1.5" and the unit.
            return "+" + Json(num.number() / 1000).text() + LG::second;
        default:
            return "0";
    }
}
}  // namespace AM

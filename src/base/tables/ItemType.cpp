/*
 * Turns the name of an item kind into its BD number, by a linear search through a constant table
 * that pairs each enumerator with its own spelling.
 */
#include "src/base/tables/ItemType.h"

#include <algorithm>

namespace {
struct Kind {
    std::string_view name;
    BD::ITEM_TYPE type;
};
// Text and number come from one token, so they can't drift apart.
#define KIND(name) \
    Kind { #name, BD::name }
// A kind that the enum has and this list lacks would read as _UNDEFINED, so a new one goes into
// both.
constexpr Kind kKinds[] = {
    KIND(_UNDEFINED),
    KIND(CURRENCY),
    KIND(SKIN_FIGHT),
    KIND(SKIN_KILL),
    KIND(SKIN_FIGHT_DEBRIS),
    KIND(SKIN_KILL_DEBRIS),
    KIND(GIFT),
    KIND(AVATAR_FRAME),
    KIND(TITLE),
    KIND(BLIND_BOX),
    KIND(OPTIONAL_BOX),
    KIND(AVATAR),
    KIND(VIP),
    KIND(CHAT_EMOJI),
    KIND(CHAT_BUBBLE),
    KIND(PENDANT),
    KIND(PENDANT_DEBRIS),
    KIND(GIFT_PACK),
    KIND(SNAKE_FOOD),
    KIND(CHAT_TITLE),
    KIND(ONLINE_BROADCASTING),
    KIND(SKIN_IN),
    KIND(SKIN_IN_STEP_STONE),
    KIND(SKIN_IN_AWAKEN_STONE),
    KIND(COIN_IN),
    KIND(SKIN_CLASSICAL),
    KIND(SKIN_CLASSICAL_DEBRIS),
    KIND(SELF_SELECTED_BOX),
    KIND(TIMELY_PROPS),
    KIND(OTHER),
    KIND(FAMILY_ITEM),
};
#undef KIND
}  // namespace

BD::ITEM_TYPE BD::getItemTypeByString(std::string_view name) {
    const auto found = std::ranges::find(kKinds, name, &Kind::name);
    return found == std::end(kKinds) ? _UNDEFINED : found->type;
}

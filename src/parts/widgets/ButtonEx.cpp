/*
 * Switches a button and the look of its direct children together. The own colours of each text are
 * stored per node before it is first restyled, and enabling brings them back; other children only
 * have their grey switched on or off.
 */
#include "src/parts/widgets/ButtonEx.h"

#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/PerNode.h"

namespace {
constexpr Color kDisabled{255, 255, 255}, kDisabledOutline = Color::hex(0x828282);

struct OwnLook {
    bool known = false;
    Color color, outline;
    double outlineWidth = 0;
};
PerNode<OwnLook> looks;

void remember(Text& text, bool again) {
    OwnLook& look = looks.of(&text);
    const TextStyle& now = text.style();
    // Unless `again` is set, a known look stays. Otherwise a second call on a disabled button
    // would store the white as the text's own colour.
    if (!look.known || again) look = {true, now.color, now.outline, now.outlineWidth};
}

void restyle(Text& text, bool enable) {
    const OwnLook& look = looks.of(&text);
    text.setColor(enable ? look.color : kDisabled);
    // A text that has no outline does not get one by being disabled.
    if (text.style().outlineWidth > 0) text.setOutline(enable ? look.outline : kDisabledOutline, look.outlineWidth);
}

void eachText(Button& button, const std::function<void(Text&)>& fn) {
    for (const Ref<Node>& child : button.children()) {
        if (auto* text = dynamic_cast<Text*>(child.get())) fn(*text);
    }
}
}  // namespace

void ButtonEx::setEnabledEx(Button* button, bool enable) {
    if (!button) return;
    eachText(*button, [](Text& text) { remember(text, false); });
    button->setEnabled(enable);
    eachText(*button, [&](Text& text) { restyle(text, enable); });
    for (const Ref<Node>& child : button->children()) {
        if (!dynamic_cast<Text*>(child.get())) child->setGrey(!enable);
    }
}

void ButtonEx::saveTextOldState(Button* button) {
    if (button) eachText(*button, [](Text& text) { remember(text, true); });
}

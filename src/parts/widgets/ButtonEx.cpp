#include "src/parts/widgets/ButtonEx.h"

#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/PerNode.h"

namespace {
constexpr Color kDisabled{255, 255, 255}, kDisabledOutline = Color::hex(0x828282);

struct EnabledLook {
    bool isSaved = false;
    Color color, outline;
    double outlineWidth = 0;
};
PerNode<EnabledLook> looks;

void saveLook(Text& text, bool overwrite) {
    EnabledLook& look = looks.of(&text);
    const TextStyle& style = text.style();
    if (!look.isSaved || overwrite) look = {true, style.color, style.outline, style.outlineWidth};
}

void applyLook(Text& text, bool enable) {
    const EnabledLook& look = looks.of(&text);
    text.setColor(enable ? look.color : kDisabled);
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
    eachText(*button, [](Text& text) { saveLook(text, false); });
    button->setEnabled(enable);
    eachText(*button, [&](Text& text) { applyLook(text, enable); });
    for (const Ref<Node>& child : button->children()) {
        if (!dynamic_cast<Text*>(child.get())) child->setGrey(!enable);
    }
}

void ButtonEx::saveTextOldState(Button* button) {
    if (button) eachText(*button, [](Text& text) { saveLook(text, true); });
}

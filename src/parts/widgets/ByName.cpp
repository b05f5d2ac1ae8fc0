/*
 * Looks up nodes below a root by name and changes them through the type they turn out to have. The
 * setters and onTap() go through node(), which logs a missing name, while maybe() stays silent;
 * either way a missing node or a null root leaves nothing to do.
 */
#include "src/parts/widgets/ByName.h"

#include "engine/base/Log.h"
#include "engine/text/BitmapText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"

CheckedPtr<Node> ByName::maybe(std::string_view name) const {
    return root_ ? root_->find(name) : CheckedPtr<Node>(nullptr);
}

CheckedPtr<Node> ByName::node(std::string_view name) const {
    const CheckedPtr<Node> found = maybe(name);
    if (found || !root_) return found;
    // Climbs to the nearest ancestor with a name. The message is also its own key, so each pair of
    // panel and name is logged separately.
    const Node* known = root_;  // the panel's name says more than that of a part of it
    while (known->name().empty() && known->parent()) known = known->parent();
    std::string key = known->name() + ": no node " + std::string(name);
    Log::warnOnce(key, key);
    return nullptr;
}

void ByName::setText(std::string_view name, const std::string& text) const {
    Node* found = node(name);
    if (auto* plain = dynamic_cast<Text*>(found)) plain->setText(text);
    else if (auto* letters = dynamic_cast<BitmapText*>(found)) letters->setText(text);
    else if (auto* button = dynamic_cast<Button*>(found)) button->setTitle(text);
}

void ByName::setPicture(std::string_view name, const std::string& picture) const {
    if (auto image = node<Image>(name)) image->setPicture(picture);
}

void ByName::setVisible(std::string_view name, bool on) const {
    if (Node* found = node(name)) found->setVisible(on);
}

void ByName::onTap(std::string_view name, std::function<void()> fn, double gap) const {
    Node* found = node(name);
    if (!found) return;
    found->onClick([fn = std::move(fn), gap] {
        // This check comes before the sound, so a dropped tap is silent too.
        if (gap > 0 && !AM::getButtonState(gap)) return;
        AM::playSound(TM::CLICK_BUT);
        fn();
    });
}

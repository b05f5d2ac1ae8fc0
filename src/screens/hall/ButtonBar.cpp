/*
 * Keeps a row of buttons cloned from one hidden sample, and fits the background's width to the
 * visible ones. build() must come first: without a sample, addRBBtn() adds nothing and returns
 * null. Tags both identify the buttons and order them from left to right, and adding, showing or
 * hiding one lays out the row again.
 */
#include "src/screens/hall/ButtonBar.h"

#include <algorithm>

namespace {
// The width with one button, the step to the next button, and from the last button to the right end.
constexpr double kOneButtonWidth = 210, kStep = 110, kRightMargin = 100;
}  // namespace

void ButtonBar::build(Node* background) {
    background_ = background;
    sample_ = background ? background->child("BtnBase") : nullptr;
    buttons_.clear();
    if (sample_) sample_->setVisible(false);
}

Node* ButtonBar::addRBBtn(int tag, bool visible) {
    if (!sample_) return nullptr;
    Ref<Node> button = sample_->clone();
    button->setVisible(visible);
    button->setTag(tag);
    background_->addChild(button);
    buttons_.push_back(button);
    // Must follow push_back(), because the button is looked up by its tag in `buttons_`.
    setRBBtnRedPoingVisible(tag, false);
    resortRBBtns();
    return button;
}

Node* ButtonBar::getRBBtnBytag(int tag) const {
    auto found = std::ranges::find(buttons_, tag, &Node::tag);
    return found == buttons_.end() ? nullptr : *found;
}

void ButtonBar::setRBBtnVisible(int tag, bool visible) {
    Node* button = getRBBtnBytag(tag);
    if (!button) return;
    button->setVisible(visible);
    resortRBBtns();
}

void ButtonBar::setRBBtnRedPoingVisible(int tag, bool visible) {
    Node* button = getRBBtnBytag(tag);
    if (Node* dot = button ? button->find("redpoint") : nullptr) dot->setVisible(visible);
}

void ButtonBar::resortRBBtns() {
    if (!background_) return;
    std::ranges::sort(buttons_, {}, &Node::tag);
    std::vector<Node*> shown;
    std::ranges::copy_if(buttons_, std::back_inserter(shown), &Node::visible);
    background_->setVisible(!shown.empty());
    if (shown.empty()) return;
    // Three visible buttons give 210 + 2 * 110 = 430, with buttons at 110, 220 and 330, the last
    // one 100 from the right end.
    const double width = kOneButtonWidth + double(shown.size() - 1) * kStep;
    background_->setSize({width, background_->height()});
    double x = width - kRightMargin - double(shown.size() - 1) * kStep;
    for (Node* button : shown) {
        button->setX(x);
        x += kStep;
    }
}

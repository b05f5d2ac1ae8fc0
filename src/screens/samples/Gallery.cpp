/*
 * Registers a window that shows one layout at a time and lays a short-lived caption over it.
 * onEnter reads the list of layout names and builds the caption before the first show, because
 * show uses caption_ without a check. Arrow keys go through turn, which picks another name, lets
 * show replace the page and then displays the page number. layout_ is the only record of the
 * present place in the list, so show sets it first.
 */
#include "src/screens/samples/Gallery.h"

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr const char* kBackground = "kit/background-dim";
constexpr int kCaptionOrder = 1000;
constexpr double kCaptionHeight = 34, kCaptionSeconds = 2;

Panels::Entry gallery("Gallery", [](const Json& para) { return make<Gallery>(para["layout"].text("gallery/kit")); });
}  // namespace

Gallery::Gallery(std::string first) : layout_(std::move(first)) {}

void Gallery::onEnter() {
    layouts_ = Layouts::allNames();
    auto* background = add<Image>(kBackground);
    background->setSize(size());
    background->setPosition({width() / 2, height() / 2});
    caption_ = add<Panel>(Size{0, kCaptionHeight}, Color{43, 44, 92, 220});
    caption_->setPosition({width() / 2, kCaptionHeight});
    caption_->setOrder(kCaptionOrder);
    // Pages are added after the caption, so the high order keeps the caption in front of them.
    caption_->setGlobalOrder(kCaptionOrder);
    caption_->setOpacity(0);
    auto* label = caption_->add<Text>("", 18);
    label->setName("caption");
    label->setGlobalOrder(kCaptionOrder);
    onKey([this](int key, bool down) {
        // Back acts when the key is released, while the arrow keys act when they are pressed.
        if (key == keyBack && !down) close();
        if (!down) return;
        if (key == keyRight) turn(1);
        if (key == keyLeft) turn(-1);
        if (key == keyDown) turn(10);
        if (key == keyUp) turn(-10);
    });
    show(layout_);
}

void Gallery::turn(int pages) {
    if (layouts_.empty()) return;
    int count = int(layouts_.size()),
        index = int(std::find(layouts_.begin(), layouts_.end(), layout_) - layouts_.begin());
    // The remainder of a negative number is negative in C++, so count is added before the second
    // %. With 12 layouts, going back 10 from index 3 gives -7, then 5. A name that is not in the
    // list has index count, which works like index 0.
    show(layouts_[((index + pages) % count + count) % count]);
    showPageCaption();
}

void Gallery::show(const std::string& layout) {
    layout_ = layout;
    caption_->stopActions();
    caption_->setOpacity(0);
    if (page_) page_->remove();
    page_ = Layouts::load(layout);
    // The old page is gone and layout_ already holds the new name, so the arrow keys can still
    // move on from a layout that fails to load.
    if (!page_) return showCaption(layout + " 无法打开，见日志");
    // Whole screens fill the view, parts of screens are centred in it.
    page_->setPosition(Stage::centre());
    if (page_->width() >= Stage::kDesignSize.width) {
        page_->setSize(size());
        Layouts::refresh(*page_);
    }
    showNamesOnTap(*page_);
    addChild(page_);
}

void Gallery::showNamesOnTap(Node& node) {
    if (node.touchEnabled() || dynamic_cast<Button*>(&node)) {
        // The handler is attached to the very node it refers to, so it keeps a plain reference
        // instead of a counted one.
        node.onClick([this, &node] { showCaption(node.name()); });
    }
    for (const Ref<Node>& child : node.children()) showNamesOnTap(*child);
}

void Gallery::showPageCaption() {
    size_t index = std::find(layouts_.begin(), layouts_.end(), layout_) - layouts_.begin();
    showCaption("←  " + layout_ + "   " + std::to_string(index + 1) + " / " + std::to_string(layouts_.size()) + "  →");
}

// Only for a moment, because the caption covers a part of the layout.
void Gallery::showCaption(const std::string& text) {
    auto label = caption_->find<Text>("caption");
    label->setText(text);
    // The width depends on the text, so the label is filled before the panel is measured.
    caption_->setSize({label->width() + kCaptionHeight, kCaptionHeight});
    label->setPosition({caption_->width() / 2, kCaptionHeight / 2});
    // Without this, the fade of an earlier caption would go on and hide the new text too soon.
    caption_->stopActions();
    caption_->setOpacity(255);
    caption_->run(Act::sequence({Act::wait(kCaptionSeconds), Act::fadeOut(0.3)}));
}

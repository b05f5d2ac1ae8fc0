/*
 * Shows the layouts one at a time for browsing, with a caption strip on top. The keys reach
 * turn(), which picks a neighbour in all_ and hands it to show(); that replaces the page and makes
 * its touchable nodes report their names through say().
 */
#include "src/app/views/Gallery.h"

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"

namespace {
constexpr int kCaptionOrder = 1000;
constexpr double kCaptionHeight = 34;
}  // namespace

Gallery::Gallery(std::string first) : layout_(std::move(first)) {
    setName("gallery");
    setAnchor({0, 0});
    setSize(Stage::size());
}

void Gallery::onEnter() {
    // The list has to be there before show() runs, since say() looks up the page's position in it.
    all_ = Layouts::all();
    auto strip = make<Panel>(Size{width(), kCaptionHeight}, Color{43, 44, 92, 220});
    strip->setAnchor({0, 0});
    strip->setGlobalOrder(kCaptionOrder);
    addChild(strip, kCaptionOrder);
    caption_ = strip->add<Text>("", 18);
    caption_->setName("caption");
    caption_->setGlobalOrder(kCaptionOrder);
    caption_->setPosition({width() / 2, kCaptionHeight / 2});
    onKey([this](int key, bool down) {
        if (!down) return;
        if (key == keyRight) turn(1);
        if (key == keyLeft) turn(-1);
        if (key == keyDown) turn(10);
        if (key == keyUp) turn(-10);
    });
    show(layout_);
}

void Gallery::turn(int by) {
    if (all_.empty()) return;
    int count = int(all_.size()), at = int(std::find(all_.begin(), all_.end(), layout_) - all_.begin());
    // Wraps at both ends. With 25 layouts, going 10 back from index 3 gives -7 % 25 = -7, then 18;
    // without the added count the index would stay negative.
    show(all_[((at + by) % count + count) % count]);
}

void Gallery::show(const std::string& layout) {
    layout_ = layout;
    if (page_) page_->remove();
    page_ = Layouts::load(layout);
    // layout_ already holds the new name, so the arrows lead on past a page that fails to load.
    if (!page_) return say("此页无法打开：见日志");
    // Whole screens fill the view; parts of screens stand in its middle.
    page_->setPosition(Stage::centre());
    if (page_->width() >= Stage::kDesign.width) {
        page_->setSize(size());
        Layouts::refresh(*page_);
    }
    nameTapped(*page_);
    addChild(page_);
    say("← →");
}

void Gallery::nameTapped(Node& node) {
    if (node.touchEnabled() || dynamic_cast<Button*>(&node)) {
        // The handler belongs to the node it refers to.
        node.onClick([this, &node] { say(node.name()); });
    }
    for (const Ref<Node>& child : node.children()) nameTapped(*child);
}

void Gallery::say(const std::string& text) {
    size_t at = std::find(all_.begin(), all_.end(), layout_) - all_.begin();
    caption_->setText(layout_ + "   " + std::to_string(at + 1) + " / " + std::to_string(all_.size()) + "   " + text);
}

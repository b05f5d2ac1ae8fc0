#include "src/screens/samples/Gallery.h"

#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr const char* kSky = "kit/background-dim";
constexpr int kCaptionOrder = 1000;
constexpr double kCaptionHeight = 34, kCaptionSeconds = 2;

Panels::Entry gallery("Gallery", [](const Json& para) { return make<Gallery>(para["layout"].text("gallery/kit")); });
}  // namespace

Gallery::Gallery(std::string first) : layout_(std::move(first)) {}

void Gallery::onEnter() {
    all_ = Layouts::all();
    auto* sky = add<Image>(kSky);
    sky->setSize(size());
    sky->setPosition({width() / 2, height() / 2});
    caption_ = add<Panel>(Size{0, kCaptionHeight}, Color{43, 44, 92, 220});
    caption_->setPosition({width() / 2, kCaptionHeight});
    caption_->setOrder(kCaptionOrder);
    caption_->setGlobalOrder(kCaptionOrder);
    caption_->setOpacity(0);
    auto* words = caption_->add<Text>("", 18);
    words->setName("caption");
    words->setGlobalOrder(kCaptionOrder);
    onKey([this](int key, bool down) {
        if (key == keyBack && !down) close();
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
    show(all_[((at + by) % count + count) % count]);
    sayPage();
}

void Gallery::show(const std::string& layout) {
    layout_ = layout;
    caption_->stopActions();
    caption_->setOpacity(0);
    if (page_) page_->remove();
    page_ = Layouts::load(layout);
    if (!page_) return say(layout + " 无法打开，见日志");
    // Whole screens fill the view; parts of screens stand in its middle.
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
        node.onClick([this, &node] { say(node.name()); });
    }
    for (const Ref<Node>& child : node.children()) showNamesOnTap(*child);
}

void Gallery::sayPage() {
    size_t at = std::find(all_.begin(), all_.end(), layout_) - all_.begin();
    say("←  " + layout_ + "   " + std::to_string(at + 1) + " / " + std::to_string(all_.size()) + "  →");
}

// For a moment, so that it does not stand in the way.
void Gallery::say(const std::string& text) {
    auto words = caption_->find<Text>("caption");
    words->setText(text);
    caption_->setSize({words->width() + kCaptionHeight, kCaptionHeight});
    words->setPosition({caption_->width() / 2, kCaptionHeight / 2});
    caption_->stopActions();
    caption_->setOpacity(255);
    caption_->run(Act::sequence({Act::wait(kCaptionSeconds), Act::fadeOut(0.3)}));
}

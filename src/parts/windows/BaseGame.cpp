#include "src/parts/windows/BaseGame.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/Engine.h"
#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/KeyNavigation.h"

namespace {
// Recognises a price by the picture of its currency. Prices in money are texts.
bool isPrice(const Node& node) {
    constexpr std::string_view kCurrencyPictures[] = {
        "kit/icon-diamond", "kit/icon-coin", "hall/money_",   "prop_",
        "pigUI_icon_",      "clock/coin",    "carnival/coin", "farm/gold"};
    if (const auto* image = dynamic_cast<const Image*>(&node)) {
        return std::ranges::any_of(kCurrencyPictures,
                                   [&](std::string_view prefix) { return image->picture().starts_with(prefix); });
    }
    const auto* text = dynamic_cast<const Text*>(&node);
    return text && (text->text().starts_with("￥") || text->text().ends_with("元"));
}
bool showsPrice(const Node& node) {
    return node.visible() && (isPrice(node) || std::ranges::any_of(node.children(), [](const Ref<Node>& child) {
                                  return showsPrice(*child);
                              }));
}
}  // namespace

BaseGame::BaseGame(BackKey backKey) : ByName(this), backKey_(backKey) {
    setAnchor({0, 0});
    setSize(Stage::size());
    onKey([this](int key, bool down) {
        if (key != keyBack || shell().platform() == Platform::ios) return;
        if (down) keyPressed();
        else keyReleased(true);
    });
}

void BaseGame::keyPressed() {
    if (backKey_ == BackKey::asksToExit) PM.keyboardIndex = 0;
}

bool BaseGame::keyReleased(bool isSup) {
    if (backKey_ != BackKey::asksToExit) return false;
    static Weak<Node> openQuestion;  // only one question, however often the key is pressed
    const bool isFirstRelease = ++PM.keyboardIndex == 1;
    if (!isFirstRelease || !isSup || ::isValid(openQuestion)) return isFirstRelease;
    BaseGame* question = DialogMg::showDialog(LG::exitGame, {.func = [] {
                                                  if (Engine* engine = Engine::instance()) engine->quit();
                                              }});
    if (question) question->setTag(KeyNavigation::exitQuestion);
    openQuestion = Weak<Node>(question);
    return isFirstRelease;
}

bool BaseGame::isCostly(const Node& widget) const { return widget.isFinal() || showsPrice(widget); }

bool BaseGame::isCovered() const {
    return std::ranges::any_of(Input::widgetsAt(Stage::centre()), [this](const Node* hit) {
        if (view_ && hit->isPartOf(view_.get())) return false;
        while (hit && !dynamic_cast<const BaseGame*>(hit)) hit = hit->parent();
        return hit != this;
    });
}

void BaseGame::close() {
    AM::playCloseAnimation(view_.get());
    remove();
}

void BaseGame::closeAfter(const std::function<void()>& fn) {
    if (fn) guarded("panel", fn);
    close();
}

void BaseGame::decide(const Json& decision) {
    auto onDecided = std::exchange(onDecided_, nullptr);
    close();
    if (onDecided) onDecided(decision);
}

void BaseGame::trackVisit(int page, const char* closeButton) {
    Machine::trackPage(page, GPD::TYPE_SHOW);
    onTap(closeButton, [this, page] {
        Machine::trackPage(page, GPD::TYPE_CLOSE);
        close();
    });
}

Node* BaseGame::load(const std::string& layout) {
    if (view_) view_->remove();
    view_ = Layouts::load(layout);
    const bool isMissing = !view_;
    if (isMissing) view_ = make<Node>();
    AM::setScreen(view_);
    addChild(view_);
    setRoot(view_);
    KeyNavigation::ignoreKeysBriefly();
    // The screen stays empty, but the player can close it. The exception stops the caller, which needs the missing
    // nodes.
    if (isMissing) throw std::runtime_error("the screen stays empty: " + layout);
    return view_;
}

void BaseGame::listen(const std::string& key, std::function<void()> fn) {
    Events::listen(this, key, [fn = std::move(fn)](const Event&) { fn(); });
}
void BaseGame::listen(const std::string& key, std::function<void(const Event&)> fn) {
    Events::listen(this, key, std::move(fn));
}

void BaseGame::onBackground(std::function<void()> fn) { listen("APP_ENTER_BACKGROUND_EVENT", std::move(fn)); }

void BaseGame::onForeground(std::function<void(int64_t)> fn) {
    listen("APP_ENTER_FOREGROUND_EVENT",
           [fn = std::move(fn)](const Event& event) { fn(std::llround(event.value.number())); });
}

// Waits half a second. By then, the hall has finished the old day, and several events cause only one call.
void BaseGame::onOutdated(std::function<void()> fn, std::function<bool()> busy) {
    constexpr double kCheckSeconds = 0.5;
    auto timer = std::make_shared<int>(0);
    auto callUnlessBusy = [this, fn = std::move(fn), busy = std::move(busy), timer](double) {
        if (busy && busy()) return;
        cancel(std::exchange(*timer, 0));
        fn();
    };
    for (const char* event : {TM::NEW_DAY, TM::CLAIM_REFUSED, TM::ACCOUNT_RELOADED})
        listen(event, [this, callUnlessBusy, timer] {
            if (!*timer) *timer = every(kCheckSeconds, callUnlessBusy);
        });
}

/*
 * Carries a screen from its layout to its removal. `load` puts in one view at a time and makes it
 * the root for the lookup of nodes; listeners and timers belong to the panel itself, so they
 * outlast a change of layout. A press of the back key resets a counter in `PM` and the release
 * raises it, which is how a repeated release is told from the first. `isCovered` and the tag of
 * the exit question serve `KeyNavigation`, which handles the same keys.
 */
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
// By the pictures of what one pays with; money is written.
bool isPrice(const Node& node) {
    // Beginnings of picture names: "prop_" stands for every picture whose name starts so.
    constexpr std::string_view kPaidWith[] = {"kit/icon-diamond", "kit/icon-coin", "hall/money_",   "prop_",
                                              "pigUI_icon_",      "clock/coin",    "carnival/coin", "farm/gold"};
    if (const auto* image = dynamic_cast<const Image*>(&node)) {
        return std::ranges::any_of(kPaidWith,
                                   [&](std::string_view coin) { return image->picture().starts_with(coin); });
    }
    const auto* text = dynamic_cast<const Text*>(&node);
    return text && (text->text().starts_with("￥") || text->text().ends_with("元"));
}
// A hidden node ends the search for its whole branch, so a price that isn't on show doesn't make a
// widget costly.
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

// The counter goes up even if nothing is asked. After a press it is 0, so the first release makes
// it 1 and returns true; another release without a press makes it 2 and returns false.
bool BaseGame::keyReleased(bool isSup) {
    if (backKey_ != BackKey::asksToExit) return false;
    static Weak<Node> asked;  // one question, however often the key is pressed
    const bool first = ++PM.keyboardIndex == 1;
    // `asked` is shared by all panels. It becomes invalid when the question is removed, and only
    // then can the next one open.
    if (!first || !isSup || ::isValid(asked)) return first;
    BaseGame* question = DialogMg::showDialog(LG::exitGame, {.func = [] {
                                                  if (Engine* engine = Engine::instance()) engine->quit();
                                              }});
    // `KeyNavigation::tapFoundButton` finds the question by this tag and takes it back if the same
    // key press was meant for a button elsewhere.
    if (question) question->setTag(KeyNavigation::exitQuestion);
    asked = Weak<Node>(question);
    return first;
}

bool BaseGame::isCostly(const Node& widget) const { return widget.isFinal() || showsPrice(widget); }

// What is hit at the centre doesn't count as a cover if it lies in this panel's view, or if the
// nearest panel above it is this one. An overlay that belongs to no panel ends the climb at null
// and so counts as a cover.
bool BaseGame::isCovered() const {
    return std::ranges::any_of(Input::widgetsAt(Stage::centre()), [this](const Node* hit) {
        // Comes before the climb, which would stop at a panel nested in the view and take it for a
        // foreign one.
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
    auto decided = std::exchange(decided_, nullptr);
    close();
    if (decided) decided(decision);
}

// Only a tap on this button reports the closing; a panel that calls `close` in another way reports
// nothing here.
void BaseGame::trackVisit(int page, const char* closeButton) {
    Machine::trackPage(page, GPD::TYPE_SHOW);
    onTap(closeButton, [this, page] {
        Machine::trackPage(page, GPD::TYPE_CLOSE);
        close();
    });
}

// If the layout can't be loaded, an empty node takes its place and everything is set up as usual
// before the exception leaves. So `view_` isn't null after a call, even a failed one, but the
// caller's code after `load` doesn't run.
Node* BaseGame::load(const std::string& layout) {
    if (view_) view_->remove();
    view_ = Layouts::load(layout);
    const bool broken = !view_;
    if (broken) view_ = make<Node>();
    AM::setScreen(view_);
    addChild(view_);
    setRoot(view_);
    KeyNavigation::ignoreKeysBriefly();
    // An empty screen, which can still be left. What the caller goes on to do with its nodes would find none.
    if (broken) throw std::runtime_error("the screen stays empty: " + layout);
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

// A moment later: the hall has closed the old day by then, and several reasons are one.
void BaseGame::onOutdated(std::function<void()> fn, std::function<bool()> busy) {
    // The first reason starts a timer, and further ones are dropped while it waits. With reasons
    // at 0 and 0.3 seconds, `fn` runs once, at about 0.5; if `busy` holds until 0.8, it runs at
    // about 1.0.
    constexpr double kLater = 0.5;
    // Shared, because `look` is copied into each listener, and all the copies must see the same
    // timer. 0 means that none is waiting.
    auto waiting = std::make_shared<int>(0);
    auto look = [this, fn = std::move(fn), busy = std::move(busy), waiting](double) {
        if (busy && busy()) return;
        // The timer is cleared before `fn` runs, so that a reason which arrives during `fn` starts
        // a new wait instead of being dropped.
        cancel(std::exchange(*waiting, 0));
        fn();
    };
    for (const char* reason : {TM::NEW_DAY, TM::CLAIM_REFUSED, TM::ACCOUNT_RELOADED})
        listen(reason, [this, look, waiting] {
            if (!*waiting) *waiting = every(kLater, look);
        });
}

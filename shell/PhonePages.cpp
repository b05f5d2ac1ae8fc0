/*
 * Pages wait in a queue, and the oldest is shown once no page is open. A builder fills the loaded
 * layout and sets the close action, then the page goes on top of the scene and the loop receives
 * its tick and close action. Buttons end in `close`, which takes the page away before it passes on
 * the player's answer, so that the answer may itself open a page. `page_` is the shared mark: it
 * is set exactly while a page is open. A page that can't be built answers through its failure
 * callback instead.
 */
#include "shell/PhonePages.h"

#include <cmath>
#include <memory>

#include "engine/base/Guard.h"
#include "engine/input/TapWindow.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneAccounts.h"

namespace {
constexpr int kPageOrder = 200;  // above all screens of the game
constexpr double kAdSeconds = 3;
// Heights on the page of choices.
constexpr double kChoiceStep = 74, kChoiceFrame = 96, kTextSpace = 40, kLineHeight = 34;
constexpr double kTitleEdges = 32;  // margins of a choice's title, left and right together

// A page may open right under the finger that closed the previous one. So a page also ignores accidental second taps.
struct Page : Node, TapWindow {
    bool isCostly(const Node& widget) const override { return widget.isFinal(); }
};

struct Ad {
    const char *emoji, *title, *line;
};
constexpr Ad kAds[]{{"🍉", "鲜果乐园", "一起切水果，夏天就该这么过"},
                    {"🚀", "星际快递", "三分钟，送到任意一颗星球"},
                    {"🐱", "猫咪咖啡馆", "开一家属于你的温暖小店"}};

struct Switch {
    const char *key, *label;
};
// The order matters: `showSwitch` takes the first entry for music and the second for effects, and
// `showSettings` puts entry n into the layout's "row_n", counted from 1.
constexpr Switch kSwitches[]{
    {"isPlayMusic", "背景音乐"}, {"isPlayEffect", "游戏音效"}, {"gameLeftOrRight", "左手操作"}};

// Walks the whole subtree, so it must run after the builder has added or changed nodes.
void raise(Node& node, int order) {
    node.setGlobalOrder(order);
    for (const Ref<Node>& child : node.children()) raise(*child, order);
}

// A layout may lack the label; then nothing is written.
void write(Node& page, const std::string& name, const std::string& text) {
    if (auto label = page.find<Text>(name)) label->setText(text);
}

void click(Node& page, const std::string& name, std::function<void()> fn) {
    if (Node* button = page.find(name)) button->onClick(std::move(fn));
}

void fillAd(Node& page, const Ad& ad) {
    write(page, "emoji", ad.emoji);
    write(page, "title", ad.title);
    write(page, "line", ad.line);
}

// Shows one setting and adds its change to `changed`. Sound settings take effect at once.
void showSwitch(Node& row, const Switch& option, const Json& settings, const std::shared_ptr<Json>& changed,
                const std::string& music) {
    write(row, "label", option.label);
    auto box = row.find<CheckBox>("switch");
    // A setting keeps its type: one stored as 1 is changed to 0, one stored as true to false. A
    // switch that is turned and turned back still counts as changed.
    const bool isNumber = settings[option.key].isNumber();
    box->setTicked(settings[option.key].flag());
    box->onChange([=](bool on) {
        changed->set(option.key, isNumber ? Json(int(on)) : Json(on));
        // Compares pointers, not characters. This works because `option` is an entry of kSwitches,
        // and its copy in the lambda holds the same pointers.
        if (option.key == kSwitches[1].key) Sound::setEffectsOn(on);
        if (option.key == kSwitches[0].key) {
            Sound::setMusicOn(on);
            // `music` is the track that was current when the page was built.
            Sound::playMusic(music);
        }
    });
}
}  // namespace

// Only the loop is told. Neither the open page nor the waiting ones get an answer any more.
PhonePages::~PhonePages() {
    if (page_) Loop::closePage();
}

void PhonePages::open(const std::string& layout, Builder build, std::function<void()> onFailure,
                      std::function<void(double)> tick) {
    pendingPages_.push_back({layout, std::move(build), std::move(onFailure), std::move(tick)});
    // Also shows a page at once when called from the answer of a page that is just closing,
    // because `close` has cleared `page_` by then.
    if (!page_) showNext();
}

void PhonePages::showNext() {
    if (pendingPages_.empty()) return;
    PendingPage next = std::move(pendingPages_.front());
    pendingPages_.pop_front();
    // Without a scene there is nothing to show the page in, so it counts as failed, like a layout
    // that doesn't load.
    const Ref<Node> view = Stage::scene() ? Layouts::load(next.layout) : nullptr;
    const auto build = [&] {
        // "phone/ad" becomes "ad". A name without a slash stays whole, since npos + 1 is 0.
        view->setName(next.layout.substr(next.layout.find('/') + 1));
        view->setSize(Stage::size());
        view->setPosition(Stage::centre());
        // Lays the view out at the stage's size first, because builders measure widgets, such as
        // the width of a choice's button.
        Layouts::refresh(*view);
        next.build(*view);
    };
    // The failed page answers, then the next in the queue gets its turn, so one broken layout
    // doesn't block the others.
    if (!view || !guarded("page", build)) {
        next.onFailure();
        return showNext();
    }
    page_ = make<Page>();
    page_->addChild(view);
    raise(*page_, kPageOrder);
    Stage::scene()->addChild(page_);
    // The close action was set by this page's builder. It is moved out here, so each builder must
    // call `setCloseButton` anew.
    Loop::openPage(
        [tick = std::move(next.tick)](double seconds) {
            if (tick) tick(seconds);
        },
        std::move(closeAction_));
}

void PhonePages::setCloseButton(Node& page, const char* button, std::function<void()> then) {
    closeAction_ = [this, then = std::move(then)] { close(then); };
    click(page, button, closeAction_);
}

// `then` is taken by value, because it often comes from a button of the page that is removed here.
// The check makes a second call for the same page do nothing, so one page gives one answer.
void PhonePages::close(std::function<void()> then) {
    if (!page_) return;
    std::exchange(page_, nullptr)->remove();
    Loop::closePage();
    then();
    // If `then` has opened a page, that one stays and the queue waits for it.
    if (!page_) showNext();
}

void PhonePages::showAd(std::function<void(bool)> done, std::function<void()> onAdFreeTapped) {
    // Shared by the tick, which counts down, and the buttons, which read it when tapped.
    auto secondsLeft = std::make_shared<double>(kAdSeconds);
    // Takes turns: ads 0, 1, 2, then 3 % 3 = 0 again. An ad counts when it is requested, even if
    // it has to wait or fails.
    const Ad& ad = kAds[size_t(adsShown_++) % std::size(kAds)];
    auto build = [=, this](Node& page) {
        fillAd(page, ad);
        write(page, "left", "广告 " + std::to_string(int(kAdSeconds)));
        // The player may close early; the ad then counts as not watched.
        setCloseButton(page, "close", [=] { done(*secondsLeft <= 0); });
        if (Node* button = page.find("noMore")) button->setVisible(bool(onAdFreeTapped));
        // The ad's result is given first, and the offer follows once the page is gone.
        click(page, "noMore", [=, this] {
            close([=] {
                done(*secondsLeft <= 0);
                onAdFreeTapped();
            });
        });
    };
    open(
        "phone/ad", build, [=] { done(false); },
        [=, this](double seconds) {
            if (*secondsLeft <= 0) return;
            *secondsLeft -= seconds;
            // Rounds up, so 2.4 seconds left show as 3 and the number never reads 0 before the ad
            // can be closed.
            write(*page_, "left",
                  *secondsLeft > 0 ? "广告 " + std::to_string(int(std::ceil(*secondsLeft))) : "广告 可关闭");
        });
}

void PhonePages::showPayment(const std::string& goods, const std::string& price, std::optional<double> balance,
                             std::function<void(bool)> done) {
    // A balance equal to the price is enough. Without a balance, the purse line stays empty and
    // the pay button is enabled.
    const bool enough = !balance || *balance >= Json(price).number();
    std::string balanceText;
    if (balance) {
        const std::string amount = Json(*balance).text(), monthly = std::to_string(PhoneAccounts::kMonthlyMoney);
        if (enough) balanceText = "零花钱有￥" + amount + "，每月多￥" + monthly;
        else balanceText = "零花钱只有￥" + amount + "，下个月再来￥" + monthly;
    }
    open(
        "phone/payment",
        [=, this](Node& page) {
            write(page, "goods", goods);
            write(page, "price", "￥" + price);
            write(page, "purse", balanceText);
            page.find<Button>("pay")->setEnabled(enough);
            click(page, "pay", [=, this] { close([=] { done(true); }); });
            setCloseButton(page, "cancel", [=] { done(false); });
        },
        [=] { done(false); });
}

void PhonePages::showChoices(const std::string& title, const std::string& text, const std::vector<std::string>& choices,
                             std::function<void(int)> done) {
    open(
        "phone/choice",
        [=, this](Node& page) {
            write(page, "title", title);
            write(page, "text", text);
            // Buttons are named from choice_1, but `done` gets an index from 0. The loop ends at
            // the first name that the layout lacks, and buttons beyond the choices are hidden.
            for (int i = 0; auto button = page.find<Button>("choice_" + std::to_string(i + 1)); ++i) {
                button->setVisible(i < int(choices.size()));
                if (!button->visible()) continue;
                button->setTitle(choices[size_t(i)]);
                button->title()->setBox({button->width() - kTitleEdges, kLineHeight});
                button->title()->setShrink(true);  // a nickname in capitals may be too wide
                button->onClick([=, this] { close([=] { done(i); }); });
            }
            setCloseButton(page, "close", [=] { done(-1); });
            auto frame = page.find("bg");
            auto label = page.find<Text>("text");
            // The frame grows with its content: three choices and a text of two lines give 96 + 3
            // * 74 + (40 + 2 * 34) = 426. Without text, the last part is 0.
            double height = text.empty() || !label ? 0 : kTextSpace + kLineHeight * label->lineCount();
            frame->setSize({frame->width(), kChoiceFrame + kChoiceStep * double(choices.size()) + height});
            Layouts::refresh(*frame);
        },
        [=] { done(-1); });
}

void PhonePages::showSettings(const Json& now, std::function<void(const Json&)> done, SettingsActions actions) {
    auto changed = std::make_shared<Json>(Json::object());
    // Must be read before `open`, which may set `page_`.
    const bool opensNow = !page_;
    open(
        "phone/settings",
        [=, this](Node& page) {
            const std::string music = Sound::currentMusic();
            int row = 0;
            for (const Switch& option : kSwitches)
                showSwitch(*page.find("row_" + std::to_string(++row)), option, now, changed, music);
            setCloseButton(page, "close", [=] { done(*changed); });
            for (const auto& [button, action] :
                 {std::pair{"account", actions.otherAccount}, {"subscriptions", actions.subscriptions}})
                click(page, button, [=, this, action = action] {
                    // Hands over the changed settings before the action starts, so that it doesn't
                    // run ahead of them.
                    close([=] {
                        done(*changed);
                        action();
                    });
                });
        },
        [=] { done(*changed); });
    // Not done if the settings have to wait behind another page, whose silence would otherwise
    // end.
    if (opensNow) Sound::pause(false);  // so that the player hears what a switch changes
}

/*
 * Queues and plays notices about gifts and about players who come online, one at a time per queue.
 * A record enters through `addNoticeMsg`. `playNext` takes it off its queue and hands it to a play
 * function with a callback, which frees the queue and leads to the next record. A play function
 * therefore has to call back even if it shows nothing, or its queue stands still. Records are
 * taken off only while the hall is open. `clearShowMsg` stops the banners, and numbered tickets
 * keep late callbacks from disturbing whatever plays by then.
 */
#include "src/parts/popups/Notice.h"

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Notices.h"
#include "src/player/User.h"

namespace {
enum NoticeType { gift = 1, online };
// Tags of the banners under the root view, by which a playing banner is found again to move or
// remove it.
enum Tags { giftBanner = 10001, onlineBanner };
constexpr Color kNameColor{255, 234, 97};
// Times are in seconds. `kScrollSpeed` is in points per second, so a distance divided by it gives
// a duration.
constexpr double kTextSize = 26, kGap = 8, kFade = 0.5, kHold = 2, kScrollSpeed = 50;
constexpr double kRoundEnd = 24;  // of a gift's banner: no text stands there
constexpr double kOnlineHold = 3, kOnlineMove = 0.2;
constexpr Vec2 kBanner{350, 100};

struct ReservedArea {  // has its buttons where banners stand
    Weak<Node> panel;
    // Distance kept free at the top of the screen: a larger value puts the banner lower.
    double below;
};
std::vector<ReservedArea> reservedAreas;

Vec2 bannerPlace() {
    // Closed panels don't sign off; their entries are dropped here, the next time a place is
    // needed.
    std::erase_if(reservedAreas, [](const ReservedArea& room) { return !isValid(room.panel); });
    if (reservedAreas.empty()) return kBanner;
    // The area reserved last wins. On a screen 750 high with `below` = 120, the banner's y is 750
    // - 50 - 120 = 580.
    return {Stage::size().width / 2, Stage::size().height - kBanner.y / 2 - reservedAreas.back().below};
}

// This also clears the `playing` tickets. The counter in `playNext` runs on, so a callback from
// before the reset can't match a later ticket.
PD::ResetAtLogin resetState([] { PD::giftTipMsgQueue = PD::onlineMsgQueue = {}; });

// Other players' clients write the notices: what cannot be a name or a number of gifts is none.
bool isNick(const Json& nick) {
    constexpr int kLongest = 24;
    return !nick.text().empty() && AM::getStrCount(nick.text()) <= kLongest;
}
bool isGift(const Json& data) {
    constexpr int kMost = 999'999;
    const double num = data["giftNum"].number();
    return isNick(data["senderNick"]) && isNick(data["receiveNick"]) && num >= 1 && num <= kMost;
}

// Appears, stays, and goes; then `end`.
Ref<Action> fadeThrough(double hold, std::function<void()> end = {}) {
    return Act::sequence({Act::fadeIn(kFade), Act::wait(hold), Act::fadeOut(kFade), Act::call(std::move(end))});
}

// Where a window is open, or opens now, the button below a banner is what the finger means.
void disableUnderWindows(Node* part) {
    constexpr double kLooks = 0.1;
    part->setTouchEnabled(Panels::isHallIdle());
    // The check only switches off. Once a window has been seen, the part stays dead even if the
    // window closes again, and a name that was tapped isn't revived either.
    part->every(kLooks, [part](double) {
        if (!Panels::isHallIdle()) part->setTouchEnabled(false);
    });
}

// The line that runs through a gift's banner.
class GiftLine {
public:
    // The window is borrowed, not owned. No handler or action captures the line itself, so it may
    // be a local variable that ends before the banner does.
    explicit GiftLine(Node* window) : window_(window) {}

    void addText(const std::string& text) { place(make<Text>(text, kTextSize)); }
    void addName(const std::string& nick, const std::string& accid) {
        auto name = make<Text>(nick, kTextSize, kNameColor);
        name->setOutline(kNameColor, 2);
        // One answer a name: the page that it opens covers the banner.
        name->onClick([name = name.get(), accid] {
            name->setTouchEnabled(false);
            AM::openUserInfoPanel(accid);
        });
        disableUnderWindows(name.get());
        place(name);
    }
    void addPicture(const std::string& picture) { place(make<Image>(picture)); }

    void addGap() { width_ += kGap; }

    double overhang() const { return std::max(0.0, width_ - window_->width()); }
    // Call this after the last part is added: it animates the children present now and scrolls by
    // the final width.
    void start(double hold) const {
        const double overhang = this->overhang();
        for (const Ref<Node>& item : window_->children()) {
            item->setOpacity(0);
            item->run(fadeThrough(hold));
            // Runs beside the fade. With an overhang of 100 points, the line rests for 2 s and
            // then scrolls for 100 / 50 = 2 s.
            if (overhang > 0)
                item->run(Act::sequence({Act::wait(kHold), Act::moveBy(overhang / kScrollSpeed, {-overhang, 0})}));
        }
    }

private:
    void place(Ref<Node> item) {
        item->setAnchor({0, 0.5});
        // `width_` is both the sum of the widths so far and the left edge of the next part, hence
        // the anchor at the left.
        item->setPosition({width_, window_->height() / 2});
        width_ += item->width();
        window_->addChild(item);
    }
    Node* window_;
    double width_ = 0;
};

// What bursts over the whole screen waits until nothing lies there. Who gives has seen it already.
bool coversScreen(const Json& data) {
    // An unknown gift counts as kind 0 and covers nothing. `playNext` uses the answer to decide on
    // waiting and `playGiftTip` to decide on the effect of kind 5, so both must keep asking here.
    const PlainRow* row = GD::giftData[data["giftId"].integer()];
    const int64_t kind = row ? (*row)["playType"].integer() : 0;
    return kind == 2 || kind == 3 || (kind == 5 && data["senderAccid"].text() != PD::user.accid);
}

void playEffect(const PlainRow& row, std::function<void()> end = {}) {
    Skeleton* effect =
        AM::addSpine(MainScene::root(), row["effect"].text(),
                     {.pos = Stage::centre(), .loop = false, .autoRemove = true, .func = std::move(end)});
    if (effect) effect->setOrder(TM::tier::reward);
}

void playBanner(const Json& data, const Json& row, const std::function<void()>& callback) {
    const std::string id = data["giftId"].text();
    Skeleton* banner = AM::addSpine(MainScene::root(), row["animiPath"].text(),
                                    {.playName = row["littleName"].text(), .pos = bannerPlace()});
    if (!banner) return callback();
    banner->setTag(giftBanner);
    banner->setOrder(TM::tier::tip);

    auto background = make<Image>("spine/userinfo/gift/giftAdd/tipbg_" + id + ".png");
    disableUnderWindows(background.get());
    banner->addChild(background, -1);
    const Json& rect = row["noticeRect"];
    // The table's width is cut where the round end begins. If the background is 500 wide and the
    // text starts at 90, at most 500 - 24 - 90 = 386 remain.
    const double room = background->width() - kRoundEnd - rect[0].number();
    auto* window = background->add<Panel>(Size{std::min(rect[2].number(), room), rect[3].number()});
    window->setClipping(true);
    window->setAnchor({0, 0});
    window->setPosition({rect[0].number(), (background->height() - window->height()) / 2 + rect[1].number()});

    GiftLine line(window);
    line.addName(data["senderNick"].text(), data["senderAccid"].text());
    line.addText(LG::playGiftTip::gives);
    line.addName(data["receiveNick"].text(), data["receiveAccid"].text());
    line.addGap();  // names may end in digits
    line.addText(std::to_string(data["giftNum"].integer()) + LG::playGiftTip::pieces);
    line.addPicture("spine/userinfo/gift/giftAdd/text_" + id + ".png");
    line.addText(LG::playGiftTip::cheer);

    // The hold grows by the scrolling time. For an overhang of 100 it is 2 + 2 = 4 s: scrolling
    // ends at 4 s, and the fade-out starts at 0.5 + 4 = 4.5 s, so the end of the line can still be
    // read.
    const double hold = kHold + line.overhang() / kScrollSpeed;
    line.start(hold);
    background->setOpacity(0);
    background->run(fadeThrough(hold));
    banner->setOpacity(0);
    // The background and the parts of the line fade with the same hold, but only this fade carries
    // the end, so the queue moves on once.
    banner->run(fadeThrough(hold, [banner, callback] {
        banner->remove();
        callback();
    }));
}

// The last number is the total: a gift with a `guard` of 10, given 3 times, shows 30.
void showGiftToast(const Json& data, const PlainRow& row) {
    double num = data["giftNum"].number();
    TipMg::showTip(data["senderNick"].text() + LG::userinfoTip::ninxiang + LG::userinfoTip::zengsongle +
                       Json(num).text() + LG::userinfoTip::ge + row["name"].text() + LG::userinfoTip::shouhuzhiTS +
                       Json(row["guard"].number() * num).text() + "！",
                   {.posy = 200});
}

using PlayNotice = void (*)(const Json&, std::function<void()>);

// Takes notices off a queue until one plays; those that show nothing are passed over without waiting.
void playNext(PD::NoticeQueue& queue, PlayNotice play) {
    // Both queues draw tickets from one counter, so no two notices share a number. `again` is the
    // timer of the pending check.
    static int played = 0, again = 0;
    Node* hall = MainScene::panel(MainScene::hall);
    while (hall && !queue.playing && !queue.data.empty()) {
        // The record stays at the front while it waits, so later ones can't overtake it.
        // Cancelling the earlier timer keeps repeated calls from piling up checks.
        if (coversScreen(queue.data.front()["data"]) && !Panels::isHallIdle()) {
            hall->cancel(again);
            again = hall->after(Panels::kIdleCheckSeconds, [&queue, play] { playNext(queue, play); });
            return;
        }
        // A copy, because `pop_front` destroys the original.
        const Json record = queue.data.front();
        queue.data.pop_front();
        queue.playing = ++played;
        // Tells whether `play` is still running. If it calls back at once, the loop goes on to the
        // next record; a nested `playNext` would recurse once for each skipped notice.
        auto inCall = std::make_shared<bool>(true);
        play(record["data"], [&queue, play, inCall, mine = played] {
            // `clearShowMsg` may have set the ticket to 0, and a newer notice may have taken the
            // queue since. Going on here would start a second notice beside it.
            if (queue.playing != mine) return;  // called off meanwhile
            queue.playing = 0;
            if (!*inCall) playNext(queue, play);
        });
        *inCall = false;
    }
}

Node* banner(int tag) { return MainScene::root() ? MainScene::root()->child(tag).get() : nullptr; }
void removeBanner(int tag) {
    if (Node* playing = banner(tag)) playing->remove();
}
}  // namespace

namespace AM {
void sendNoticeMsg(int type, const std::vector<std::string>& accids, const Json& msg) {
    constexpr int kListed = 2;
    // Type 2 needs recipients; other types are sent even with an empty list.
    if (type == kListed && accids.empty()) return;
    SocketClient::sendData(
        {.key = Messages::SendSysMsg,
         .value = {{"type", type}, {"accid", Json(accids)}, {"msg", msg.exists() ? msg.dump() : "{}"}},
         .tip = LG::userinfoTip::fasongLW,
         .noLoad = true});
}

void addNoticeMsg(const Json& record) {
    // Gift records come in two shapes. A bare one is wrapped here, so that the queue holds only
    // records with `type` and `data`.
    if (record.has("giftId")) {
        PD::giftTipMsgQueue.data.push_back({{"type", int(gift)}, {"data", record}});
        return showNextGiftNotice();
    }
    if (record["type"].integer() == gift) {
        PD::giftTipMsgQueue.data.push_back(record);
        return showNextGiftNotice();
    }
    // Notices about players online are dropped outside the hall, whereas gifts above are queued
    // anywhere and wait for it.
    if (record["type"].integer() != online || !MainScene::panel(MainScene::hall)) return;
    PD::onlineMsgQueue.data.push_back(record);
    showNextOnlineNotice();
}

void keepNoticesAbove(Node* panel, double below) {
    reservedAreas.push_back({Weak<Node>(panel), below});
    // Moves a banner that is already playing, too; later ones ask for their place when they start.
    if (Node* playing = banner(giftBanner)) playing->setPosition(bannerPlace());
}

void showNextGiftNotice() {
    const PD::NoticeQueue& queue = PD::giftTipMsgQueue;
    // `playNext` would stop in these three cases as well; they are tested here to log the reason.
    if (!MainScene::panel(MainScene::hall)) return printLog("礼物公告: 不在大厅");
    if (queue.playing) return printLog("礼物公告: 正在播放");
    if (queue.data.empty()) return printLog("礼物公告: 没有等待的");
    playNext(PD::giftTipMsgQueue, playGiftTip);
}
void showNextOnlineNotice() { playNext(PD::onlineMsgQueue, playPlayerOnLineTip); }

void playGiftTip(const Json& data, std::function<void()> callback) {
    const int64_t id = data["giftId"].integer();
    const PlainRow *row = isGift(data) ? GD::giftData[id] : nullptr, *banner = GD::giftAnimi[id];
    // Kind 0 stands for a record that fails the checks or an unknown gift. It falls through to the
    // last branch, as does kind 4 or 5 without a banner row, and the queue moves on at once.
    const int64_t kind = row ? (*row)["playType"].integer() : 0;
    if ((kind == 4 || kind == 5) && banner) {
        playBanner(data, banner->json, callback);
        // The effect gets no callback here: the banner's end alone frees the queue.
        if (coversScreen(data)) playEffect(*row);
    } else if (kind == 2 || kind == 3) {
        playEffect(*row, callback);
        showGiftToast(data, *row);
    } else {
        callback();
    }
}

void playPlayerOnLineTip(const Json& data, std::function<void()> callback) {
    const PlainRow* row = isNick(data["name"]) ? GD::loginNotice[data["noticeId"].integer()] : nullptr;
    Ref<Node> banner = row ? Layouts::load("loginNotice/loginNotice.csb") : nullptr;
    auto bg = getNode(banner, "Image_bg");
    // An unfit name or an unknown id leaves no banner, so the notice counts as done.
    if (!bg) return callback();
    const Vec2 rest = Stage::centre() + Vec2{-280, 270};
    banner->setPosition(rest + Vec2{100, 0});
    banner->setOpacity(0);
    banner->setTag(onlineBanner);
    MainScene::root()->addChild(banner, TM::tier::tip);

    auto picture = [&banner](const char* name, const std::string& frame) {
        if (auto image = getNode<Image>(banner, name)) image->setPicture(frame + ".png");
    };
    picture("Image_bg", "ln_bgType_" + (*row)["bgType"].text());
    picture("Image_title", "ln_title_type_" + data["noticeId"].text());
    picture("Image_lv", "ln_lvType_" + (*row)["bgType"].text());
    picture("Image_action", "ln_actionType_" + (*row)["type"].text());
    if (auto name = getNode<Text>(banner, "Text_name")) name->setText(fmtStrByte(data["name"].text()));
    // Comes after the name and pictures are set, since their sizes depend on the content.
    sortChildren(bg, {.anchor = 0});
    bg->onClick([bg, accid = data["accid"].text()] {
        bg->setTouchEnabled(false);
        openUserInfoPanel(accid);
    });
    disableUnderWindows(bg);

    // Slides in by 100 points, rests, and leaves to the left. With `rest.x` = 360 and a background
    // 400 wide, it moves by -760 and ends at x = -400.
    banner->run(
        Act::sequence({Act::together({Act::fadeIn(kOnlineMove), Act::moveTo(kOnlineMove, rest)}), Act::call([bg] {
                           addSpine(bg, "spine/loginNotice/bobao_hengtiao",
                                    {.pos = Vec2{bg->width() / 2 - 32, bg->height() / 2}, .loop = false});
                       }),
                       Act::wait(kOnlineHold), Act::moveBy(kOnlineMove, {-bg->width() - rest.x, 0}),
                       Act::call([banner = banner.get(), callback] {
                           banner->remove();
                           callback();
                       })}));
}

void clearShowMsg() {
    // Only the ticket is cleared: waiting gifts stay queued for the next `showNextGiftNotice`,
    // while waiting online notices are dropped below. A full-screen effect isn't removed here, but
    // its callback no longer matches.
    PD::giftTipMsgQueue.playing = 0;
    removeBanner(giftBanner);
    PD::onlineMsgQueue = {};
    removeBanner(onlineBanner);
}
}  // namespace AM

// The dressing room: the player's avatar, one of the game's or an own picture, and the frame around it.

#include <algorithm>
#include <limits>
#include <set>

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/friends/Profile.h"
#include "src/features/modes/Team.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/Permission.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
enum Tab { kAvatars = 1, kFrames };
enum AvatarType { kOfTheGame = 1, kOwnPicture };
constexpr int kPages[] = {0, 1600101, 1600102};
constexpr int kOwnSlot = -1, kAvatarColumns = 4, kFrameColumns = 3;
constexpr double kRequestDelay = 0.1, kFlySeconds = 0.35, kDressRoom = 20, kDressWide = 110;
constexpr double kBubbleRoom = 50, kBubbleBeside = 20, kBubbleFadeSeconds = 0.3, kBubbleSeconds = 2;
// The worn skin watches from beside the mirror; from its tail to its head.
const std::vector<Vec2> kSnakePath{{556, 270}, {545, 265}, {532, 258}, {515, 253}, {500, 251}, {482, 252},
                                   {464, 254}, {447, 260}, {434, 274}, {452, 284}, {473, 288}, {497, 288},
                                   {518, 288}, {534, 307}, {512, 316}, {490, 332}, {472, 352}};
constexpr const char* kAlbum = "android.permission.WRITE_EXTERNAL_STORAGE";

struct Avatar {
    explicit Avatar(const Json& record)
        : id(record["id"].integer()),
          dress(record["dressNum"].integer()),
          url(record["imgPath"].text()),
          from(record["describe"].text()),
          owned(record["owned"].integer() == 1),
          endTime(record["endTime"].integer()) {}
    bool worn() const { return !url.empty() && url == PD::user.headUrl; }
    int64_t id, dress;
    std::string url, from;
    bool owned;
    int64_t endTime;
};
Avatar avatarAt(int index) { return Avatar(PD::headListData["list"][size_t(index)]); }

struct Frame {
    explicit Frame(const Json& record)
        : id(record["id"].integer()),
          dress(record["dressNum"].integer()),
          name(record["name"].text()),
          from(record["getWay"].text()),
          endTime(record["endTime"].integer()),
          left(PD::secondsUntil(endTime)),
          owned(record["owned"].integer() == 1) {}
    bool worn() const { return left != 0 && id == PD::user.picFrameId; }
    bool locked() const { return left == 0 && !owned; }
    bool expired() const { return left == 0 && owned; }
    int64_t id, dress;
    std::string name, from;
    int64_t endTime, left;  // by the server's clock, and the seconds until then; -1: never
    bool owned;
};
Frame frameOf(int64_t id) {  // its `id` is 0 when the list has none
    auto found = std::ranges::find(PD::headBoxData, id, [](const Json& record) { return record["id"].integer(); });
    return Frame(found == PD::headBoxData.end() ? Json() : *found);
}

// The usual frame first, then those that are owned, for ever before for a time.
void orderFrames() {
    auto rank = [](const Json& record) {
        const Frame frame(record);
        if (frame.id == PM.defaultPicFrameId) return std::numeric_limits<int64_t>::max();
        return (frame.owned ? 1'000'000'000 : 0) + (frame.left == -1 ? 100'000'000 : 0) + frame.left + 10'000'000 -
               frame.id;
    };
    std::ranges::stable_sort(PD::headBoxData, std::greater(), rank);
}
void fitAround(const ByName& in, const char* back, const char* text, double room, double least = 0) {
    const double wide = std::max(least, in.node(text)->width() + room);
    in.node(back)->setSize({wide, in.node(back)->height()});
    in.node(text)->setPosition({wide / 2, in.node(back)->height() / 2});
}
void showDress(const ListCell& cell, int64_t dress) {
    cell.setVisible("dress", dress > 0);
    cell.setText("dressText", LG::zbValueAdd + std::to_string(dress));
    fitAround(cell, "dress", "dressText", kDressRoom, kDressWide);
}
void announceChange(const Json& changed, const char* note) {
    SocketClient::sendData({.key = Messages::ChangeUserParams, .value = changed, .tip = note, .noLoad = true});
}

class ChangeHeadPanel : public BaseGame {
public:
    explicit ChangeHeadPanel(int tab) : tab_(tab == kFrames ? kFrames : kAvatars) {}

    void onEnter() override {
        load("userinfo/changeHead/changeHead.csb");
        AM::nodeAction(node("bg"));
        AM::setPos(node("btn_close"), {1, 1});
        showSnakeAt(node("snake"), {.skinID = PD::user.skinID, .radius = 24, .headRadius = 41, .taperLength = 300},
                    kSnakePath);
        onTap("btn_close", [this] { close(); });
        tabs_.build({.host = *this, .pages = "page_"}, [this](int tab) { changeTab(Tab(tab)); });
        for (const char* list : {"avatars", "frames"}) {  // down to the lower edge
            AM::setSize(node(list), 3, {0, 1});
            AM::setPos(node(list), {0, -0.5});
        }
        buildAvatars();
        buildFrames();
        changeTab(tab_);
        after(kRequestDelay, [this] {
            auto avatars = [this] { AM::getHeadList(ifValid(this, [this] { showAvatars(); })); };
            auto frames = [this] {
                AM::getHeadBoxList(ifValid(this, [this] {
                    listFrames();
                    every(1, [this](double) { countDown(); });
                }));
            };
            loadWithRetry(this, avatars, "avatars", [this] { return !avatars_.records().empty(); });
            loadWithRetry(this, frames, "frames", [this] { return !frames_.records().empty(); });
        });
    }

private:
    void changeTab(Tab tab) {
        tab_ = tab;
        tabs_.choose(tab);
        Machine::trackPage(kPages[tab], GPD::TYPE_SHOW);
        showMirror();
    }
    // Avatars: what is worn. Frames: how the chosen one would look.
    void showMirror() {
        const bool frames = tab_ == kFrames;
        const double size = node("portrait")->width();
        AM::addHead(node("portrait"), frames ? avatarAtFirst_ : PD::user.headUrl, {.isClip = true, .clipSize = size});
        AM::addHeadBox(node("frame"), frames ? frame_ : PD::user.picFrameId, size);
    }

    // --- Avatars
    void buildAvatars() {
        avatars_.build({.host = node("avatars"),
                        .layout = "userinfo/changeHead/avatar.csb",
                        .columns = kAvatarColumns,
                        .fillsWideScreen = true},
                       [this](ListCell& cell, int index) { fillAvatar(cell, index); });
        hangAvatars();
        setText("tip", LG::changeHeadTip);
        onTap("Image_customHead", [this] { onOwnPictureTapped(); });
        onTap("Image_nullHead", [this] { choosePicture(); });
        onTap("Button_changeHead", [this] {
            Machine::trackPage(kPages[kAvatars], GPD::TYPE_CLICK, "0");
            choosePicture();
        });
        showOwnPicture();
        listen(TM::UPDATE_HEAD, [this] {
            showAvatars();
            showMirror();
        });
    }
    void fillAvatar(ListCell& cell, int index) {
        const Avatar avatar = avatarAt(index);
        cell.setPicture("bg", index == avatar_ ? "ch_head_select_bg.png" : "ch_head_bg.png");
        Node* head = cell.node("head");
        AM::addHead(head, avatar.url, {.isClip = true, .clipSize = head->width(), .gray = !avatar.owned});
        showDress(cell, avatar.dress);
        cell.setVisible("State_inUse", avatar.worn());
        cell.setVisible("headNew", avatar.id != 0 && avatar.id == PD::user.newHeadId);
        Node* place = cell.node("bg");
        cell.onTap("bg", [this, index, place] {
            onAvatarTapped(index, place->worldPoint({place->width(), place->height() / 2}));
        });
    }
    void hangAvatars() {
        std::vector<int> places;
        for (int index = 0; index < int(PD::headListData["list"].size()); ++index) {
            places.push_back(index);
            if (avatarAt(index).worn()) avatar_ = index;
        }
        avatars_.show(std::move(places));
    }
    void showAvatars() {
        avatars_.records().empty() ? hangAvatars() : avatars_.refresh();
        showOwnPicture();
    }
    void onAvatarTapped(int index, Vec2 rightEdge) {
        const Avatar avatar = avatarAt(index);
        if (avatar.url.empty() || avatar.worn()) return;
        if (avatar.owned) return wear(avatar.url, kOfTheGame, avatar.endTime, index, avatar.id);
        avatar_ = index;
        avatars_.refresh();
        Panels::open("HeadFromTIpPanel",
                     {{"x", rightEdge.x + kBubbleBeside}, {"y", rightEdge.y}, {"content", avatar.from}}, this);
    }
    // `id`: of one of the game's avatars.
    void wear(const std::string& url, AvatarType type, int64_t endTime, int place, int64_t id = 0) {
        std::function<void()> chosen = ifValid(this, [this, place] {
            avatar_ = place;
            showAvatars();
        });
        AM::modifyUserInfo({.avatar = url, .avatarType = type}, [=](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            PD::setHeadUrl(url, endTime);
            if (id) Machine::trackPage(kPages[kAvatars], GPD::TYPE_CLICK, std::to_string(id));
            if (id && id == PD::user.newHeadId) PD::setNewHeadId(0);
            chosen();
            TipMg::showTip(LG::setSuccess);
            announceChange({{"headUrl", url}}, LG::userinfoTip::xiugaiTX);
        });
    }

    // --- The own picture
    static std::string ownPicture() { return PD::headListData["ori_figure_url"].text(); }
    static AM::Review review() { return AM::Review(PD::headListData["ori_figure_status"].integer()); }
    void showOwnPicture() {
        const std::string url = ownPicture();
        setVisible("Image_customHead", !url.empty());
        setVisible("Image_nullHead", url.empty());
        Node* slot = node("Image_customHead");
        if (!url.empty()) AM::addHead(slot->child("head"), url, {.isClip = true, .clipSize = slot->width()});
        setVisible("custom_inUse", !url.empty() && url == PD::user.headUrl);
        const bool rejected = review() == AM::Review::rejected;
        setVisible("custom_review", rejected || review() == AM::Review::waiting);
        setText("review", rejected ? LG::auditFailure : LG::inAudit);
    }
    void onOwnPictureTapped() {
        Machine::trackPage(kPages[kAvatars], GPD::TYPE_CLICK, "-1");
        if (review() == AM::Review::rejected) return TipMg::showTip(LG::cannotUseWithAuditFailed);
        if (review() == AM::Review::waiting) return TipMg::showTip(LG::cannotUseInAudit);
        if (review() == AM::Review::passed && ownPicture() != PD::user.headUrl)
            wear(ownPicture(), kOwnPicture, 0, kOwnSlot);
    }
    void choosePicture() {
        auto reviewed = [this](const std::string& url, AM::Review result) {
            if (result != AM::Review::rejected) PD::headListData.set("ori_figure_url", url);
            PD::headListData.set("ori_figure_status", int(result));
            showOwnPicture();
            if (result == AM::Review::passed) wear(url, kOwnPicture, 0, kOwnSlot);
        };
        auto chosen = [this, reviewed](const Reply& reply) {
            const std::string url = reply["pictureUrl"].text();
            if (url.empty()) return;
            AM::reqReviewResource({.scene = AM::Upload::avatar, .filePath = url},
                                  ifValid(this, [reviewed, url](AM::Review result) { reviewed(url, result); }));
        };
        AM::hasPermission(AM::Permission::album, kAlbum, ifValid(this, [this, chosen] {
                              Machine::requestMsg("selectPicture", {{"type", 1}}, ifValid(this, chosen));
                          }));
    }

    // --- Frames
    void buildFrames() {
        frames_.build({.host = node("frames"),
                       .layout = "userinfo/changeHead/frame.csb",
                       .columns = kFrameColumns,
                       .fillsWideScreen = true},
                      [this](ListCell& cell, int64_t id) { fillFrame(cell, id); });
        listFrames();
        onTap("Button_use", [this] { setHeadBox(frame_); });
        listen(TM::UPDATE_HEAD_BOX, [this] {
            if (std::exchange(worn_, PD::user.picFrameId) != PD::user.picFrameId) choose(PD::user.picFrameId);
        });
    }
    // Frames that have come since the wardrobe was opened hang there the next time.
    void listFrames() {
        orderFrames();
        if (listedFrames_.empty())
            for (const Json& record : PD::headBoxData) listedFrames_.insert(record["id"].integer());
        std::vector<int64_t> ids;
        for (const Json& record : PD::headBoxData)
            if (int64_t id = record["id"].integer(); listedFrames_.contains(id)) ids.push_back(id);
        frames_.show(std::move(ids));
        showFrame();
    }
    void fillFrame(ListCell& cell, int64_t id) {
        const Frame frame = frameOf(id);
        Node* head = cell.node("head");
        if (head->tag() != int(id)) AM::addHeadBox(head, id, head->width());  // else it would begin anew each second
        head->setTag(int(id));
        showDress(cell, frame.dress);
        cell.setPicture("niche", frame.left == 0 ? "frames/niche-off" : "frames/niche");
        cell.setVisible("Image_select", id == frame_);
        cell.setVisible("State_inUse", id == PD::user.picFrameId);
        cell.setVisible("State_lock", frame.locked());
        cell.setVisible("State_expired", frame.expired());
        cell.onTap("niche", [this, id, head] {
            choose(id);
            fly(head->worldPoint({head->width() / 2, head->height() / 2}), head->width());
        });
    }
    void choose(int64_t id) {
        frame_ = id;
        showMirror();
        showFrame();
    }
    // The frame leaves its niche for the mirror.
    void fly(Vec2 from, double size) {
        Node* frame = node("frame");
        const Vec2 home = node("portrait")->position();
        frame->stopActions();
        frame->setPosition(frame->parent()->localPoint(from));
        frame->setScale(size / frame->width());
        frame->run(
            Act::ease(Ease::out2, Act::together({Act::moveTo(kFlySeconds, home), Act::scaleTo(kFlySeconds, 1)})));
    }
    void showFrame() {
        frames_.refresh();
        const Frame frame = frameOf(frame_);
        if (!frame.id) return;
        setText("name", frame.name);
        setText("getWay", frame.from);
        setVisible("time", frame.left != 0);
        setText("time", LG::useTime + (frame.left < 0 ? std::string(LG::forever) : AM::timeLeft(frame.left)));
        setVisible("Button_use", frame.left != 0 && !frame.worn());
        setVisible("use_worn", frame.worn());
        setVisible("use_lock", frame.locked());
        setVisible("use_expired", frame.expired());
    }
    void countDown() {
        const auto running =
            std::ranges::count_if(PD::headBoxData, [](const Json& one) { return Frame(one).left > 0; });
        if (std::exchange(expiringFrames_, running) == running) return running > 0 ? showFrame() : void();
        const Frame worn = frameOf(PD::user.picFrameId);
        if (worn.endTime > 0 && worn.expired())
            PD::setHeadBox(PM.defaultPicFrameId, frameOf(PM.defaultPicFrameId).endTime);
        listFrames();
    }
    void setHeadBox(int64_t id) {
        auto book = [id](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            Machine::trackPage(kPages[kFrames], GPD::TYPE_CLICK, std::to_string(id));
            TipMg::showTip(LG::setSuccess);
            if (PD::user.picFrameId != id) PD::setHeadBox(int(id), frameOf(id).endTime);
            announceChange({{"extraInfo", PD::getSelfExtraInfo()}}, LG::userinfoTip::xiugaiTXK);
        };
        Machine::claim(node("Button_use"), "setHeadBox", {{"propId", id}}, {.apply = book});
    }

    Tab tab_;
    TabRow tabs_;
    const std::string avatarAtFirst_ = PD::user.headUrl;
    int avatar_ = kOwnSlot;  // the chosen one's place in the list
    int64_t frame_ = PD::user.picFrameId, worn_ = frame_;
    std::set<int64_t> listedFrames_;  // the frames that have a niche
    int64_t expiringFrames_ = 0;      // those that will run out
    ListOf<int> avatars_;             // places in the player's list, which may be replaced
    ListOf<int64_t> frames_;
};
Panels::Entry entry("ChangeHeadPanel",
                    [](const Json& para) { return make<ChangeHeadPanel>(int(para["tab"].integer(kAvatars))); });

// Tells for a moment where an avatar comes from.
class HeadFromTIpPanel : public BaseGame {
public:
    explicit HeadFromTIpPanel(Json para) : para_(std::move(para)) {}
    void onEnter() override {
        load("userinfo/changeHead/headFromTip.csb");
        setText("text", para_["content"].text());
        fitAround(*this, "bubble", "text", kBubbleRoom);
        Node* bubble = node("bubble");
        const double rightmost = AM::getDisplaySize().width - bubble->width();
        bubble->setPosition(
            bubble->parent()->localPoint({std::min(para_["x"].number(), rightmost), para_["y"].number()}));
        bubble->setOpacity(0);
        bubble->run(Act::sequence({Act::fadeIn(kBubbleFadeSeconds), Act::wait(kBubbleSeconds),
                                   Act::fadeOut(kBubbleFadeSeconds), Act::call([this] { close(); })}));
        node("touch")->onTouch([this](TouchPhase, const Touch&) { close(); });
    }

private:
    const Json para_;
};
Panels::Entry bubble("HeadFromTIpPanel", [](const Json& para) { return make<HeadFromTIpPanel>(para); });
}  // namespace

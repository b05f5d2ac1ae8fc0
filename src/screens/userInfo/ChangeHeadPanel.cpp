// The window in which players choose their avatar (one of the game's or an own picture) and the frame around it.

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
enum AvatarType { kGameAvatar = 1, kOwnPicture };
// Indexed by Tab. The tabs count from 1, so entry 0 only fills the gap: kFrames = 2 gives 1600102.
constexpr int kPages[] = {0, 1600101, 1600102};
// kOwnSlot lies outside the list's indices, so no cell is highlighted while it is the chosen
// avatar.
constexpr int kOwnSlot = -1, kAvatarColumns = 4, kFrameColumns = 3;
constexpr double kRequestDelay = 0.1, kFlySeconds = 0.35, kDressPadding = 20, kMinDressWidth = 110;
constexpr double kBubblePadding = 50, kBubbleGap = 20, kBubbleFadeSeconds = 0.3, kBubbleSeconds = 2;
// The path of the player's snake beside the mirror, from tail to head.
const std::vector<Vec2> kSnakePath{{556, 270}, {545, 265}, {532, 258}, {515, 253}, {500, 251}, {482, 252},
                                   {464, 254}, {447, 260}, {434, 274}, {452, 284}, {473, 288}, {497, 288},
                                   {518, 288}, {534, 307}, {512, 316}, {490, 332}, {472, 352}};
constexpr const char* kAlbumPermission = "android.permission.WRITE_EXTERNAL_STORAGE";

// A copy of one record, made anew at each use, so that it reflects what PD holds at that moment.
struct Avatar {
    explicit Avatar(const Json& record)
        : id(record["id"].integer()),
          dressValue(record["dressNum"].integer()),
          url(record["imgPath"].text()),
          source(record["describe"].text()),
          owned(record["owned"].integer() == 1),
          endTime(record["endTime"].integer()) {}
    // Without the check for an empty url, a record without a picture would count as worn by a
    // player who has no avatar url.
    bool isWorn() const { return !url.empty() && url == PD::user.headUrl; }
    int64_t id, dressValue;
    std::string url, source;
    bool owned;
    int64_t endTime;
};
Avatar avatarAt(int index) { return Avatar(PD::headListData["list"][size_t(index)]); }

// A copy of one record with the time left at the moment of construction, so it must not be kept
// across seconds. If secondsLeft is 0, the frame is either locked or expired, depending on
// `owned`; any other value means that it can be worn.
struct Frame {
    explicit Frame(const Json& record)
        : id(record["id"].integer()),
          dressValue(record["dressNum"].integer()),
          name(record["name"].text()),
          source(record["getWay"].text()),
          endTime(record["endTime"].integer()),
          secondsLeft(PD::secondsUntil(endTime)),
          owned(record["owned"].integer() == 1) {}
    // A frame that has run out does not count as worn, even while PD still names it.
    bool isWorn() const { return secondsLeft != 0 && id == PD::user.picFrameId; }
    bool isLocked() const { return secondsLeft == 0 && !owned; }
    bool isExpired() const { return secondsLeft == 0 && owned; }
    int64_t id, dressValue;
    std::string name, source;
    // endTime must stay declared before secondsLeft: members are initialised in the order of
    // declaration, and secondsLeft is computed from endTime.
    int64_t endTime, secondsLeft;  // when it expires, by the server's clock, and the seconds until then; -1: never
    bool owned;
};
// Returns a frame with the id 0 if the list has no such frame.
Frame frameOf(int64_t id) {
    auto found = std::ranges::find(PD::headBoxData, id, [](const Json& record) { return record["id"].integer(); });
    return Frame(found == PD::headBoxData.end() ? Json() : *found);
}

// Sorts the default frame first, then the owned frames; permanent frames come before temporary ones.
void orderFrames() {
    // Adds weights that form bands. An owned permanent frame with the id 5 gets 1'000'000'000 +
    // 100'000'000 - 1 + 10'000'000 - 5 = 1'109'999'994; an owned one with the id 7 and an hour
    // left gets 1'010'003'593. Among temporary frames, more time left ranks higher; at equal time,
    // the smaller id does. The bands stay apart only while secondsLeft and the ids are small
    // against the weights.
    auto rank = [](const Json& record) {
        const Frame frame(record);
        if (frame.id == PM.defaultPicFrameId) return std::numeric_limits<int64_t>::max();
        return (frame.owned ? 1'000'000'000 : 0) + (frame.secondsLeft == -1 ? 100'000'000 : 0) + frame.secondsLeft +
               10'000'000 - frame.id;
    };
    // Reorders PD's own list in place. A position in it therefore means nothing after the next
    // call, which is why the frames are handled by id.
    std::ranges::stable_sort(PD::headBoxData, std::greater(), rank);
}
// Makes a background as wide as its text and the padding, and centres the text in it.
void fitAround(const ByName& parts, const char* background, const char* text, double padding, double minWidth = 0) {
    // The text must be set before the call, since its width is measured here. With a padding of 20
    // and a minimum of 110, a text 40 wide gives a background of 110 with the text at 55; a text
    // 130 wide gives 150 and 75.
    const double width = std::max(minWidth, parts.node(text)->width() + padding);
    parts.node(background)->setSize({width, parts.node(background)->height()});
    parts.node(text)->setPosition({width / 2, parts.node(background)->height() / 2});
}
void showDressValue(const ListCell& cell, int64_t dressValue) {
    cell.setVisible("dress", dressValue > 0);
    cell.setText("dressText", LG::zbValueAdd + std::to_string(dressValue));
    fitAround(cell, "dress", "dressText", kDressPadding, kMinDressWidth);
}
// Called after the server has accepted a change of avatar or frame, to pass the new value on over
// the socket.
void announceChange(const Json& changed, const char* note) {
    SocketClient::sendData({.key = Messages::ChangeUserParams, .value = changed, .tip = note, .noLoad = true});
}

// Two tabs share one mirror that shows avatar and frame together. The data lives in PD: avatars
// are looked up there by index and frames by id each time a cell is filled, so a refresh is enough
// to show changes. An owned avatar is put on at the first tap, while a tap on a frame only tries
// it on until Button_use is pressed. After a successful request PD is updated first, and then the
// window is redrawn from it.
class ChangeHeadPanel : public BaseGame {
public:
    // Any value other than kFrames, an invalid one included, opens the avatars.
    explicit ChangeHeadPanel(int tab) : tab_(tab == kFrames ? kFrames : kAvatars) {}

    void onEnter() override {
        load("userinfo/changeHead/changeHead.csb");
        AM::nodeAction(node("bg"));
        AM::setPos(node("btn_close"), {1, 1});
        showSnakeAt(node("snake"), {.skinID = PD::user.skinID, .radius = 24, .headRadius = 41, .taperLength = 300},
                    kSnakePath);
        onTap("btn_close", [this] { close(); });
        tabs_.build({.host = *this, .pagePrefix = "page_"}, [this](int tab) { changeTab(Tab(tab)); });
        for (const char* list : {"avatars", "frames"}) {  // down to the lower edge of the screen
            AM::setSize(node(list), 3, {0, 1});
            AM::setPos(node(list), {0, -0.5});
        }
        // Both lists are first filled with what PD already holds, so the window has content before
        // loadLists() asks for fresh data. They must be built before anything refreshes them.
        buildAvatars();
        buildFrames();
        changeTab(tab_);
        after(kRequestDelay, [this] { loadLists(); });
    }

private:
    void loadLists() {
        auto loadAvatars = [this] { AM::getHeadList(ifValid(this, [this] { showAvatars(); })); };
        auto onFrames = [this] {
            listFrames();
            // The countdown starts once the frames have arrived. Its first run finds
            // expiringFrames_ at 0, so it lists the frames again if some of them are temporary.
            every(1, [this](double) { countDown(); });
        };
        auto loadFrames = [this, onFrames] { AM::getHeadBoxList(ifValid(this, onFrames)); };
        loadWithRetry(this, loadAvatars, "avatars", [this] { return !avatars_.records().empty(); });
        loadWithRetry(this, loadFrames, "frames", [this] { return !frames_.records().empty(); });
    }
    void changeTab(Tab tab) {
        // Must be set before showMirror(), which reads it to decide what to show.
        tab_ = tab;
        tabs_.choose(tab);
        Machine::trackPage(kPages[tab], GPD::TYPE_SHOW);
        showMirror();
    }
    // Shows what the player wears, or on the frames' tab, how the chosen frame would look.
    void showMirror() {
        const bool frames = tab_ == kFrames;
        // Both pictures get the portrait's width, so that the frame fits around the avatar.
        const double size = node("portrait")->width();
        AM::addHead(node("portrait"), frames ? initialAvatar_ : PD::user.headUrl, {.isClip = true, .clipSize = size});
        AM::addHeadBox(node("frame"), frames ? chosenFrame_ : PD::user.picFrameId, size);
    }

    // --- Avatars
    void buildAvatars() {
        avatars_.build({.host = node("avatars"),
                        .layout = "userinfo/changeHead/avatar.csb",
                        .columns = kAvatarColumns,
                        .fillsWideScreen = true},
                       [this](ListCell& cell, int index) { fillAvatar(cell, index); });
        listAvatars();
        setText("tip", LG::changeHeadTip);
        onTap("Image_customHead", [this] { onOwnPictureTapped(); });
        onTap("Image_nullHead", [this] { choosePicture(); });
        onTap("Button_changeHead", [this] {
            Machine::trackPage(kPages[kAvatars], GPD::TYPE_CLICK, "0");
            choosePicture();
        });
        showOwnPicture();
        // Keeps the mirror up to date: wear() itself redraws only the list and the own picture.
        listen(TM::UPDATE_HEAD, [this] {
            showAvatars();
            showMirror();
        });
    }
    void fillAvatar(ListCell& cell, int index) {
        const Avatar avatar = avatarAt(index);
        cell.setPicture("bg", index == chosenAvatar_ ? "ch_head_select_bg.png" : "ch_head_bg.png");
        auto head = cell.node("head");
        AM::addHead(head, avatar.url, {.isClip = true, .clipSize = head->width(), .gray = !avatar.owned});
        showDressValue(cell, avatar.dressValue);
        cell.setVisible("State_inUse", avatar.isWorn());
        // The id 0 stands for "no new avatar", so a record with that id must not match it.
        cell.setVisible("headNew", avatar.id != 0 && avatar.id == PD::user.newHeadId);
        auto background = cell.node("bg");
        cell.onTap("bg", [this, index, background] {
            // The middle of the cell's right edge, where the bubble starts. It is computed at the
            // tap and not when the cell is filled, so it is still right after scrolling.
            onAvatarTapped(index, background->worldPoint({background->width(), background->height() / 2}));
        });
    }
    // Must set chosenAvatar_ before the list is shown, because the cells compare their index with
    // it. If no listed avatar is worn, the earlier choice stays, at first kOwnSlot.
    void listAvatars() {
        std::vector<int> indices;
        for (int index = 0; index < int(PD::headListData["list"].size()); ++index) {
            indices.push_back(index);
            if (avatarAt(index).isWorn()) chosenAvatar_ = index;
        }
        avatars_.show(std::move(indices));
    }
    // The indices are set up only while the list is empty. After that the same cells are filled
    // again from the current records.
    void showAvatars() {
        if (avatars_.records().empty()) listAvatars();
        else avatars_.refresh();
        showOwnPicture();
    }
    // A tap on the worn avatar, or on one without a picture, does nothing. An owned one is put on
    // at once. One that is not owned is only highlighted, and a bubble beside it tells where it
    // comes from; no request is sent.
    void onAvatarTapped(int index, Vec2 rightEdge) {
        const Avatar avatar = avatarAt(index);
        if (avatar.url.empty() || avatar.isWorn()) return;
        if (avatar.owned) return wear(avatar.url, kGameAvatar, avatar.endTime, index, avatar.id);
        chosenAvatar_ = index;
        avatars_.refresh();
        Panels::open("HeadFromTIpPanel",
                     {{"x", rightEdge.x + kBubbleGap}, {"y", rightEdge.y}, {"content", avatar.source}}, this);
    }
    // `index` is the avatar's in the list. `id` is 0 for an own picture.
    void wear(const std::string& url, AvatarType type, int64_t endTime, int index, int64_t id = 0) {
        // Only this part needs the window, so only this part is guarded by ifValid(). The reply's
        // handler works on copies and still updates PD and announces the change if the window has
        // been closed in the meantime.
        std::function<void()> onWorn = ifValid(this, [this, index] {
            chosenAvatar_ = index;
            showAvatars();
        });
        AM::modifyUserInfo({.avatar = url, .avatarType = type}, [=](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // PD must have the new url before onWorn() runs, since the cells find the worn avatar
            // by comparing urls. For the same reason the mark of a new avatar is cleared before
            // it.
            PD::setHeadUrl(url, endTime);
            if (id) Machine::trackPage(kPages[kAvatars], GPD::TYPE_CLICK, std::to_string(id));
            if (id && id == PD::user.newHeadId) PD::setNewHeadId(0);
            onWorn();
            TipMg::showTip(LG::setSuccess);
            announceChange({{"headUrl", url}}, LG::userinfoTip::xiugaiTX);
        });
    }

    // --- The player's own picture
    static std::string ownPictureUrl() { return PD::headListData["ori_figure_url"].text(); }
    // choosePicture() writes the status back as the same number, so the cast works in both
    // directions.
    static AM::Review review() { return AM::Review(PD::headListData["ori_figure_status"].integer()); }
    // Exactly one of the two slots shows: the picture or the empty one. The review label appears
    // only for a picture that is waiting or rejected, and its text is chosen between those two.
    void showOwnPicture() {
        const std::string url = ownPictureUrl();
        setVisible("Image_customHead", !url.empty());
        setVisible("Image_nullHead", url.empty());
        auto slot = node("Image_customHead");
        if (!url.empty()) AM::addHead(slot->child("head"), url, {.isClip = true, .clipSize = slot->width()});
        setVisible("custom_inUse", !url.empty() && url == PD::user.headUrl);
        const bool rejected = review() == AM::Review::rejected;
        setVisible("custom_review", rejected || review() == AM::Review::waiting);
        setText("review", rejected ? LG::auditFailure : LG::inAudit);
    }
    // Only a picture that has passed the review and is not worn yet is put on. It gets no end time
    // and kOwnSlot as its index, which removes the highlight from the list.
    void onOwnPictureTapped() {
        Machine::trackPage(kPages[kAvatars], GPD::TYPE_CLICK, "-1");
        if (review() == AM::Review::rejected) return TipMg::showTip(LG::cannotUseWithAuditFailed);
        if (review() == AM::Review::waiting) return TipMg::showTip(LG::cannotUseInAudit);
        if (review() == AM::Review::passed && ownPictureUrl() != PD::user.headUrl)
            wear(ownPictureUrl(), kOwnPicture, 0, kOwnSlot);
    }
    // The steps run in the opposite order to their definitions: permission, choice of a picture,
    // upload for review, and then the result. Each callback is guarded by ifValid(), so closing
    // the window ends the chain.
    void choosePicture() {
        auto onReviewed = [this](const std::string& url, AM::Review result) {
            // A rejected picture does not replace the stored url, though the status becomes
            // rejected. A waiting one is stored and can be put on by a later tap; one that passes
            // is put on right away.
            if (result != AM::Review::rejected) PD::headListData.set("ori_figure_url", url);
            PD::headListData.set("ori_figure_status", int(result));
            showOwnPicture();
            if (result == AM::Review::passed) wear(url, kOwnPicture, 0, kOwnSlot);
        };
        auto onPicked = [this, onReviewed](const Reply& reply) {
            const std::string url = reply["pictureUrl"].text();
            // Without a picture there is nothing to upload, and the current one stays.
            if (url.empty()) return;
            AM::reqReviewResource({.scene = AM::Upload::avatar, .filePath = url},
                                  ifValid(this, [onReviewed, url](AM::Review result) { onReviewed(url, result); }));
        };
        AM::hasPermission(AM::Permission::album, kAlbumPermission, ifValid(this, [this, onPicked] {
                              Machine::requestMsg("selectPicture", {{"type", 1}}, ifValid(this, onPicked));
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
        onTap("Button_use", [this] { setHeadBox(chosenFrame_); });
        listen(TM::UPDATE_HEAD_BOX, [this] {
            // Ignores events that leave the worn frame as it was, so that a frame being tried on
            // is not reset. With 5 worn and 8 tried on, an event that still says 5 changes
            // nothing.
            if (wornFrame_ == PD::user.picFrameId) return;
            wornFrame_ = PD::user.picFrameId;
            choose(wornFrame_);
        });
    }
    // Leaves out frames that the server has added since the window was opened.
    void listFrames() {
        orderFrames();
        // Filled by the first call that finds records. If PD has none yet, the set stays empty and
        // the reply to the request can fill it.
        if (listedFrames_.empty())
            for (const Json& record : PD::headBoxData) listedFrames_.insert(record["id"].integer());
        // Takes over the order that orderFrames() has just made. Frames that are gone from PD drop
        // out here.
        std::vector<int64_t> ids;
        for (const Json& record : PD::headBoxData)
            if (int64_t id = record["id"].integer(); listedFrames_.contains(id)) ids.push_back(id);
        frames_.show(std::move(ids));
        showFrame();
    }
    void fillFrame(ListCell& cell, int64_t id) {
        const Frame frame = frameOf(id);
        auto head = cell.node("head");
        // Sets the frame only once: its animation would restart each second.
        if (head->tag() != int(id)) AM::addHeadBox(head, id, head->width());
        // Remembers which frame the node carries. A cell that is given another id fails the
        // comparison above and gets its new frame.
        head->setTag(int(id));
        showDressValue(cell, frame.dressValue);
        cell.setPicture("niche", frame.secondsLeft == 0 ? "frames/niche-off" : "frames/niche");
        cell.setVisible("Image_select", id == chosenFrame_);
        cell.setVisible("State_inUse", id == PD::user.picFrameId);
        cell.setVisible("State_lock", frame.isLocked());
        cell.setVisible("State_expired", frame.isExpired());
        cell.onTap("niche", [this, id, head] {
            // choose() must come first: it puts the tapped frame into the mirror, and fly() then
            // moves that same node from the cell to its place.
            choose(id);
            fly(head->worldPoint({head->width() / 2, head->height() / 2}), head->width());
        });
    }
    // Only changes the preview and the details, for locked and expired frames too. Nothing is sent
    // before setHeadBox().
    void choose(int64_t id) {
        chosenFrame_ = id;
        showMirror();
        showFrame();
    }
    // Animates the frame from its cell to the mirror.
    void fly(Vec2 start, double size) {
        auto frame = node("frame");
        // The portrait gives the target because the frame itself may still be on its way from an
        // earlier tap. Those older actions are stopped so that they do not pull against the new
        // ones.
        const Vec2 target = node("portrait")->position();
        frame->stopActions();
        frame->setPosition(frame->parent()->localPoint(start));
        // Starts at the cell's size: a head 120 wide and a mirror frame 200 wide give 0.6, which
        // then grows to 1.
        frame->setScale(size / frame->width());
        frame->run(
            Act::ease(Ease::out2, Act::together({Act::moveTo(kFlySeconds, target), Act::scaleTo(kFlySeconds, 1)})));
    }
    void showFrame() {
        frames_.refresh();
        const Frame frame = frameOf(chosenFrame_);
        // If the chosen frame is not in the list, the details keep what they showed before.
        if (!frame.id) return;
        setText("name", frame.name);
        setText("getWay", frame.source);
        setVisible("time", frame.secondsLeft != 0);
        setText("time",
                LG::useTime + (frame.secondsLeft < 0 ? std::string(LG::forever) : AM::timeLeft(frame.secondsLeft)));
        // Exactly one of these four shows. With time left, or no expiry at all, it is the button
        // or the mark for worn; with 0 seconds it is the lock or the mark for expired, depending
        // on `owned`.
        setVisible("Button_use", frame.secondsLeft != 0 && !frame.isWorn());
        setVisible("use_worn", frame.isWorn());
        setVisible("use_lock", frame.isLocked());
        setVisible("use_expired", frame.isExpired());
    }
    // Compares the number of temporary frames with that of the second before. If it is the same,
    // only the texts are refreshed, and only if a frame is running out. If it has changed, say
    // from 2 to 1 because one has expired, the frames are sorted and listed again.
    void countDown() {
        const auto expiring =
            std::ranges::count_if(PD::headBoxData, [](const Json& record) { return Frame(record).secondsLeft > 0; });
        if (expiringFrames_ == expiring) {
            if (expiring > 0) showFrame();
            return;
        }
        expiringFrames_ = expiring;
        const Frame wornFrame = frameOf(PD::user.picFrameId);
        // Puts the default frame in place of an expired one in PD, before listFrames() marks the
        // worn frame. A worn frame that is not in the list has no end time and is left alone.
        if (wornFrame.endTime > 0 && wornFrame.isExpired())
            PD::setHeadBox(PM.defaultPicFrameId, frameOf(PM.defaultPicFrameId).endTime);
        listFrames();
    }
    void setHeadBox(int64_t id) {
        // Captures only the id and not the window, so the change is still stored and announced if
        // the window has been closed.
        auto applyReply = [id](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            Machine::trackPage(kPages[kFrames], GPD::TYPE_CLICK, std::to_string(id));
            TipMg::showTip(LG::setSuccess);
            // Skipped if PD already has the frame. It comes before the announcement, whose extra
            // info is taken from PD.
            if (PD::user.picFrameId != id) PD::setHeadBox(int(id), frameOf(id).endTime);
            announceChange({{"extraInfo", PD::getSelfExtraInfo()}}, LG::userinfoTip::xiugaiTXK);
        };
        Machine::claim(node("Button_use"), "setHeadBox", {{"propId", id}}, {.apply = applyReply});
    }

    Tab tab_;
    TabRow tabs_;
    const std::string initialAvatar_ = PD::user.headUrl;
    int chosenAvatar_ = kOwnSlot;  // index in the list
    // chosenFrame_ is the one in the mirror, wornFrame_ the last worn one that the window has
    // noticed. Both start with the worn frame, and the second is copied from the first, so their
    // order matters.
    int64_t chosenFrame_ = PD::user.picFrameId, wornFrame_ = chosenFrame_;
    std::set<int64_t> listedFrames_;  // the ids that the list shows
    int64_t expiringFrames_ = 0;      // frames that will expire
    ListOf<int> avatars_;             // indices in PD::headListData, which may be replaced
    ListOf<int64_t> frames_;
};
Panels::Entry entry("ChangeHeadPanel",
                    [](const Json& para) { return make<ChangeHeadPanel>(int(para["tab"].integer(kAvatars))); });

// Shows for a moment how to get an avatar.
class HeadFromTIpPanel : public BaseGame {
public:
    // Expects "content" and the world coordinates "x" and "y", as onAvatarTapped() passes them.
    explicit HeadFromTIpPanel(Json para) : para_(std::move(para)) {}
    void onEnter() override {
        load("userinfo/changeHead/headFromTip.csb");
        setText("text", para_["content"].text());
        fitAround(*this, "bubble", "text", kBubblePadding);
        auto bubble = node("bubble");
        // Can be computed only after fitAround() has set the bubble's width. On a display 1280
        // wide, a bubble of 300 is placed at 980 at most, so an x of 1100 becomes 980.
        const double rightmost = AM::getDisplaySize().width - bubble->width();
        bubble->setPosition(
            bubble->parent()->localPoint({std::min(para_["x"].number(), rightmost), para_["y"].number()}));
        bubble->setOpacity(0);
        // Takes 0.3 + 2 + 0.3 = 2.6 seconds and then closes the window; a touch closes it earlier.
        bubble->run(Act::sequence({Act::fadeIn(kBubbleFadeSeconds), Act::wait(kBubbleSeconds),
                                   Act::fadeOut(kBubbleFadeSeconds), Act::call([this] { close(); })}));
        node("touch")->onTouch([this](TouchPhase, const Touch&) { close(); });
    }

private:
    const Json para_;
};
// onAvatarTapped() opens the bubble by this name, so the spelling must be the same in both places.
Panels::Entry bubble("HeadFromTIpPanel", [](const Json& para) { return make<HeadFromTIpPanel>(para); });
}  // namespace

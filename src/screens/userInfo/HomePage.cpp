// The profile's first page: the player's card, titles, gifts, guards and voice. On their own profile, players open the
// editors here. On another player's, they can follow, chat with, block and report this player.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/layout/Layouts.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/friends/Friends.h"
#include "src/features/shop/Vip.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/userInfo/ProfileGifts.h"
#include "src/screens/userInfo/ProfileGuards.h"
#include "src/screens/userInfo/ProfileVoice.h"
#include "src/screens/userInfo/ProfileWindow.h"
#include "src/screens/userInfo/Texts.h"
#include "src/screens/userInfo/Titles.h"

namespace {
constexpr int kPage = 1600100;
constexpr double kAvatarSize = 120, kNameBoxWidth = 450, kFactsBoxWidth = 606;
// A width of 12 thus has room for six Chinese characters, or for twelve that count 1.
constexpr int kNameWidth = 12, kAddressWidth = 24;             // a Chinese character counts 2
constexpr int kCharmLevels = 6, kMaxStarIcons = 5;             // a tier with more stars shows only their number
constexpr int kFramesTab = 2, kFollowedTab = 1, kFansTab = 2;  // tabs of other screens
constexpr int kMaxTitles = 8, kTitleColumns = 4;
// The path of the player's snake around the portrait, from tail to head.
const std::vector<Vec2> kSnakePath{{203, 502}, {202, 474}, {212, 461}, {225, 453}, {241, 450}, {253, 460},
                                   {265, 474}, {282, 474}, {298, 465}, {317, 459}, {337, 456}, {357, 457},
                                   {380, 461}, {403, 470}, {423, 482}, {440, 499}, {454, 519}, {464, 545},
                                   {467, 573}, {463, 600}, {449, 629}, {428, 653}, {414, 662}};
constexpr double kTitleX = 408, kTitleStep = 230, kTitleScale = 0.86, kSmallTitleScale = 0.64, kTitleRowOffset = 21;

// Holds what the page shows of the player, read from the reply to centIndex. Afterwards single
// fields are changed in place by applyChanges(), saveSignature() and the charm event, and the
// matching part is drawn again from here. Titles, voice and guards aren't kept in it.
struct Card {
    Card() = default;
    // Two fields have a default other than 0: without "followed", neither follow button appears,
    // and without "skinId", the snake gets skin 1.
    explicit Card(const Json& data)
        : nickname(data["nickname"].text()),
          figureUrl(data["figure_url"].text()),
          inviteCode(data["inviteCode"].text()),
          province(data["location"]["province"].text()),
          city(data["location"]["city"].text()),
          signature(data["signature"].text()),
          familyName(data["familyName"].text()),
          picFrameId(data["picFrameId"].integer()),
          charm(data["totalCharm"].integer()),
          vip(int(data["vvip_lv"].integer())),
          dressLv(int(data["dress_lv"].integer())),
          age(int(data["age"].integer())),
          sex(int(data["sex"].integer())),
          followCount(data["fockOnCount"].integer()),
          fanCount(data["fansCount"].integer()),
          followed(int(data["followed"].integer(-1))),
          tier(int(data["ranInfo"]["id"].integer())),
          stars(int(data["ranInfo"]["star"].integer())),
          blackHoleTier(data["blackInfoRank"]["id"].integer()),
          blackHoleStars(data["blackInfoRank"]["star"].integer()),
          blackHoleTierName(data["blackInfoRank"]["name"].text()),
          skin(data["skinId"].integer(1)) {
        for (const Json& level : data["charmLev"]) charmLevels.push_back(level.integer());
    }
    std::string nickname, figureUrl, inviteCode, province, city, signature, familyName;
    int64_t picFrameId = 0, charm = 0;
    int vip = 0, dressLv = 0, age = 0, sex = 0;
    int64_t followCount = 0, fanCount = 0;
    int followed = -1;        // 0: the viewer follows this player, 1: doesn't follow, -1: is this player
    int tier = 0, stars = 0;  // of the team mode
    int64_t blackHoleTier = 0, blackHoleStars = 0;
    std::string blackHoleTierName;
    int64_t skin = 1;
    // The highest charm of each level. The values must ascend, because showCharm() takes the first
    // one that the charm doesn't exceed.
    std::vector<int64_t> charmLevels;
};

// onEnter() connects the controls for either the player's own profile or another's, builds the
// voice, gift and guard parts and then sends one request. Its reply fills card_, and showCard()
// draws from that. Later events change card_ and redraw only what depends on it. Until the first
// reply, loaded_ is false and card_ holds defaults, so handlers that would draw or save the card
// test loaded_ first.
class HomePage : public BaseGame {
public:
    explicit HomePage(const Json& para) : accid_(para["accid"].text()), own_(accid_ == PD::user.accid) {}

    void onEnter() override {
        load("userinfo/homePage/homePage.csb");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        for (const char* button : {"headBoxBtn", "setTitleBtn", "focusBtn", "haveFocusBtn", "chatBtn", "blackBtn"})
            AM::setPos(node(button), {1, 0});
        for (const char* button : {"headBoxBtn", "setTitleBtn", "editBtn"}) setVisible(button, own_);
        setVisible("blackBtn", !own_);
        if (own_) setUpOwnProfile();
        else setUpOtherProfile();
        onTap("charmWHBtn", [this] { showRules(this, LG::userinfoTip::charmTitle, LG::userinfoTip::charmRule); });
        // The code is read from card_ on the tap, since it isn't known yet when this handler is
        // set.
        node("inviteCodeText")->onClick([this] { AM::copyToClipBoard(card_.inviteCode); });
        // These three must be built before the request below, because its reply calls their show
        // methods.
        voice_.build(this, accid_);
        gifts_.build(this, accid_);
        guards_.build(this, accid_);
        // The event may be about any player, hence the check of accid. If it comes before the
        // card, the charm is shown but the gifts aren't given a player yet; the reply then
        // replaces the whole card.
        listen(TM::UPDATE_USERINFO_CHARN, [this](const Event& event) {
            if (event.value["accid"].text() != accid_) return;
            card_.charm = event.value["charmVal"].integer();
            showCharm();
            guards_.refresh();  // a gift also changes the guards
        });
        // The spotlight starts dark, flashes to 200, dips to 40 and then comes on fully, so that
        // it seems to flicker.
        node("spotlight")->setOpacity(0);
        node("spotlight")
            ->run(Act::sequence({Act::wait(0.35), Act::fadeTo(0.05, 200), Act::fadeTo(0.08, 40), Act::fadeIn(0.1)}));
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            card_ = Card(reply.data());
            // The page may also be open outside a ProfileWindow; then there is no window to keep
            // the reply.
            if (ProfileWindow* window = ProfileWindow::of(this)) window->storeReply("centIndex", reply.data());
            showCard();
            showTitles(reply.data()["showList"]);
            // The page doesn't draw the title's effect itself. It announces the id together with
            // accid, so that a listener can tell whose title it is.
            Events::dispatch(TM::UPDATE_TITLE_EFF, Json{{"accid", accid_}, {"titleId", reply.data()["effectTitleId"]}});
            voice_.show(reply.data()["audioAddress"].text(), int(reply.data()["audioStatus"].integer()),
                        reply.data()["audioDuration"].integer());
            voice_.showPlayCount(reply.data()["audioViews"]);
            guards_.show(reply.data()["guardList"]);
            // On the player's own profile the heart is never set as lit here, whatever the reply
            // says.
            guards_.setLit(!own_ && reply.data()["is_spot_guard"].integer() == 1);
        };
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("centIndex", {{"_accid", accid_}}, ifValid(this, onReply), {.withAnimi = true});
        });
    }

    // Without this, a voice recording could go on playing after the page has gone.
    void onExit() override { voice_.stop(); }

private:
    // --- The player's own profile

    void setUpOwnProfile() {
        // Only button is used at once; screen is kept as a bare pointer until the tap, so it must
        // be a string literal or live as long as the page. para is copied. A trackId of 0 means
        // that the tap isn't tracked.
        auto openOnTap = [this](const char* button, const char* screen, const Json& para, int trackId = 0) {
            onTap(button, [this, screen, para, trackId] {
                if (trackId) Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(trackId));
                Panels::open(screen, para, this);
            });
        };
        openOnTap("head", "ChangeHeadPanel", {});
        openOnTap("editBtn", "ModifyUserInfoPanel", {}, 1);
        openOnTap("headBoxBtn", "ChangeHeadPanel", {{"tab", kFramesTab}}, 2);
        openOnTap("setTitleBtn", "ModifyTitle", {}, 3);
        openOnTap("dress", "FashionPanel", {});
        for (const char* text : {"fock", "fockCount"}) openOnTap(text, "FriendsPanel", {{"tab", kFollowedTab}}, 9);
        for (const char* text : {"fans", "fansCount"}) openOnTap(text, "FriendsPanel", {{"tab", kFansTab}}, 10);
        // One handler serves all these events, because applyChanges() copies every field anew and
        // needn't know which one changed.
        for (const char* change : {TM::UPDATE_HEAD, TM::UPDATE_HEAD_BOX, TM::UPDATE_NICKNAME, TM::UPDATE_FASHION_LEVEL,
                                   TM::UPDATE_SKIN, TM::UPDATE_SEX, TM::UPDATE_PROVINCE_CITY, TM::UPDATE_AGE})
            listen(change, [this] { applyChanges(); });
        listen(TM::UPDATE_HEAD_NEW, [this] { showNewAvatarBadge(); });
        // The event must carry the same kind of list as "showList" in the reply, since both go to
        // showTitles().
        listen(TM::UPDATE_TITLE, [this](const Event& event) { showTitles(event.value); });
        // The temporary name lives until the end of this statement, which is enough because
        // openOnTap() doesn't keep the button's name.
        for (int place = 1; place <= kMaxTitles; ++place) openOnTap(nameOfTitle(place).c_str(), "ModifyTitle", {});

        auto field = node<TextField>("TextField_sig");
        field->setPlaceholder(LG::signHolder, {200, 202, 225, 255}, 0);
        field->onEvent([this](TextField::Event event) {
            if (event == TextField::Event::began) Machine::trackPage(kPage, GPD::TYPE_CLICK, "4");
            if (event == TextField::Event::ended) saveSignature();
        });
    }

    // Copies the player's current data into the card and redraws it. Before the first reply there
    // is nothing to update, and the reply will bring the data anyway. Charm, titles and signature
    // have their own ways of updating.
    void applyChanges() {
        if (!loaded_) return;
        card_.figureUrl = PD::user.headUrl;
        card_.picFrameId = PD::user.picFrameId;
        card_.nickname = PD::user.nick;
        card_.dressLv = PD::user.dressLv;
        card_.sex = PD::user.sex;
        card_.age = PD::user.age;
        card_.province = PD::user.province;
        card_.city = PD::user.city;
        card_.skin = PD::user.skinID;
        showPlayer();
    }

    // Runs whenever editing ends, so an unchanged text must not cause a request. card_.signature
    // is the last text that the server accepted; it changes only on success, and on failure the
    // field goes back to it.
    void saveSignature() {
        const std::string text = node<TextField>("TextField_sig")->text();
        if (!loaded_ || text == card_.signature) return;
        // The text is captured as it was sent, since the player may have edited the field again
        // before the reply.
        auto onReply = [this, text](const Reply& reply) {
            TipMg::showTip(reply.ok() ? std::string(LG::userinfoTip::xiugaiCG) : reply.message());
            if (reply.ok()) card_.signature = text;
            else node<TextField>("TextField_sig")->setText(card_.signature);
        };
        Machine::requestMsg("save_signature", {{"signature", text}}, ifValid(this, onReply));
    }

    // --- Another player's profile

    void setUpOtherProfile() {
        node<TextField>("TextField_sig")->setReadOnly(true);
        onTap("head", [this] { Panels::open("HeadDetailPanel", {{"url", card_.figureUrl}}, this); });
        // The buttons change only once the request has succeeded; 0 stands for following, as in
        // the reply.
        onTap("focusBtn", [this] { AM::reqAttentionTarget(accid_, ifValid(this, [this] { showFollowed(0); })); });
        onTap("haveFocusBtn", [this] { askToUnfollow(); });
        onTap("chatBtn", [this] { openChat(); });
        onTap("blackBtn", [this] {
            // The label is set each time the menu is tapped, because the black list may have
            // changed since the last time.
            showBlocked();
            setVisible("img", !node("img")->visible());
        });
        onTap("btn_pb", [this] { block(); });
        onTap("btn_jb", [this] {
            setVisible("img", false);
            Panels::open("InformPanel", {{"accid", accid_}, {"nickname", card_.nickname}}, this);
        });
    }

    // The dialog and the request can both outlast the page. So unfollow holds a copy of accid and
    // not the page: a late confirmation still sends the request, and only the update of the
    // buttons is dropped.
    void askToUnfollow() {
        auto onUnfollowed = [this] {
            showFollowed(1);
            Events::dispatch(TM::UPDATE_INFO_CANCELFOCUS);
        };
        auto unfollow = [accid = accid_, onUnfollowed = ifValid(this, onUnfollowed)] {
            AM::reqCancelAttentionTarget(accid, onUnfollowed);
        };
        DialogMg::showDialog(LG::userinfoTip::cancelFocus, {.showType = DialogMg::custom,
                                                            .func = unfollow,
                                                            .cofirmText = LG::userinfoTip::unfollow,
                                                            .cancelText = LG::userinfoTip::goBack});
    }

    // With -1, the value for one's own profile, both buttons are hidden. That is why each is
    // compared with its own number.
    void showFollowed(int followed) {
        setVisible("haveFocusBtn", followed == 0);
        setVisible("focusBtn", followed == 1);
    }

    void showBlocked() {
        node<Button>("btn_pb")->setTitle(ChatHistory::checkIsInBlackList(accid_) ? LG::homePage::qxpb
                                                                                 : LG::homePage::pb);
    }
    // Unblocking takes effect at once, while blocking asks first. The confirmation holds a copy of
    // accid, so it still blocks the player if the page has closed meanwhile; only the new label is
    // then skipped.
    void block() {
        if (ChatHistory::checkIsInBlackList(accid_)) {
            ChatHistory::removeFromBlackList(accid_);
            showBlocked();
            return TipMg::showTip(LG::userinfoTip::addBlackTip[0]);
        }
        const std::function<void()> onBlocked = ifValid(this, [this] { showBlocked(); });
        auto onConfirmed = [accid = accid_, onBlocked] {
            ChatHistory::addToBlackList(accid);
            onBlocked();
        };
        DialogMg::showDialog(LG::userinfoTip::addBlackTip[1], {.showType = DialogMg::custom, .func = onConfirmed});
    }

    // Gives a copy of the card's present state. It doesn't follow later changes, so showCharm()
    // makes a new one for gifts_ whenever the charm is updated.
    ChatPlayer chatPartner() const {
        ChatPlayer partner;
        partner.accid = accid_;
        partner.nickname = card_.nickname;
        partner.headUrl = card_.figureUrl;
        partner.headFrame = int(card_.picFrameId);
        partner.dressLv = card_.dressLv;
        partner.sex = card_.sex;
        partner.charmVal = double(card_.charm);
        return partner;
    }

    // Both players must have reached the same dress level. The other player is checked first, so
    // if both are below it, the tip is about the other one.
    void openChat() {
        const int needed = ChatHistory::massDressUpLv;
        // The two parts of words stand before and after the needed level.
        auto showTooLow = [needed](const auto& words) { TipMg::showTip(words[0] + std::to_string(needed) + words[1]); };
        if (card_.dressLv < needed) return showTooLow(LG::userinfoTip::otherZbNotEnough);
        if (PD::user.dressLv < needed) return showTooLow(LG::userinfoTip::selfZbNotEnough);
        if (!Panels::has("ChatPanel")) return TipMg::showTip(LG::willCome);
        AM::chatWith(chatPartner());
        Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    }

    // Depends on loaded_, so an event that comes before the card shows nothing; showCard() calls
    // this again.
    void showNewAvatarBadge() { setVisible("headNew", own_ && loaded_ && PD::user.newHeadId > 0); }

    // --- The player's card

    static std::string nameOfTitle(int place) { return "chIcon" + std::to_string(place); }

    // Up to four titles are in one row. More titles are smaller, in two rows of nearly the same length.
    void showTitles(const Json& list) {
        const std::vector<Title> titles = drawableTitles(list);
        // Titles beyond the eighth are left out, as the layout has no place for them.
        const int count = std::min(int(titles.size()), kMaxTitles);
        const bool small = count > kTitleColumns;
        // An odd title goes to the upper row: 5 titles are split into 3 and 2, 7 into 4 and 3.
        const int upperCount = small ? (count + 1) / 2 : count;  // titles in the upper row
        // Four columns have three steps between them, so a third of the gap per step spreads the
        // row over exactly the whole extra width.
        const double step = kTitleStep + AM::getGapSize().width / 3, middleY = node("titleNode")->height() / 2;
        for (int i = 0; i < kMaxTitles; ++i) {
            auto place = node(nameOfTitle(i + 1));
            // Places without a title are hidden explicitly, as an earlier, longer list may have
            // used them.
            place->setVisible(i < count);
            if (i >= count) continue;
            const int row = i >= upperCount, rowCount = row ? count - upperCount : upperCount;
            // Centres a short row below or above the four columns: a row of 3 moves by half a
            // step, a row of 2 by a whole one. A single row of large titles isn't moved and starts
            // at the left.
            const double shift = small ? (kTitleColumns - rowCount) / 2. : 0;
            place->setScale(small ? kSmallTitleScale : kTitleScale);
            const double rowY = row ? -kTitleRowOffset : kTitleRowOffset;
            // Of 5 titles, the fourth has i = 3 and row = 1. It is the first of its row (3 - 3 =
            // 0) and has a shift of 1, so it stands one step to the right of kTitleX and 21 below
            // the middle.
            place->setPosition({kTitleX + (i - row * upperCount + shift) * step, middleY + (small ? rowY : 0)});
            showTitle(place, titles[size_t(i)]);
        }
    }

    void showCard() {
        // Must come first, because showCharm() and showNewAvatarBadge() below do part of their
        // work only once this is set.
        loaded_ = true;
        setVisible("basePanel", true);
        setVisible("chatBtn", !own_);
        showFollowed(card_.followed);
        showPlayer();
        showCharm();
        setVisible("vipIcon", card_.vip > 0);
        if (card_.vip > 0) PD::setVIPIcon(node("vipIcon"), card_.vip);
        setVisible("inviteCodeText", !card_.inviteCode.empty());
        setText("inviteCodeText", LG::userinfoTip::inviteCode + card_.inviteCode);
        setText("fockCount", std::to_string(card_.followCount));
        setText("fansCount", std::to_string(card_.fanCount));
        node<TextField>("TextField_sig")->setText(card_.signature);
        // On their own profile, players always see the field, even if it is empty, since they
        // write their signature there. For others, an empty one is hidden.
        setVisible("signature", own_ || !card_.signature.empty());
        setVisible("familyNode", !card_.familyName.empty());
        setText("familyText", card_.familyName);
        showTier();
        showBlackHoleTier();
        showNewAvatarBadge();
    }

    void showPlayer() {
        // This method also runs after every change of name, age or address, so the snake is built
        // again only for another skin. shownSkin_ starts at 0, which makes the first card draw it
        // for any skin but 0.
        if (shownSkin_ != card_.skin) {
            shownSkin_ = card_.skin;
            showSnakeAt(node("skin"), {.skinID = card_.skin, .radius = 27, .headRadius = 45, .taperLength = 350},
                        kSnakePath);
        }
        AM::addHead(node("head"), card_.figureUrl, {.isClip = true, .clipSize = kAvatarSize});
        AM::addHeadBox(node("head"), card_.picFrameId, kAvatarSize);
        AM::showDressBadge(node("img_zhuangban"), card_.dressLv);
        setText("name", AM::fmtStrByte(card_.nickname, kNameWidth));
        setText("ageText", std::to_string(card_.age) + LG::userinfoTip::sui + " /");
        // Only 1 and 2 have a picture. Any other value shows the node for an unknown sex.
        const bool known = card_.sex == 1 || card_.sex == 2;
        setVisible("sex", known);
        setVisible("sexNo", !known);
        if (known) setPicture("sex", "kit/sex-" + std::to_string(card_.sex));
        const bool hasAddress = !card_.province.empty() || !card_.city.empty();
        setText("address", hasAddress ? AM::fmtStrByte("/ " + card_.province + " " + card_.city, kAddressWidth)
                                      : "/ " + std::string(LG::userinfoTip::wuweizhi));
        // The lines are measured after the current call has ended, because showCard() goes on
        // setting texts after this method.
        after(0, [this] { fitFacts(); });
    }

    // Shrinks long lines so that they don't cover the title's animation or the buttons at the right.
    void fitFacts() {
        for (auto [row, maxWidth] :
             {std::pair{"who", kNameBoxWidth}, {"facts", kFactsBoxWidth + AM::getGapSize().width}}) {
            auto line = node(row);
            // The layout has to be brought up to date first, otherwise width() could still be that
            // of the previous texts.
            Layouts::refresh(*line);
            // A line of 600 in a space of 450 gets the scale 0.75. A line that fits keeps 1 and is
            // never enlarged, and the inner maximum avoids a division by zero for an empty line.
            line->setScale(std::min(1.0, maxWidth / std::max(1.0, line->width())));
        }
    }

    // There is no heart up to the first level, and the last heart beyond the last level.
    void showCharm() {
        const auto& levels = card_.charmLevels;
        // No more than kCharmLevels values are searched, so the index can't go past the last heart
        // even if the server sends more levels.
        const auto end = levels.begin() + std::min<std::ptrdiff_t>(kCharmLevels, std::ssize(levels));
        const auto level =
            std::find_if(levels.begin(), end, [this](int64_t maxCharm) { return card_.charm <= maxCharm; });
        // A charm equal to a limit still belongs to that level. With limits of 100 and 500, a
        // charm of 100 gives 0 and thus no heart, and 101 gives heart 1. Beyond the last limit,
        // the search ends at end and the icon is kCharmLevels.
        const auto icon = level == end ? kCharmLevels : level - levels.begin();
        // The gift part gets the player again here, as its copy contains the charm. Before the
        // card is loaded, that copy would have no name or picture.
        if (loaded_) gifts_.setPlayer(chatPartner(), card_.skin);
        setText("charmText", std::to_string(card_.charm));
        setVisible("charmIcon", icon > 0);
        if (icon > 0) setPicture("charmIcon", "hp_charmIcon" + std::to_string(icon) + ".png");
    }

    // tier.star is the number of stars that the tier has, card_.stars the number that the player
    // has reached. In a tier of 3 with 2 reached, two stars are lit, the third is dark and the
    // other two are hidden.
    void showTier() {
        const HonorTier& tier = PD::getHonorInfoById(card_.tier);
        setText("honorName", tier.name);
        setPicture("honorIcon", tier.icon_name);
        // star_num is filled in either case, but which display is visible depends on the size of
        // the tier, not on the stars reached.
        const bool counted = tier.star > kMaxStarIcons;
        setVisible("star_9", counted);
        setVisible("stars", !counted);
        setText("star_num", "x" + std::to_string(card_.stars));
        for (int star = 1; star <= kMaxStarIcons; ++star) {
            const std::string name = "star_" + std::to_string(star);
            setVisible(name, star <= tier.star);
            setPicture(name, star <= card_.stars ? "kit/star-on" : "kit/star-off");
        }
    }

    void showBlackHoleTier() {
        const PlainRow* row = GD::hd_rank[card_.blackHoleTier];
        // Without a row in the table, this part keeps what the layout shows.
        if (!row) return;
        const int64_t maxStars = (*row)["star"].integer();
        setText("devourName", card_.blackHoleTierName);
        setText("devourStars/text", std::to_string(card_.blackHoleStars) + "/" + std::to_string(maxStars));
        // A tier without stars gets an empty bar, which also avoids dividing by zero.
        node<Bar>("devourStars/bar")
            ->setPercent(maxStars > 0 ? AM::percent(double(card_.blackHoleStars), double(maxStars)) : 0);
        const std::string medal = "dw_" + (*row)["icon"].text() + ".png";
        // The file name is put together from the table, so it is checked first; if there is no
        // such picture, the present one stays.
        if (Pictures::isDeclared(medal)) setPicture("devourIcon", medal);
    }

    // accid_ must stay declared before own_: members are initialized in the order of declaration,
    // and own_ is computed from accid_.
    const std::string accid_;
    const bool own_;
    bool loaded_ = false;
    Card card_;
    int64_t shownSkin_ = 0;  // of the snake around the portrait
    ProfileVoice voice_;
    ProfileGifts gifts_;
    ProfileGuards guards_;
};

Panels::Entry entry("HomePage", [](const Json& para) { return make<HomePage>(para); });
}  // namespace

// Friends: whom the player follows, who follows the player, and the search by invite code. The lists are the player's
// own data (friends/Friends.h); a row's button holds its player, since the list may be a new one when the answer comes.

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/friends/Friends.h"
#include "src/features/friends/ShareButton.h"
#include "src/features/start/Switches.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/samples/TestLog.h"

namespace {
enum Tab { following = 1, fans, search };
enum ClickPage {
    fansFollowed = 1200804,
    searched = 1200806,
    copied = 1200807,
    foundFollowed = 1200809,
    invited = 1200805
};
constexpr int kPages[] = {1200802, 1200803, 1200805};
constexpr const char* kInvitation = "1201001";
constexpr size_t kDigits = 10;
constexpr double kDropHeight = 40, kDropSeconds = 0.6;
constexpr int kUserCenter = 25;
constexpr TabRow::TextColors kTabColors{{122, 74, 0}, {255, 255, 255}};

struct Friend {
    explicit Friend(const Json& from)
        : player(from),
          online(from.has("is_online") ? int(from["is_online"].integer() != 0) : -1),
          mutual(from["is_friends"].integer() == 1),
          followed(from["is_focus_on"].integer() == 1),
          fromApp(from["is_tiktok"].integer() == 1),
          unregistered(from["not_register"].integer() == 1),
          desc(from["desc"].text()) {}
    AM::PlayerCard player;
    int online;  // -1: not known
    bool mutual, followed, fromApp, unregistered;
    std::string desc;
};

// As a number: "0012" is 12. Pasted texts may be of any length.
std::string digitsOf(const std::string& text) {
    std::string digits;
    for (char c : text) {
        if (c < '0' || c > '9') continue;
        if (digits == "0") digits.clear();
        digits += c;
    }
    return digits.substr(0, kDigits);
}

class FriendsCancelAttentionPanel : public BaseGame {
public:
    void onEnter() override {
        load("friends/cancelAttantionPanel.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_confirm", [this] { decide(true); });
        onTap("Button_cancel", [this] { decide(); });
    }
};

class FriendsPanel : public BaseGame {
public:
    explicit FriendsPanel(const Json& para)
        : tab_(std::clamp(int(para["tab"].integer(search)), int(following), int(search))) {}

    void onEnter() override {
        load("friends/FriendsPanel.csb");
        AM::fitBg(node("morning"));
        AM::nodeAction(node("Image_1"));
        onTap("btn_close", [this] {
            Machine::trackPage(kPages[tab_ - 1], GPD::TYPE_CLOSE);
            close();
        });
        tabs_.build(
            {.host = *this, .count = search, .tabs = "Button_tab_", .pages = "Panel_", .textColors = kTabColors},
            [this](int tab) { changeTab(tab); });
        listen(TM::UPDATE_HAS_NEW_FANS, [this] { setVisible("Button_tab_2/Image_new", PD::user.hasNewFans); });
        listen(TM::UPDATE_FOLLOWS,  // also on a profile that was opened from here
               [this](const Event& event) { onFollowChanged(event.value["accid"].text(), event.value["on"].flag()); });
        listen(TM::UPDATE_HAS_SHARE_REWARD, [this] { showShareReward(); });
        buildLists();
        buildSearch();
        changeTab(tab_);
        setVisible("Button_tab_2/Image_new", PD::user.hasNewFans);
    }
    void onExit() override {
        if (followsChanged_) AM::getAttentionList();
    }

private:
    void changeTab(int tab) {
        tab_ = tab;
        tabs_.choose(tab);
        Machine::trackPage(kPages[tab - 1], GPD::TYPE_SHOW);
        if (tab == following) {
            dropNextRows_ = true;
            showFollowed(false);
            loadFollowed(1);
        } else if (tab == fans) {
            dropNextRows_ = true;
            showFans();
            if (PD::user.hasNewFans) {
                PD::setHasNewFans(false);
                Machine::requestMsg("friendClearFansPoint", Json::object(), [](const Reply& reply) {
                    if (!reply.ok()) TipMg::showTip(reply.message());
                });
            }
            loadFans(1);
        } else {
            node<TextField>("code")->setText("");
            setVisible("clear", false);
            showInvitation(true);
        }
    }

    // --- Lists

    void buildLists() {
        followed_.build({.host = node("Panel_1/list"),
                         .muted = true,
                         .rest = node("Panel_1/rest"),
                         .onPastEnd = [this] { loadFollowed(PD::friendAttenListData.next()); }},
                        [this](ListCell& cell, const Friend& one) { showFollowedRow(cell, one); });
        fans_.build({.host = node("Panel_2/list"),
                     .muted = true,
                     .rest = node("Panel_2/rest"),
                     .onPastEnd = [this] { loadFans(PD::friendFansListData.next()); }},
                    [this](ListCell& cell, const Friend& one) {
                        showRow(cell, one, !one.mutual, fansFollowed);
                        const char* nothing = LG::nohudong;
                        cell.setText("desc", one.unregistered ? "" : one.desc.empty() ? nothing : one.desc);
                    });
        found_.build({.host = node("found/list"), .muted = true}, [this](ListCell& cell, const Friend& one) {
            showRow(cell, one, !one.followed, foundFollowed);
            cell.setText("desc", one.desc);
        });
        node<CheckBox>("check")->onChange([this](bool) { showFollowed(true); });
    }

    // One after the other they land on their wires. What is told anew meanwhile does not disturb them.
    void put(ListOf<Friend>& list, std::vector<Friend> rows) {
        auto accid = [](const Friend& one) -> const std::string& { return one.player.accid; };
        const bool lands = std::exchange(dropNextRows_, false);
        if (lands) dropEndTime_ = Clock::uptime() + kDropSeconds;
        if (!lands && Clock::uptime() < dropEndTime_ && std::ranges::equal(rows, list.records(), {}, accid, accid)) {
            list.records() = std::move(rows);
            return list.refresh();
        }
        list.show(std::move(rows), {.withAnimation = lands, .from = {0, -kDropHeight}});
    }

    void showCommon(ListCell& cell, const Friend& one, int count) {
        AM::showPlayer(cell, one.player);
        cell.setVisible("line", cell.idx + 1 < count);
        cell.setVisible("Button_dyInvite", one.unregistered);
        cell.setVisible("dyState", !one.unregistered && one.fromApp);
        cell.onTap("Button_dyInvite",
                   [] { Machine::requestMsg("douyinInvite", Json::object(), {}, {.withAnimi = false}); });
    }

    void showFollowedRow(ListCell& cell, const Friend& one) {
        showCommon(cell, one, int(followed_.records().size()));
        cell.setVisible("online", one.online >= 0);
        cell.setPicture("swallow", one.online == 0 ? "friends/swallow-0" : "friends/swallow-1");
        cell.setPicture("online", one.online > 0 ? "friend_onLineState_1.png" : "friend_onLineState_0.png");
        const bool plain = !one.unregistered && !one.fromApp;
        cell.setVisible("mutual", plain && one.mutual);
        cell.setVisible("following", plain && !one.mutual);
        for (const char* button : {"mutual", "following"})
            cell.onTap(button, [this, accid = one.player.accid] { askUnfollow(accid); });
    }

    // With a button to follow them.
    void showRow(ListCell& cell, const Friend& one, bool free, ClickPage dot) {
        showCommon(cell, one, int((dot == fansFollowed ? fans_ : found_).records().size()));
        cell.setVisible("follow", free && !one.unregistered && !one.fromApp && one.player.accid != PD::user.accid);
        cell.onTap("follow", [this, accid = one.player.accid, dot] { follow(accid, dot); });
    }

    void loadFollowed(int page) {
        auto came = [this](int) {
            followsChanged_ = false;
            showFollowed(true);
        };
        auto ask = [this, page, came] { AM::getAttentionList(page, ifValid(this, came)); };
        loadWithRetry(this, ask, "Panel_1", [] { return PD::friendAttenListData.hasLoaded; });
    }
    void showFollowed(bool filtered) {
        const bool hidesMutual = filtered && node<CheckBox>("check")->ticked();
        std::vector<Friend> shown;
        for (const Json& entry : PD::friendAttenListData.data)
            if (Friend one(entry); !hidesMutual || !one.mutual) shown.push_back(std::move(one));
        const bool none = shown.empty();
        put(followed_, std::move(shown));
        setVisible("Panel_1/Image_nullList", PD::friendAttenListData.hasLoaded && PD::friendAttenListData.data.empty());
        // A list without rows cannot be pulled.
        if (filtered && none && !PD::friendAttenListData.data.empty() && !PD::friendAttenListData.loadOver)
            loadFollowed(PD::friendAttenListData.next());
    }

    void loadFans(int page) {
        auto ask = [this, page] { AM::getFansList(page, ifValid(this, [this](int) { showFans(); })); };
        loadWithRetry(this, ask, "Panel_2", [] { return PD::friendFansListData.hasLoaded; });
    }
    void showFans() {
        put(fans_, friendsOf(PD::friendFansListData.data));
        setVisible("Panel_2/Image_nullList", PD::friendFansListData.hasLoaded && PD::friendFansListData.data.empty());
    }
    static std::vector<Friend> friendsOf(const std::vector<Json>& entries) {
        std::vector<Friend> all;
        for (const Json& entry : entries) all.emplace_back(entry);
        return all;
    }

    // --- To follow, and no longer

    void askUnfollow(const std::string& accid) {
        auto decided = [accid](const Json& decision) {
            if (decision == true) AM::reqCancelAttentionTarget(accid);
        };
        // In this window, which may itself stand above the hall's.
        if (BaseGame* question = Panels::open("FriendsCancelAttentionPanel", {}, this)) question->whenDecided(decided);
    }

    void follow(const std::string& accid, ClickPage dot) {
        Machine::trackPage(dot, GPD::TYPE_CLICK);
        AM::reqAttentionTarget(accid, [] {});
    }

    void onFollowChanged(const std::string& accid, bool on) {
        followsChanged_ = true;
        for (Json& fan : PD::friendFansListData.data)
            if (fan["accid"].text() == accid) fan.set("is_friends", int(on));
        for (auto* list : {&fans_, &found_}) {
            for (Friend& one : list->records())
                if (one.player.accid == accid) one.mutual = one.followed = on;
            list->refresh();
        }
        if (!on)
            std::erase_if(PD::friendAttenListData.data, [&](const Json& one) { return one["accid"].text() == accid; });
        if (tab_ == following) on ? loadFollowed(1) : showFollowed(true);
    }

    // --- The search, and invitations

    void buildSearch() {
        auto code = node<TextField>("code");
        code->onEvent([this, code = code.get()](TextField::Event event) {
            if (event == TextField::Event::changed)
                if (std::string digits = digitsOf(code->text()); digits != code->text()) code->setText(digits);
            if (event == TextField::Event::ended) setVisible("clear", !code->text().empty());
            if (event == TextField::Event::returned && !code->text().empty()) find(code->text());
        });
        onTap("clear", [this] {
            node<TextField>("code")->setText("");
            setVisible("clear", false);
            showInvitation(true);
        });
        onTap("Button_search", [this] { find(node<TextField>("code")->text()); });

        const std::string own = Json::parse(PD::publicParam)["invitecode"].text(PD::user.accid);
        setText("Text_inviteCodeLabel", own);
        onTap("Button_copy", [own] {
            Machine::trackPage(copied, GPD::TYPE_CLICK);
            AM::copyToClipBoard(own);
        });
        for (auto [button, type] : {std::pair{"Button_wxInvite", "1"}, {"Button_qqInvite", "2"}}) {
            setVisible(button, PD::shareOpen && !PM.isChannel("bilibili"));
            onTap(button, [type = std::string(type)] { invite(type); });
        }
        showShareReward();
    }
    void showShareReward() {
        for (const char* mark : {"Button_tab_3/Image_new", "Button_wxInvite/redpoint", "Button_qqInvite/redpoint"})
            setVisible(mark, PD::user.hasShareReward);
    }
    void showInvitation(bool on) {
        setVisible("Panel_invite", on);
        setVisible("found", !on);
    }

    void find(const std::string& code) {
        Machine::trackPage(searched, GPD::TYPE_CLICK);
        if (code.empty()) return showInvitation(true);
        if (code == SET::testLogCode) return AM::showTestLog();
        auto answered = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            const Json& info = reply.data()["info"];
            std::vector<Friend> found;
            if (info.has("accid")) found.emplace_back(info);
            else TipMg::showTip(LG::inputCodeError);
            setVisible("found/Image_nullList", found.empty());
            found_.show(std::move(found));
            showInvitation(false);
        };
        Machine::requestMsg("friendSearchTarget", {{"invite_code", code}}, ifValid(this, answered));
    }

    static void invite(const std::string& type) {
        Machine::trackPage(invited, GPD::TYPE_CLICK, type);
        const HonorTier& tier = PD::getHonorInfoById(PD::getRankId());
        Json card{{"headerUrl", PD::user.headUrl},
                  {"nickName", PD::user.nick},
                  {"tierIconUrl", PD::tierIconUrl(tier)},
                  {"tier", tier.name},
                  {"Gametype", 0}};
        if (const Json share = PD::getShareBackgroundImageUrl(kUserCenter); share.has("background"))
            card.set("bgImageUrl", share["background"]);
        AM::reqShare(Share::FRIEND, kInvitation, type, card);
    }

    int tab_;
    bool dropNextRows_ = false;  // the next rows that are shown
    double dropEndTime_ = 0;     // when the last ones are there
    TabRow tabs_;
    ListOf<Friend> followed_, fans_, found_;
    bool followsChanged_ = false;  // somebody was followed or not any more since the list came
};

Panels::Entry entry("FriendsPanel", [](const Json& para) { return make<FriendsPanel>(para); });
Panels::Entry question("FriendsCancelAttentionPanel", [](const Json&) { return make<FriendsCancelAttentionPanel>(); });
}  // namespace

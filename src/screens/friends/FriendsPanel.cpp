// Friends: followed players, fans, and the search by invite code. The lists are in PD (friends/Friends.h). A row's
// buttons keep its player's id, because the rows may change before a reply comes.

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
// The values match the numbers in node names such as "Button_tab_1" and "Panel_1". `search` must
// stay the last one, because it also serves as the number of tabs and as the upper limit for the
// tab in the constructor.
enum Tab { following = 1, fans, search };
// Pages for the analytics.
enum ClickPage {
    fansFollowed = 1200804,
    searched = 1200806,
    copied = 1200807,
    foundFollowed = 1200809,
    // The same page as the search tab has in kTabPages. The event type, click or show, tells the
    // two apart.
    invited = 1200805
};
// Indexed by the tab minus one, as the tabs count from 1.
constexpr int kTabPages[] = {1200802, 1200803, 1200805};
constexpr const char* kInvitationPage = "1201001";
constexpr size_t kMaxDigits = 10;
constexpr double kDropHeight = 40, kDropSeconds = 0.6;
constexpr int kUserCenter = 25;
constexpr TabRow::TextColors kTabColors{{122, 74, 0}, {255, 255, 255}};

// One row of any of the three lists, read from a server record. A record without "is_online" gives
// -1, and any number but 0 counts as online.
struct Friend {
    explicit Friend(const Json& record)
        : player(record),
          online(record.has("is_online") ? int(record["is_online"].integer() != 0) : -1),
          mutual(record["is_friends"].integer() == 1),
          followed(record["is_focus_on"].integer() == 1),
          fromApp(record["is_tiktok"].integer() == 1),
          unregistered(record["not_register"].integer() == 1),
          desc(record["desc"].text()) {}
    AM::PlayerCard player;
    int online;  // -1: unknown
    // `fromApp`: a friend from another app, who can't be followed. `unregistered`: such a friend without an account in
    // this game.
    bool mutual, followed, fromApp, unregistered;
    std::string desc;
};

// Returns the digits of a text without leading zeros: "0012" becomes "12". Texts that the player pastes may be of any
// length.
std::string digitsOf(const std::string& text) {
    // A lone zero is dropped as soon as another digit follows, so "00a12" becomes "12" and "000"
    // stays "0". The cut to ten digits comes last, so leading zeros don't use up places.
    std::string digits;
    for (char c : text) {
        if (c < '0' || c > '9') continue;
        if (digits == "0") digits.clear();
        digits += c;
    }
    return digits.substr(0, kMaxDigits);
}

// The question before unfollowing. The answer goes to the handler that askUnfollow() sets, which
// acts only on `true`.
class FriendsCancelAttentionPanel : public BaseGame {
public:
    void onEnter() override {
        load("friends/cancelAttantionPanel.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_confirm", [this] { decide(true); });
        onTap("Button_cancel", [this] { decide(); });
    }
};

// The followed players and the fans are stored as JSON in PD, and their rows are copies made from
// it. Search results exist only as rows in found_. A change must therefore reach both PD and the
// rows, which is the work of onFollowChanged().
class FriendsPanel : public BaseGame {
public:
    // Without a tab in the parameters the panel opens on the search. Other numbers are limited to
    // the tabs that exist, 0 to 1 and 9 to 3, which keeps the index into kTabPages in range.
    explicit FriendsPanel(const Json& para)
        : tab_(std::clamp(int(para["tab"].integer(search)), int(following), int(search))) {}

    void onEnter() override {
        load("friends/FriendsPanel.csb");
        AM::fitBg(node("morning"));
        AM::nodeAction(node("Image_1"));
        onTap("btn_close", [this] {
            Machine::trackPage(kTabPages[tab_ - 1], GPD::TYPE_CLOSE);
            close();
        });
        tabs_.build({.host = *this,
                     .count = search,
                     .tabPrefix = "Button_tab_",
                     .pagePrefix = "Panel_",
                     .textColors = kTabColors},
                    [this](int tab) { changeTab(tab); });
        listen(TM::UPDATE_HAS_NEW_FANS, [this] { setVisible("Button_tab_2/Image_new", PD::user.hasNewFans); });
        listen(TM::UPDATE_FOLLOWS,  // also from a profile that was opened here
               [this](const Event& event) { onFollowChanged(event.value["accid"].text(), event.value["on"].flag()); });
        listen(TM::UPDATE_HAS_SHARE_REWARD, [this] { showShareReward(); });
        // The lists and the code field must be set up before changeTab(), which fills them at
        // once.
        buildLists();
        buildSearch();
        changeTab(tab_);
        // Comes after changeTab(), because opening the panel on the fans' tab clears the flag.
        setVisible("Button_tab_2/Image_new", PD::user.hasNewFans);
    }
    void onExit() override {
        // onFollowChanged() removes unfollowed players from the stored list but can't add new
        // ones. If nothing has been loaded since the last change, the list is loaded again on
        // leaving.
        if (followsChanged_) AM::getAttentionList();
    }

private:
    void changeTab(int tab) {
        tab_ = tab;
        tabs_.choose(tab);
        Machine::trackPage(kTabPages[tab - 1], GPD::TYPE_SHOW);
        if (tab == following) {
            // Set just before the stored rows are shown. showRows() uses the flag up, so the reply
            // to the request below doesn't make the rows drop again.
            dropNextRows_ = true;
            // Ignores the check box, so this call shows all stored rows and can't request a
            // further page. The reply to loadFollowed() applies the box.
            showFollowed(false);
            loadFollowed(1);
        } else if (tab == fans) {
            dropNextRows_ = true;
            showFans();
            if (PD::user.hasNewFans) {
                // The mark goes at once, without waiting for the server. A failed request shows a
                // message but doesn't bring the mark back.
                PD::setHasNewFans(false);
                Machine::requestMsg("friendClearFansPoint", Json::object(), [](const Reply& reply) {
                    if (!reply.ok()) TipMg::showTip(reply.message());
                });
            }
            loadFans(1);
        } else {
            // Coming back to this tab starts afresh with the invitation. The last result stays in
            // found_ but is hidden.
            node<TextField>("code")->setText("");
            setVisible("clear", false);
            showInvitation(true);
        }
    }

    // --- Lists

    void buildLists() {
        // The next page's number is taken when the player pulls past the end, not when the list is
        // built, so it fits the pages loaded by then.
        followed_.build({.host = node("Panel_1/list"),
                         .muted = true,
                         .filler = node("Panel_1/rest"),
                         .onPastEnd = [this] { loadFollowed(PD::friendAttenListData.nextPage()); }},
                        [this](ListCell& cell, const Friend& entry) { showFollowedRow(cell, entry); });
        fans_.build({.host = node("Panel_2/list"),
                     .muted = true,
                     .filler = node("Panel_2/rest"),
                     .onPastEnd = [this] { loadFans(PD::friendFansListData.nextPage()); }},
                    [this](ListCell& cell, const Friend& entry) {
                        // A fan follows the player already, so a fan who isn't mutual is one the
                        // player can still follow.
                        showRow(cell, entry, !entry.mutual, fansFollowed);
                        std::string desc = entry.desc.empty() ? std::string(LG::nohudong) : entry.desc;
                        // Friends without an account get no text, not even the default one.
                        if (entry.unregistered) desc.clear();
                        cell.setText("desc", desc);
                    });
        found_.build({.host = node("found/list"), .muted = true}, [this](ListCell& cell, const Friend& entry) {
            // A player who was found needn't be a fan, so `followed` decides here and not
            // `mutual`.
            showRow(cell, entry, !entry.followed, foundFollowed);
            cell.setText("desc", entry.desc);
        });
        // A tick filters the stored records again. The server is asked only if that leaves no row
        // and more pages exist.
        node<CheckBox>("check")->onChange([this](bool) { showFollowed(true); });
    }

    // After a change of the tab, the rows drop in one by one. A reload with the same players doesn't interrupt them.
    void showRows(ListOf<Friend>& list, std::vector<Friend> rows) {
        auto accid = [](const Friend& entry) -> const std::string& { return entry.player.accid; };
        const bool drops = std::exchange(dropNextRows_, false);
        // If a tab is opened at 10.0 seconds, its rows drop until 10.6. A reply at 10.3 with the
        // same players in the same order only refreshes the cells. A reply at 10.7, or one with
        // another player, shows the list anew without the animation.
        if (drops) dropEndTime_ = Clock::uptime() + kDropSeconds;
        if (!drops && Clock::uptime() < dropEndTime_ && std::ranges::equal(rows, list.records(), {}, accid, accid)) {
            // The records are still replaced, since other data such as the online state may have
            // changed for the same players.
            list.records() = std::move(rows);
            return list.refresh();
        }
        list.show(std::move(rows), {.withAnimation = drops, .from = {0, -kDropHeight}});
    }

    void showCommon(ListCell& cell, const Friend& entry, int count) {
        AM::showPlayer(cell, entry.player);
        // No line under the last row: with five rows, index 4 gives 5 < 5, which is false.
        cell.setVisible("line", cell.idx + 1 < count);
        // A friend without an account gets the invite button, and one from the other app with an
        // account gets the mark "dyState". Ordinary players get neither.
        cell.setVisible("Button_dyInvite", entry.unregistered);
        cell.setVisible("dyState", !entry.unregistered && entry.fromApp);
        cell.onTap("Button_dyInvite",
                   [] { Machine::requestMsg("douyinInvite", Json::object(), {}, {.withAnimi = false}); });
    }

    void showFollowedRow(ListCell& cell, const Friend& entry) {
        showCommon(cell, entry, int(followed_.records().size()));
        cell.setVisible("online", entry.online >= 0);
        // An unknown state (-1) hides the online mark but uses the same swallow as an online
        // player, because only 0 selects the other picture.
        cell.setPicture("swallow", entry.online == 0 ? "friends/swallow-0" : "friends/swallow-1");
        cell.setPicture("online", entry.online > 0 ? "friend_onLineState_1.png" : "friend_onLineState_0.png");
        // Friends from another app can't be followed, so they get neither of the buttons that lead
        // to unfollowing.
        const bool plain = !entry.unregistered && !entry.fromApp;
        cell.setVisible("mutual", plain && entry.mutual);
        cell.setVisible("following", plain && !entry.mutual);
        // Both buttons ask the same question. They differ only in showing whether the other player
        // follows back.
        for (const char* button : {"mutual", "following"})
            cell.onTap(button, [this, accid = entry.player.accid] { askUnfollow(accid); });
    }

    // A fan, or a player whom the search has found, with a button to follow them.
    void showRow(ListCell& cell, const Friend& entry, bool canFollow, ClickPage page) {
        // The page for the analytics also tells which list the cell belongs to, so a third kind of
        // row would need its own case here.
        showCommon(cell, entry, int((page == fansFollowed ? fans_ : found_).records().size()));
        // Players can find themselves by their own code, so their own row must not offer to
        // follow.
        cell.setVisible("follow",
                        canFollow && !entry.unregistered && !entry.fromApp && entry.player.accid != PD::user.accid);
        cell.onTap("follow", [this, accid = entry.player.accid, page] { follow(accid, page); });
    }

    void loadFollowed(int page) {
        auto onLoaded = [this](int) {
            // The loaded data counts as up to date, so onExit() needn't load it again.
            followsChanged_ = false;
            showFollowed(true);
        };
        auto request = [this, page, onLoaded] { AM::getAttentionList(page, ifValid(this, onLoaded)); };
        loadWithRetry(this, request, "Panel_1", [] { return PD::friendAttenListData.hasLoaded; });
    }
    void showFollowed(bool useCheckBox) {
        const bool hidesMutual = useCheckBox && node<CheckBox>("check")->ticked();
        std::vector<Friend> shown;
        // Filters the rows only. The records in PD keep the mutual friends, so unticking the box
        // brings them back without a request.
        for (const Json& record : PD::friendAttenListData.data)
            if (Friend entry(record); !hidesMutual || !entry.mutual) shown.push_back(std::move(entry));
        // Must be read before the rows are moved out of `shown`.
        const bool none = shown.empty();
        showRows(followed_, std::move(shown));
        // Judged by the stored records, not by the rows: if the box hides three mutual friends,
        // the list is empty but the picture for "no friends" stays hidden.
        setVisible("Panel_1/Image_nullList", PD::friendAttenListData.hasLoaded && PD::friendAttenListData.data.empty());
        // An empty list can't be pulled, so load the next page here.
        if (useCheckBox && none && !PD::friendAttenListData.data.empty() && !PD::friendAttenListData.loadOver)
            loadFollowed(PD::friendAttenListData.nextPage());
    }

    void loadFans(int page) {
        auto request = [this, page] { AM::getFansList(page, ifValid(this, [this](int) { showFans(); })); };
        loadWithRetry(this, request, "Panel_2", [] { return PD::friendFansListData.hasLoaded; });
    }
    void showFans() {
        // Rebuilds the rows from PD, so a change made only in the rows would be lost here.
        showRows(fans_, friendsOf(PD::friendFansListData.data));
        setVisible("Panel_2/Image_nullList", PD::friendFansListData.hasLoaded && PD::friendFansListData.data.empty());
    }
    static std::vector<Friend> friendsOf(const std::vector<Json>& records) {
        std::vector<Friend> friends;
        for (const Json& record : records) friends.emplace_back(record);
        return friends;
    }

    // --- Following

    void askUnfollow(const std::string& accid) {
        auto decided = [accid](const Json& decision) {
            // Closing the question with any other result leaves the player followed. The id is a
            // copy, as the row may show someone else by then.
            if (decision == true) AM::reqCancelAttentionTarget(accid);
        };
        // Opened in this panel, which may itself be above the hall's windows.
        if (BaseGame* question = Panels::open("FriendsCancelAttentionPanel", {}, this)) question->whenDecided(decided);
    }

    void follow(const std::string& accid, ClickPage page) {
        Machine::trackPage(page, GPD::TYPE_CLICK);
        // The callback is empty because the rows change through UPDATE_FOLLOWS, which also covers
        // follows made in a profile.
        AM::reqAttentionTarget(accid, [] {});
    }

    void onFollowChanged(const std::string& accid, bool on) {
        followsChanged_ = true;
        // The stored records are changed along with the rows, because showFans() builds the rows
        // from them. Otherwise the follow button would return on the next visit to the tab.
        for (Json& fan : PD::friendFansListData.data)
            if (fan["accid"].text() == accid) fan.set("is_friends", int(on));
        // The fans' button depends on `mutual` and that of the search results on `followed`, so
        // both are set.
        for (auto* list : {&fans_, &found_}) {
            for (Friend& entry : list->records())
                if (entry.player.accid == accid) entry.mutual = entry.followed = on;
            list->refresh();
        }
        // An unfollowed player can simply be removed. A new one can't be added, since the event
        // carries just the id and the new state, so page 1 is loaded below.
        if (!on)
            std::erase_if(PD::friendAttenListData.data,
                          [&](const Json& record) { return record["accid"].text() == accid; });
        // The other tabs needn't load anything, as changeTab() loads page 1 when the followed
        // players are opened.
        if (tab_ != following) return;
        if (on) loadFollowed(1);
        else showFollowed(true);
    }

    // --- Search and invitations

    void buildSearch() {
        auto code = node<TextField>("code");
        code->onEvent([this, code = code.get()](TextField::Event event) {
            // The text is set only if it differs, so "a0012" is corrected to "12" once and a clean
            // number leaves the field alone.
            if (event == TextField::Event::changed)
                if (std::string digits = digitsOf(code->text()); digits != code->text()) code->setText(digits);
            if (event == TextField::Event::ended) setVisible("clear", !code->text().empty());
            // Return in an empty field does nothing, whereas the search button passes the empty
            // text on to find(), which goes back to the invitation.
            if (event == TextField::Event::returned && !code->text().empty()) find(code->text());
        });
        onTap("clear", [this] {
            node<TextField>("code")->setText("");
            setVisible("clear", false);
            showInvitation(true);
        });
        onTap("Button_search", [this] { find(node<TextField>("code")->text()); });

        // The player's accid stands in if there is no invite code. The copy button keeps this same
        // string, so it copies what the label shows.
        const std::string own = Json::parse(PD::publicParam)["invitecode"].text(PD::user.accid);
        setText("Text_inviteCodeLabel", own);
        onTap("Button_copy", [own] {
            Machine::trackPage(copied, GPD::TYPE_CLICK);
            AM::copyToClipBoard(own);
        });
        for (auto [button, type] : {std::pair{"Button_wxInvite", "1"}, {"Button_qqInvite", "2"}}) {
            // Both conditions must hold: sharing is switched on, and the game doesn't run on the
            // excluded channel.
            setVisible(button, PD::shareOpen && !PM.isChannel("bilibili"));
            onTap(button, [type = std::string(type)] { invite(type); });
        }
        showShareReward();
    }
    void showShareReward() {
        // One flag drives all three marks, so they appear and vanish together.
        for (const char* mark : {"Button_tab_3/Image_new", "Button_wxInvite/redpoint", "Button_qqInvite/redpoint"})
            setVisible(mark, PD::user.hasShareReward);
    }
    void showInvitation(bool on) {
        setVisible("Panel_invite", on);
        setVisible("found", !on);
    }

    // The click is reported first, even for an empty code. The code for the test log is caught
    // before the request, so it opens the log and is not searched for.
    void find(const std::string& code) {
        Machine::trackPage(searched, GPD::TYPE_CLICK);
        if (code.empty()) return showInvitation(true);
        if (code == SET::testLogCode) return AM::showTestLog();
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            const Json& info = reply.data()["info"];
            std::vector<Friend> found;
            // A good reply without an "accid" means that nobody has this code. The list is then
            // shown empty, with its picture and a message.
            if (info.has("accid")) found.emplace_back(info);
            else TipMg::showTip(LG::inputCodeError);
            // Must come before the rows are moved into the list.
            setVisible("found/Image_nullList", found.empty());
            found_.show(std::move(found));
            showInvitation(false);
        };
        Machine::requestMsg("friendSearchTarget", {{"invite_code", code}}, ifValid(this, onReply));
    }

    // Static, and called with the type alone, so the buttons' handlers don't need the panel.
    static void invite(const std::string& type) {
        Machine::trackPage(invited, GPD::TYPE_CLICK, type);
        const HonorTier& tier = PD::getHonorInfoById(PD::getRankId());
        Json card{{"headerUrl", PD::user.headUrl},
                  {"nickName", PD::user.nick},
                  {"tierIconUrl", PD::tierIconUrl(tier)},
                  {"tier", tier.name},
                  {"Gametype", 0}};
        // The background is optional. Without one, the card is shared with the player's data only.
        if (const Json share = PD::getShareBackgroundImageUrl(kUserCenter); share.has("background"))
            card.set("bgImageUrl", share["background"]);
        AM::reqShare(Share::FRIEND, kInvitationPage, type, card);
    }

    int tab_;
    bool dropNextRows_ = false;  // the next rows that are shown drop in
    double dropEndTime_ = 0;     // when the last rows have dropped in
    TabRow tabs_;
    ListOf<Friend> followed_, fans_, found_;
    bool followsChanged_ = false;  // since the list was loaded
};

Panels::Entry entry("FriendsPanel", [](const Json& para) { return make<FriendsPanel>(para); });
Panels::Entry question("FriendsCancelAttentionPanel", [](const Json&) { return make<FriendsCancelAttentionPanel>(); });
}  // namespace

// The drawers in which the player chooses a face or a large expression to send, and the bubble and title of messages.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/features/chat/ChatCards.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/chat/ChatTexts.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/Effects.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/ChatEntry.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatLooks.h"

namespace {
using Type = ChatHistory::chatMsgType;
constexpr double kTapGapSeconds = 0.1;
constexpr int kFromBelow = 2;  // for AM::nodeAction
constexpr int kLargestUnitFormat = 3;
constexpr double kTitleScale = 1.5;

// An expression, bubble or title. The player may own it for a limited time.
struct ChatItem {
    // The row gives the seconds left, and they become a deadline once, here. Cells filled later
    // then still count down to the same moment, however long the drawer has been open. -1 is the
    // default if the row has no `surplus_time`.
    explicit ChatItem(const Json& row)
        : id(row["id"].integer()),
          name(AM::plainName(row["name"].text())),
          icon(row["icon"].text()),
          getWay(row["getWay"].text()),
          dressNum(row["dressNum"].integer()),
          owned(row["owned"].flag()),
          endTime(PD::deadlineIn(row["surplus_time"].integer(-1))) {}
    // A title already holds a deadline, so `endTime` is taken as it is, without `deadlineIn`. The
    // icon comes from the id: title 12 uses "talktitle_12".
    explicit ChatItem(const ChatTitle& title)
        : id(title.id),
          name(AM::plainName(title.name)),
          icon("talktitle_" + std::to_string(title.id)),
          getWay(title.getWay),
          dressNum(title.dressNum),
          owned(title.owned),
          endTime(title.endTime) {}
    int64_t id;
    std::string name, icon, getWay;
    int64_t dressNum;
    bool owned;
    int64_t endTime;  // server time in seconds; -1: never
};

// Shows items with a lock or the time left, and sends a tap to one of two handlers by ownership.
// The callbacks that `build` gives to the list capture `this`, so the object must stay at its
// address afterwards. Both drawers therefore keep it as a member.
class ChatItemList {
public:
    // `fill`, `onChosen` and `onLockedTapped` are called without a check for an empty function, so
    // each list has to set them. `fill` adds what is special to the list, after the lock and the
    // time are done.
    struct Para {
        Node* host = nullptr;
        const char* layout = "";
        int columns = 1;
        std::function<void(ListCell& cell, const ChatItem& item)> fill;
        std::function<void(const ChatItem&item)> onChosen, onLockedTapped;
        std::function<void()> onExpired;
    };
    // Needed once before `show`. `para_` is filled first because the cell and tap callbacks read
    // it later, long after the argument is gone.
    void build(Para para) {
        para_ = std::move(para);
        list_.build({.host = para_.host, .layout = para_.layout, .columns = para_.columns},
                    [this](ListCell& cell, const ChatItem& item) {
                        // A cell can be filled again with other data, so each state is set both
                        // ways: the lock is shown or hidden, the countdown started or stopped. A
                        // skipped branch would leave the marks of the former item.
                        cell.setVisible("lockbg", !item.owned);
                        // An item that isn't owned shows its lock and no time, even if it has a
                        // deadline. An owned one with -1 has no limit and shows no time either.
                        const bool isLimited = item.owned && item.endTime > 0;
                        cell.setVisible("Image_time", isLimited);
                        auto timeText = cell.node<Text>("Text_time");
                        if (isLimited)
                            startCountDown(
                                timeText, item.endTime,
                                {.callback = ifValid(para_.host, para_.onExpired), .formatType = kLargestUnitFormat});
                        else stopCountDown(timeText);
                        para_.fill(cell, item);
                    });
        // Ownership is that of the last `show`. An item whose time has run out still counts as
        // owned until `onExpired` has brought a new list.
        list_.onClick([this](const ChatItem& item, int) {
            if (item.owned) para_.onChosen(item);
            else para_.onLockedTapped(item);
        });
    }
    void show(std::vector<ChatItem> items) { list_.show(std::move(items)); }
    // Fills the cells again from the items already held. That is enough if something changed that
    // `fill` reads from outside, such as the bubble in use. A change of ownership or deadline
    // needs `show` with new items.
    void refresh() { list_.refresh(); }

private:
    Para para_;
    ListOf<ChatItem> list_;
};

// The base class of both drawers. Each has two tabs.
class PickerPanel : public BaseGame {
protected:
    // Names of a tab's button and of the list below it. Just the pointers are kept, so they must
    // be string literals or live as long as the panel.
    struct TabNodes {
        const char *button, *list;
    };
    // Has to run before `changeTab`, which looks up the nodes by the names stored here. A drawer
    // calls it first in `onEnter`, then builds its lists, and opens the first tab last.
    void build(const char* layout, std::array<TabNodes, 2> tabNodes) {
        load(layout);
        tabNodes_ = tabNodes;
        AM::nodeAction(node("bg"), kFromBelow);
        onTap("touch", [this] { close(); });
        onTap("btn_close", [this] { close(); });
        // Tabs count from 1, as `selIndex` does, but the array counts from 0, hence the
        // subtraction.
        for (int tab = 1; tab <= 2; ++tab)
            onTap(
                tabNodes_[size_t(tab) - 1].button, [this, tab] { changeTab(tab); }, kTapGapSeconds);
    }
    // Called by `changeTab` after the right list has become visible, and again on each return to
    // the tab. The drawer decides here whether to load its data anew or keep what it has.
    virtual void showTab(int tab) = 0;
    // `tab` must be 1 or 2; with another number both lists would be hidden.
    void changeTab(int tab) {
        // `tab_` starts at 0, so the first call gets through for either tab. A tap on the tab that
        // is already open ends here and loads nothing.
        if (tab == tab_) return;
        tab_ = tab;
        for (int i = 1; i <= 2; ++i) {
            const TabNodes& nodes = tabNodes_[size_t(i) - 1];
            ByName(node(nodes.button)).setVisible("sel", i == tab);
            setVisible(nodes.list, i == tab);
        }
        showTab(tab);
    }

private:
    std::array<TabNodes, 2> tabNodes_{};
    int tab_ = 0;
};

// Puts a looping or single clip into the cell's "eff" node. The old animation is removed first, or
// a refilled cell would play two on top of each other.
void playAnimation(ListCell& cell, const char* animation, const std::string& clip) {
    Node* holder = cell.node("eff");
    if (!holder) return;
    holder->removeChildren();
    AM::addSpine(holder, animation, {.playName = clip, .pos = Vec2{}});
}

// --- Faces and expressions

class Emoji : public PickerPanel {
public:
    // Without `selIndex` the drawer opens at the faces, tab 1. `server` tells that the message
    // goes to everybody, which brings in the time limit in `send`.
    explicit Emoji(const Json& para)
        : toEverybody_(para["server"].flag()), firstTab_(int(para["selIndex"].integer(1))) {}
    void onEnter() override {
        build("chat/friend/emoji.csb", {{{"btn_pt", "commonScroll"}, {"btn_ts", "specialScroll"}}});
        // Faces have no owner or deadline, so they use a plain list, and a tap sends at once. The
        // expressions below need `ChatItemList` for locks and times.
        faces_.build(
            {.host = node("commonScroll"), .layout = "chat/friend/face.csb", .columns = 6},
            [](ListCell& cell, const PlainRow& face) { playAnimation(cell, kFaceAnimations, face["icon"].text()); });
        faces_.onClick([this](const PlainRow& face, int) { send(Type::Emogi, face.id); });
        // When the time of an expression runs out, the list is requested again instead of locking
        // the item here, so the server's reply decides what is still owned.
        expressions_.build({.host = node("specialScroll"),
                            .layout = "chat/friend/expression.csb",
                            .columns = 4,
                            .fill = [](ListCell& cell,
                                       const ChatItem& item) { playAnimation(cell, kExpressionAnimations, item.icon); },
                            .onChosen = [this](const ChatItem& item) { send(Type::Expression, item.id); },
                            .onLockedTapped =
                                [](const ChatItem& item) {
                                    TipMg::showTip(LG::chat::haveNoEmogi);
                                    AM::propGetway({.name = item.name,
                                                    .wayStr = item.getWay,
                                                    .dressNum = item.dressNum > 0 ? Json(item.dressNum) : Json(),
                                                    .icon = item.icon,
                                                    .spinePath = kExpressionAnimations});
                                },
                            .onExpired = [this] { reqSpecialemojilist(); }});
        // Comes last because `showTab` may fill a list immediately, and the list must be built by
        // then.
        changeTab(firstTab_);
    }

private:
    void showTab(int tab) override {
        if (tab == 2) {
            // `loaded_` is set by a good reply only, so after a failure the next visit to the tab
            // asks again. The request on expiry doesn't look at the flag.
            if (!loaded_) reqSpecialemojilist();
            return;
        }
        std::vector<PlainRow> faces = GD::emoji.rows();
        // Sorted by id, so the order doesn't depend on how the table returns its rows.
        std::ranges::sort(faces, {}, &PlainRow::id);
        faces_.show(std::move(faces));
    }

    // The reply may arrive after the drawer is closed, so its handler is wrapped in `ifValid`
    // before it touches the panel.
    void reqSpecialemojilist() {
        loadWithRetry(
            this,
            [=, this] {
                Machine::requestMsg("special_emoji_list", {},
                                    ifValid(this, [this](const Reply& reply) { showExpressions(reply); }));
            },
            "specialScroll");
    }

    void showExpressions(const Reply& reply) {
        // On failure the player sees the server's message, and the expressions shown before stay
        // in place.
        if (!reply.ok()) return TipMg::showTip(reply.message());
        loaded_ = true;
        std::vector<ChatItem> items;
        for (const Json& row : reply.data()["list"]) items.emplace_back(row);
        expressions_.show(std::move(items));
    }

    // Faces to everybody have the same time limit as texts.
    void send(int type, int64_t id) {
        // The remaining wait counts for messages to everybody alone. In a private conversation a
        // face goes out even while it is running.
        const bool tooQuick = toEverybody_ && ChatHistory::sendChatDJSTime > 0;
        if (tooQuick) TipMg::showTip(LG::chat::chatTooQuick);
        else if (ChatHistory::checkConnected()) {
            // The wait starts only when a message really goes out: neither a refusal nor a lost
            // connection sets it. The event carries just the type and the id; its listener does
            // the sending.
            if (toEverybody_) ChatHistory::setSendChatDJSTime(ChatHistory::sendDJS);
            Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", type}, {"animiId", id}});
        }
        // Closes in every case, also when nothing was sent.
        close();
    }

    bool toEverybody_;
    int firstTab_;
    bool loaded_ = false;
    ListOf<PlainRow> faces_;
    ChatItemList expressions_;
};

// --- Bubbles and titles

class Bubble : public PickerPanel {
public:
    explicit Bubble(int firstTab) : firstTab_(firstTab) {}
    void onEnter() override {
        build("chat/friend/bubble.csb", {{{"btn_bubble", "scroll_bubble"}, {"btn_title", "scroll_title"}}});
        // The two lists differ in their link, tip, scale and current value, and share the rest
        // through `listPara`. The lambdas capture nothing because `Current` and `SetCurrent` are
        // plain function pointers.
        bubbles_.build(listPara(
            "scroll_bubble", "set_chat_bubble", LG::chat::bubbleNotOpen, 1,
            [] { return int64_t(ChatHistory::curTalkBoxId); },
            [](int64_t id) { ChatHistory::setChatbubble(int(id)); }));
        titles_.build(listPara(
            "scroll_title", "set_chat_appellation", LG::chat::titleNotOpen, kTitleScale,
            [] { return ChatHistory::curChatTitleData.id; }, [](int64_t id) { ChatHistory::setChatTitleId(id); }));
        // The bubble or title in use may differ after the account is reloaded, so the "sel" marks
        // are drawn again.
        listen(TM::ACCOUNT_RELOADED, [this] { refreshLists(); });
        changeTab(firstTab_);
    }

private:
    using Current = int64_t (*)();
    using SetCurrent = void (*)(int64_t id);

    // Besides sizing the icon in the window that tells how to get the item, `scale` tells the
    // lists apart: 1 means bubbles, another value titles. A new scale for bubbles would make their
    // expiry load titles.
    ChatItemList::Para listPara(const char* host, const char* link, const char* lockedTip, double scale,
                                Current current, SetCurrent setCurrent) {
        auto fill = [current](ListCell& cell, const ChatItem& item) {
            // The current id is read at each fill and not stored in the item. A refresh alone
            // therefore moves the mark to the new choice.
            cell.setVisible("sel", item.id == current());
            cell.setVisible("nor", item.id != current());
            cell.setPicture("icon", item.icon + ".png");
            // Wide icons shrink to `kIconRoom`, small ones keep their size: a width of 248 gives
            // 124 / 248 = 0.5, a width of 100 stays at 1. The picture is set first, so that its
            // own width is measured.
            cell.node("icon")->setScale(std::min(1.0, kIconRoom / cell.node("icon")->width()));
            cell.setText("name", item.name);
        };
        auto onChosen = [this, link, current, setCurrent](const ChatItem& item) {
            wear(item.id, link, current, setCurrent);
        };
        auto onLockedTapped = [lockedTip, scale](const ChatItem& item) {
            TipMg::showTip(lockedTip);
            AM::propGetway({.name = item.name,
                            .wayStr = item.getWay,
                            .dressNum = item.dressNum > 0 ? Json(item.dressNum) : Json(),
                            .icon = item.icon + ".png",
                            .scale = scale});
        };
        const bool isTitleList = scale != 1;
        return {.host = node(host),
                .layout = "chat/friend/look.csb",
                .columns = 3,
                .fill = fill,
                .onChosen = onChosen,
                .onLockedTapped = onLockedTapped,
                .onExpired = [this, isTitleList] {
                    if (isTitleList) loadTitles();
                    else loadBubbles();
                }};
    }

    // Asks the server to put the item on; nothing changes here until it agrees. The reply handler
    // doesn't capture the panel, so the choice can be stored even after the drawer is closed. Just
    // the refresh is bound to the panel.
    void wear(int64_t id, const char* link, Current current, SetCurrent setCurrent) {
        auto refresh = ifValid(this, [this] { refreshLists(); });
        Machine::requestMsg(link, {{"propId", id}},
                            [id, current, setCurrent, refresh](const Reply& reply) mutable {
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                // Skipped if the item is already in use, for example after a
                                // second tap on it. The player still gets the success tip.
                                if (current() != id) setCurrent(id);
                                TipMg::showTip(LG::setSuccess);
                                refresh();
                            },
                            {.forceCallBack = true});
    }

    void refreshLists() {
        bubbles_.refresh();
        titles_.refresh();
    }

    // Titles are taken from `ChatHistory` at each visit, without a request. Bubbles are held by
    // this drawer alone, so they are requested until one reply has succeeded.
    void showTab(int tab) override {
        if (tab == 2) return showTitles();
        if (!loaded_) loadBubbles();
    }

    void loadBubbles() {
        loadWithRetry(
            this,
            [=, this] {
                Machine::requestMsg("chat_bubble_list", {},
                                    ifValid(this, [this](const Reply& reply) { showBubbles(reply); }));
            },
            "scroll_bubble");
    }

    void showBubbles(const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        loaded_ = true;
        std::vector<ChatItem> items;
        // A bubble without a row in the `talkbox` table is left out of the list.
        for (const Json& row : reply.data()["list"])
            if (GD::talkbox[row["id"].integer()]) items.emplace_back(row);
        bubbles_.show(std::move(items));
    }

    // The new titles are not passed to the callback; `showTitles` reads them from `ChatHistory`
    // when the request is done.
    void loadTitles() {
        ChatHistory::reqChatAppellationList(ifValid(this, [this] { showTitles(); }));
    }

    void showTitles() {
        std::vector<ChatItem> items;
        for (const ChatTitle& title : ChatHistory::chatTitleData) items.emplace_back(title);
        titles_.show(std::move(items));
    }

    static constexpr double kIconRoom = 124;
    int firstTab_;
    bool loaded_ = false;
    ChatItemList bubbles_, titles_;
};

// These objects register the drawers by name when the program starts. The names must match those
// with which other code opens the panels.
Panels::Entry emoji("Emoji", [](const Json& para) { return make<Emoji>(para); });
Panels::Entry bubble("Bubble", [](const Json& para) { return make<Bubble>(int(para["selIndex"].integer(1))); });
}  // namespace

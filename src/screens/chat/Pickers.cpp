// What the player can choose in the chat, in drawers over it: a face or a large expression to send, the bubble that frames
// what one says, the title beside one's name.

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
constexpr int kFromBelow = 2;  // how a drawer comes in
constexpr int kLargestUnit = 3;
constexpr double kTitleScale = 1.5;

// One that not everybody has, and some only for a time.
struct ChatItem {
    explicit ChatItem(const Json& row)
        : id(row["id"].integer()),
          name(AM::plainName(row["name"].text())),
          icon(row["icon"].text()),
          getWay(row["getWay"].text()),
          dressNum(row["dressNum"].integer()),
          owned(row["owned"].flag()),
          endTime(PD::deadlineIn(row["surplus_time"].integer(-1))) {}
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
    int64_t endTime;  // by the server's clock; -1: never
};

class ChatItemList {
public:
    struct Para {
        Node* host = nullptr;
        const char* layout = "";
        int columns = 1;
        std::function<void(ListCell& cell, const ChatItem& look)> fill;
        std::function<void(const ChatItem&look)> choose, locked;
        std::function<void()> over;  // the time of one is
    };
    void build(Para para) {
        para_ = std::move(para);
        list_.build({.host = para_.host, .layout = para_.layout, .columns = para_.columns},
                    [this](ListCell& cell, const ChatItem& look) {
                        cell.setVisible("lockbg", !look.owned);
                        const bool lent = look.owned && look.endTime > 0;
                        cell.setVisible("Image_time", lent);
                        auto time = cell.node<Text>("Text_time");
                        lent ? startCountDown(time, look.endTime,
                                              {.callback = ifValid(para_.host, para_.over), .formatType = kLargestUnit})
                             : stopCountDown(time);
                        para_.fill(cell, look);
                    });
        list_.onClick([this](const ChatItem& look, int) { look.owned ? para_.choose(look) : para_.locked(look); });
    }
    void show(std::vector<ChatItem> looks) { list_.show(std::move(looks)); }
    void refresh() { list_.refresh(); }

private:
    Para para_;
    ListOf<ChatItem> list_;
};

class PickerPanel : public BaseGame {
protected:
    struct Tray {
        const char *button, *list;
    };
    void build(const char* layout, std::array<Tray, 2> trays) {
        load(layout);
        trays_ = trays;
        AM::nodeAction(node("bg"), kFromBelow);
        onTap("touch", [this] { close(); });
        onTap("btn_close", [this] { close(); });
        for (int tab = 1; tab <= 2; ++tab)
            onTap(
                trays_[size_t(tab) - 1].button, [this, tab] { changeTab(tab); }, kTapGapSeconds);
    }
    virtual void showTray(int tab) = 0;
    void changeTab(int tab) {
        if (tab == tab_) return;
        tab_ = tab;
        for (int one = 1; one <= 2; ++one) {
            const Tray& tray = trays_[size_t(one) - 1];
            ByName(node(tray.button)).setVisible("sel", one == tab);
            setVisible(tray.list, one == tab);
        }
        showTray(tab);
    }

private:
    std::array<Tray, 2> trays_{};
    int tab_ = 0;
};

void play(ListCell& cell, const char* animation, const std::string& clip) {
    Node* holder = cell.node("eff");
    if (!holder) return;
    holder->removeChildren();
    AM::addSpine(holder, animation, {.playName = clip, .pos = Vec2{}});
}

// --- Faces and expressions

class Emoji : public PickerPanel {
public:
    explicit Emoji(const Json& para) : toServer_(para["server"].flag()), first_(int(para["selIndex"].integer(1))) {}
    void onEnter() override {
        build("chat/friend/emoji.csb", {{{"btn_pt", "commonScroll"}, {"btn_ts", "specialScroll"}}});
        faces_.build({.host = node("commonScroll"), .layout = "chat/friend/face.csb", .columns = 6},
                     [](ListCell& cell, const PlainRow& face) { play(cell, kFaces, face["icon"].text()); });
        faces_.onClick([this](const PlainRow& face, int) { send(Type::Emogi, face.id); });
        expressions_.build({.host = node("specialScroll"),
                            .layout = "chat/friend/expression.csb",
                            .columns = 4,
                            .fill = [](ListCell& cell, const ChatItem& look) { play(cell, kExpressions, look.icon); },
                            .choose = [this](const ChatItem& look) { send(Type::Expression, look.id); },
                            .locked =
                                [](const ChatItem& look) {
                                    TipMg::showTip(LG::chat::haveNoEmogi);
                                    AM::propGetway({.name = look.name,
                                                    .wayStr = look.getWay,
                                                    .dressNum = look.dressNum > 0 ? Json(look.dressNum) : Json(),
                                                    .icon = look.icon,
                                                    .spinePath = kExpressions});
                                },
                            .over = [this] { reqSpecialemojilist(); }});
        changeTab(first_);
    }

private:
    void showTray(int tab) override {
        if (tab == 2) return loaded_ ? void() : reqSpecialemojilist();
        std::vector<PlainRow> faces = GD::emoji.rows();
        std::ranges::sort(faces, {}, &PlainRow::id);
        faces_.show(std::move(faces));
    }

    void reqSpecialemojilist() {
        loadWithRetry(
            this,
            [=, this] {
                Machine::requestMsg("special_emoji_list", {}, ifValid(this, [this](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        loaded_ = true;
                                        std::vector<ChatItem> found;
                                        for (const Json& row : reply.data()["list"]) found.emplace_back(row);
                                        expressions_.show(std::move(found));
                                    }));
            },
            "specialScroll");
    }

    // Before the whole server, faces wait as texts do.
    void send(int type, int64_t id) {
        const bool tooQuick = toServer_ && ChatHistory::sendChatDJSTime > 0;
        if (tooQuick) TipMg::showTip(LG::chat::chatTooQuick);
        else if (ChatHistory::checkConnected()) {
            if (toServer_) ChatHistory::setSendChatDJSTime(ChatHistory::sendDJS);
            Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", type}, {"animiId", id}});
        }
        close();
    }

    bool toServer_;
    int first_;
    bool loaded_ = false;
    ListOf<PlainRow> faces_;
    ChatItemList expressions_;
};

// --- Bubbles and titles

class Bubble : public PickerPanel {
public:
    explicit Bubble(int first) : first_(first) {}
    void onEnter() override {
        build("chat/friend/bubble.csb", {{{"btn_bubble", "scroll_bubble"}, {"btn_title", "scroll_title"}}});
        bubbles_.build(para(
            "scroll_bubble", "set_chat_bubble", LG::chat::bubbleNotOpen, 1,
            [] { return int64_t(ChatHistory::curTalkBoxId); },
            [](int64_t id) { ChatHistory::setChatbubble(int(id)); }));
        titles_.build(para(
            "scroll_title", "set_chat_appellation", LG::chat::titleNotOpen, kTitleScale,
            [] { return ChatHistory::curChatTitleData.id; }, [](int64_t id) { ChatHistory::setChatTitleId(id); }));
        listen(TM::ACCOUNT_RELOADED, [this] {
            bubbles_.refresh();
            titles_.refresh();
        });
        changeTab(first_);
    }

private:
    using Current = int64_t (*)();
    using Choose = void (*)(int64_t id);

    ChatItemList::Para para(const char* host, const char* link, const char* lockedTip, double scale, Current current,
                            Choose choose) {
        auto fill = [current](ListCell& cell, const ChatItem& look) {
            cell.setVisible("sel", look.id == current());
            cell.setVisible("nor", look.id != current());
            cell.setPicture("icon", look.icon + ".png");
            cell.node("icon")->setScale(std::min(1.0, kIconRoom / cell.node("icon")->width()));
            cell.setText("name", look.name);
        };
        auto wear = [this, link, current, choose](const ChatItem& look) {
            auto show = ifValid(this, [this] {
                bubbles_.refresh();
                titles_.refresh();
            });
            Machine::requestMsg(link, {{"propId", look.id}},
                                [id = look.id, current, choose, show](const Reply& reply) mutable {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    if (current() != id) choose(id);
                                    TipMg::showTip(LG::setSuccess);
                                    show();
                                },
                                {.forceCallBack = true});
        };
        auto locked = [lockedTip, scale](const ChatItem& look) {
            TipMg::showTip(lockedTip);
            AM::propGetway({.name = look.name,
                            .wayStr = look.getWay,
                            .dressNum = look.dressNum > 0 ? Json(look.dressNum) : Json(),
                            .icon = look.icon + ".png",
                            .scale = scale});
        };
        const bool titles = scale != 1;
        return {.host = node(host),
                .layout = "chat/friend/look.csb",
                .columns = 3,
                .fill = fill,
                .choose = wear,
                .locked = locked,
                .over = [this, titles] {
                    titles ? ChatHistory::reqChatAppellationList(ifValid(this, [this] { showTitles(); }))
                           : loadBubbles();
                }};
    }

    void showTray(int tab) override {
        if (tab == 2) return showTitles();
        if (!loaded_) loadBubbles();
    }

    void loadBubbles() {
        loadWithRetry(
            this,
            [=, this] {
                Machine::requestMsg("chat_bubble_list", {}, ifValid(this, [this](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        loaded_ = true;
                                        std::vector<ChatItem> found;
                                        for (const Json& row : reply.data()["list"])
                                            if (GD::talkbox[row["id"].integer()]) found.emplace_back(row);
                                        bubbles_.show(std::move(found));
                                    }));
            },
            "scroll_bubble");
    }

    void showTitles() {
        std::vector<ChatItem> found;
        for (const ChatTitle& title : ChatHistory::chatTitleData) found.emplace_back(title);
        titles_.show(std::move(found));
    }

    static constexpr double kIconRoom = 124;
    int first_;
    bool loaded_ = false;
    ChatItemList bubbles_, titles_;
};

Panels::Entry emoji("Emoji", [](const Json& para) { return make<Emoji>(para); });
Panels::Entry bubble("Bubble", [](const Json& para) { return make<Bubble>(int(para["selIndex"].integer(1))); });
}  // namespace

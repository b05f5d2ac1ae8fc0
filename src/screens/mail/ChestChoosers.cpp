// Two windows in which the player chooses the contents of chests that came by mail. SelectedChestPanel returns the
// choices for one mail to the mail window. SkinSelectedChestPanel, which the skin screens open, claims the chests of
// one kind from all mails, or only shows what is in them.

#include <algorithm>
#include <numeric>

#include "engine/scene/Events.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/backPack/ChestPanels.h"
#include "src/screens/mail/Texts.h"

namespace {
constexpr double kHeaderWidth = 590, kHeaderSize = 26;
constexpr Color kTextColor{106, 108, 165}, kNumberColor{10, 198, 22};

int kindOf(int64_t id) {
    const Item* item = GD::items[id];
    return item ? item->itemTpye : BD::_UNDEFINED;
}

// Returns whether a player can own at most one of these items. Others can be collected.
bool isOwnedOnce(int kind) {
    using namespace BD;
    for (int ownedOnce : {SKIN_FIGHT, SKIN_KILL, AVATAR_FRAME, TITLE, AVATAR, CHAT_EMOJI, CHAT_BUBBLE, PENDANT,
                          CHAT_TITLE, ONLINE_BROADCASTING, SKIN_CLASSICAL})
        if (kind == ownedOnce) return true;
    return false;
}

std::string kindName(int kind) {
    switch (kind) {
        case BD::SKIN_FIGHT:
        case BD::SKIN_CLASSICAL:
            return "皮肤";
        case BD::SKIN_IN:
            return "霓裳";
        case BD::SKIN_KILL:
            return "击杀";
        case BD::PENDANT:
            return "挂件";
        case BD::SKIN_FIGHT_DEBRIS:
        case BD::SKIN_KILL_DEBRIS:
        case BD::PENDANT_DEBRIS:
            return "碎片";
        case BD::AVATAR_FRAME:
            return "头像框";
        case BD::AVATAR:
            return "头像";
        case BD::TITLE:
        case BD::CHAT_TITLE:
            return "称号";
        case BD::CHAT_EMOJI:
            return "表情";
        case BD::CHAT_BUBBLE:
            return "气泡";
        case BD::ONLINE_BROADCASTING:
            return "铜锣";
        case BD::GIFT:
            return "礼物";
        default:
            return LG::mail::anyItem;
    }
}

// The base class of both windows. It shows the items in a chest, and lets the player pick some of them.
class ChestChooser : public BaseGame {
protected:
    struct Chest {
        int64_t id = 0, num = 0;  // `num`: how many items the player may pick
        std::string parm;         // "2,1;5,1": an item and its number for each choice
    };
    struct Card {
        int64_t id = 0, num = 0;
        int choiceIndex = 0;  // index in `parm`, where invalid choices count, too
        int64_t owned = 0, picked = 0;
        Node* cell = nullptr;
    };

    void loadWindow() {
        load("mail/selectedChestPanel.csb");
        setVisible("bg/item", false);
        onTap("close", [this] { close(); });
        onTap("btnClose", [this] { close(); });
        onTap("btnOk", [this] {
            if (pickedCount() > 0) confirm();
        });
    }

    // Asks the server which of the chest's items the player owns, and then shows them. With `asksAll`, asks about all
    // items, not only about those that can be owned once.
    void show(Chest chest, bool asksAll) {
        chest_ = std::move(chest);
        std::string ids;
        int index = -1;
        for (const std::string& piece : AM::splitStr(chest_.parm, ";")) {
            ++index;
            const auto fields = AM::splitStrI(piece);
            if (fields.size() != 2 || fields[0].value_or(0) <= 0 || fields[1].value_or(0) <= 0) continue;
            cards_.push_back({.id = int64_t(*fields[0]), .num = int64_t(*fields[1]), .choiceIndex = index});
            const int64_t id = cards_.back().id;
            if (asksAll || isOwnedOnce(kindOf(id))) ids += (ids.empty() ? "" : ",") + std::to_string(id);
        }
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            showCards(reply.data()["stock"], reply.data()["dress"]);
        };
        auto request = [=, this] {
            Machine::requestMsg("getPropNum", {{"props", ids}}, ifValid(this, onReply), {.withAnimi = false});
        };
        loadWithRetry(this, request, "scroll_tl");
    }

    int64_t pickedCount() const {
        return std::accumulate(cards_.begin(), cards_.end(), int64_t(0),
                               [](int64_t sum, const Card& card) { return sum + card.picked; });
    }

    // Shows the pieces in one line. Every second piece is a number and has its own colour.
    void showHeader(const std::vector<std::string>& pieces) {
        auto line = node("Txt_chestNum");
        line->removeChildren();
        RichText* text =
            AM::addRichText(line, {.width = kHeaderWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        for (size_t i = 0; text && i < pieces.size(); ++i)
            text->push({.color = i % 2 ? kNumberColor : kTextColor, .text = pieces[i], .size = kHeaderSize});
    }
    std::string progress() const { return std::to_string(pickedCount()) + "/" + std::to_string(chest_.num); }

    virtual void confirm() = 0;
    virtual const char* bottomButton() const { return "btnOk"; }  // name of the button at the bottom
    virtual std::vector<std::string> header() const = 0;

    Chest chest_;
    std::vector<Card> cards_;  // as shown: items that the player lacks come first

private:
    void showCards(const Json& stock, const Json& dress) {
        for (Card& card : cards_) card.owned = stock[std::to_string(card.id)].integer();
        std::stable_sort(cards_.begin(), cards_.end(), [](const Card& a, const Card& b) { return a.owned < b.owned; });
        showStrip(node<ListView>("scroll_tl"), node("bg/item"), cards_.size(), [&](Node* cell, size_t index) {
            Card& card = cards_[index];
            card.cell = cell;
            cell->setVisible(true);
            showChoice(this, cell, card.id, card.num, card.owned > 0);
            const ByName view(cell);
            const int64_t value = dress[std::to_string(card.id)].integer();
            view.setVisible("dress", value > 0);
            view.setText("dressValue", "+" + std::to_string(value));
            view.onTap("addBtn", [this, index] { change(index, 1); });
            view.onTap("removeBtn", [this, index] { change(index, -1); });
            for (const char* name : {"addBtn", "removeBtn"}) view.setVisible(name, chest_.num > 0);
        });
        setVisible(bottomButton(), true);
        showCounts();
    }

    void change(size_t index, int by) {
        if (by > 0 && pickedCount() >= chest_.num) return;
        cards_[index].picked = std::max<int64_t>(0, cards_[index].picked + by);
        showCounts();
    }

    void showCounts() {
        for (const Card& card : cards_) {
            const ByName view(card.cell);
            view.node("removeBtn")->setEnabled(card.picked > 0);
            view.node("addBtn")->setEnabled(pickedCount() < chest_.num);
            view.setText("selectNumText", chest_.num > 0 ? std::to_string(card.picked) : kindName(kindOf(card.id)));
        }
        node("btnOk")->setEnabled(pickedCount() > 0);
        showHeader(header());
    }
};

// Lets the player choose from the chests of one entry of a mail. The decision is {picks: [{id, idx}], all}: the chest
// and the choice for each pick, and whether no chest is left.
class SelectedChestPanel : public ChestChooser {
public:
    explicit SelectedChestPanel(const Json& para)
        : requestedChest_{para["id"].integer(), para["num"].integer(), para["parm"].text()} {}
    void onEnter() override {
        loadWindow();
        show(requestedChest_, false);
    }

private:
    std::vector<std::string> header() const override { return {LG::mail::chooseAmong, progress(), LG::mail::pieces}; }
    void confirm() override {
        Json picks = Json::list();
        for (const Card& card : cards_)
            for (int64_t i = 0; i < card.picked; ++i) picks.push({{"id", chest_.id}, {"idx", card.choiceIndex}});
        decide({{"picks", picks}, {"all", pickedCount() >= chest_.num}});
    }

    const Chest requestedChest_;
};

// Shows the chests of one kind from all mails and claims the player's choices. If there are none, or with `isShow`, it
// only shows what such a chest contains.
class SkinSelectedChestPanel : public ChestChooser {
public:
    SkinSelectedChestPanel(int64_t chestId, bool isShow) : chestId_(chestId), isShow_(isShow) {}
    void onEnter() override {
        loadWindow();
        onTap("btnGo", [this] {
            close();
            Panels::open("VipFreeAdPanel");
        });
        if (isShow_) return showChest({});
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            mails_ = reply.data()["mail"];
            const Chest inMails = chestsInMails();
            if (inMails.num > 0 || BD::GetBackpackCountByItemId(chestId_) <= 0) return showChest(inMails);
            close();  // the mails have been claimed, so the chests are in the bag
            Panels::open("CommonChestPanel", {{"chest", chestId_}});
        };
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("checkMailBoxSkinTheme", {{"boxId", chestId_}}, ifValid(this, onReply),
                                {.withAnimi = false});
        });
    }

private:
    Chest chestsInMails() const {
        Chest sum;
        for (const Json& mail : mails_) {
            for (const Json& prop : mail["prop"]) {
                if (prop["id"].integer() != chestId_) continue;
                sum.num += prop["num"].integer();
                if (sum.parm.empty()) sum.parm = prop["parm"].text();
            }
        }
        return sum;
    }

    void showChest(Chest chest) {
        chest.id = chestId_;
        const Item* item = GD::items[chestId_];
        if (chest.num <= 0 && item) chest.parm = item->pram;
        setText("bg/plate/title", chest.num > 0 ? LG::mail::choose : LG::mail::browse);
        show(chest, true);
    }

    const char* bottomButton() const override {
        if (isShow_) return "btnClose";
        return chest_.num > 0 ? "btnOk" : "btnGo";
    }
    std::vector<std::string> header() const override {
        if (isShow_) return {};
        if (chest_.num <= 0) return {LG::mail::noChest};
        return {LG::mail::owned, std::to_string(chest_.num),
                std::string(LG::mail::ownedChests) + std::string(LG::mail::chooseAmong), progress(), LG::mail::pieces};
    }

    // Returns the picks for each mail. They take the chests from one mail after another.
    Json distributePicks() const {
        std::vector<int> choices;  // one for each pick
        for (const Card& card : cards_) choices.insert(choices.end(), size_t(card.picked), card.choiceIndex);
        Json list = Json::list();
        size_t nextPick = 0;
        for (const Json& mail : mails_) {
            std::string parm;
            int64_t chestsLeft = 0;
            for (const Json& prop : mail["prop"])
                if (prop["id"].integer() == chestId_) chestsLeft += prop["num"].integer();
            for (; chestsLeft > 0 && nextPick < choices.size(); --chestsLeft, ++nextPick)
                parm += (parm.empty() ? "" : ";") + std::to_string(chestId_) + "," + std::to_string(choices[nextPick]);
            if (!parm.empty()) list.push({{"mail_Key", mail["key"]}, {"parm", parm}});
        }
        return list;
    }

    void confirm() override {
        AM::claimAward(node("btnOk"), "receive_box_rewards_all", {{"mailAll", distributePicks()}},
                       {.onGranted = [](const Json&) { Events::dispatch(TM::UPDATE_RECEIVE_BOX_REWARD_ALL); },
                        .onSuccess = [this] { close(); },
                        .withAnimi = false});
    }

    const int64_t chestId_;
    const bool isShow_;
    // {key, prop} of the mails with such chests; the server sends only those whose chests have the same contents
    Json mails_;
};

Panels::Entry selectedChestEntry("SelectedChestPanel", [](const Json& para) { return make<SelectedChestPanel>(para); });
Panels::Entry skinSelectedChestEntry("SkinSelectedChestPanel", [](const Json& para) {
    return make<SkinSelectedChestPanel>(para["chestId"].integer(), para["isShow"].flag());
});
}  // namespace

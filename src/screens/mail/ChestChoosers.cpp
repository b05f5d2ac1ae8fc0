// What the player takes out of self-selected chests that came by mail. The mail window asks for the chests of one mail
// and claims them itself; from the skin screens, those of one kind are claimed out of all mails, or only looked at.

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
constexpr Color kTextColor{106, 108, 165}, kNumbers{10, 198, 22};

int kindOf(int64_t id) {
    const Item* item = GD::items[id];
    return item ? item->itemTpye : BD::_UNDEFINED;
}

// Those that a player has or has not; of all else one can have any number.
bool isOwnedOnce(int kind) {
    using namespace BD;
    for (int one : {SKIN_FIGHT, SKIN_KILL, AVATAR_FRAME, TITLE, AVATAR, CHAT_EMOJI, CHAT_BUBBLE, PENDANT, CHAT_TITLE,
                    ONLINE_BROADCASTING, SKIN_CLASSICAL})
        if (kind == one) return true;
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

class ChestChooser : public BaseGame {
protected:
    struct Chest {
        int64_t id = 0, num = 0;  // num: how many picks
        std::string parm;         // "2,1;5,1": items and how many a pick brings
    };
    struct Card {
        int64_t id = 0, num = 0;
        int choiceIndex = 0;  // in `parm`, from 0; unusable pieces count, too
        int64_t owned = 0, picked = 0;
        Node* cell = nullptr;
    };

    void loadWindow() {
        load("mail/selectedChestPanel.csb");
        setVisible("bg/item", false);
        onTap("close", [this] { close(); });
        onTap("btnClose", [this] { close(); });
        onTap("btnOk", [this] {
            if (total() > 0) confirm();
        });
    }

    // The cards come once the server has told what of them the player has.
    void show(Chest chest, bool asksAll) {
        chest_ = std::move(chest);
        std::string ids;
        int place = -1;
        for (const std::string& piece : AM::splitStr(chest_.parm, ";")) {
            ++place;
            const auto fields = AM::splitStrI(piece);
            if (fields.size() != 2 || fields[0].value_or(0) <= 0 || fields[1].value_or(0) <= 0) continue;
            cards_.push_back({.id = int64_t(*fields[0]), .num = int64_t(*fields[1]), .choiceIndex = place});
            const int64_t id = cards_.back().id;
            if (asksAll || isOwnedOnce(kindOf(id))) ids += (ids.empty() ? "" : ",") + std::to_string(id);
        }
        auto answered = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            showCards(reply.data()["stock"], reply.data()["dress"]);
        };
        auto ask = [=, this] {
            Machine::requestMsg("getPropNum", {{"props", ids}}, ifValid(this, answered), {.withAnimi = false});
        };
        loadWithRetry(this, ask, "scroll_tl");
    }

    int64_t total() const {
        return std::accumulate(cards_.begin(), cards_.end(), int64_t(0),
                               [](int64_t sum, const Card& card) { return sum + card.picked; });
    }

    // Pieces of text; those at odd places are numbers.
    void showHeader(const std::vector<std::string>& pieces) {
        auto line = node("Txt_chestNum");
        line->removeChildren();
        RichText* text =
            AM::addRichText(line, {.width = kHeaderWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        for (size_t i = 0; text && i < pieces.size(); ++i)
            text->push({.color = i % 2 ? kNumbers : kTextColor, .text = pieces[i], .size = kHeaderSize});
    }
    std::string progress() const { return std::to_string(total()) + "/" + std::to_string(chest_.num); }

    virtual void confirm() = 0;
    virtual const char* button() const { return "btnOk"; }  // the one at the bottom
    virtual std::vector<std::string> header() const = 0;

    Chest chest_;
    std::vector<Card> cards_;  // as shown: what the player lacks comes first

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
        setVisible(button(), true);
        changedNum();
    }

    void change(size_t index, int by) {
        if (by > 0 && total() >= chest_.num) return;
        cards_[index].picked = std::max<int64_t>(0, cards_[index].picked + by);
        changedNum();
    }

    void changedNum() {
        for (const Card& card : cards_) {
            const ByName view(card.cell);
            view.node("removeBtn")->setEnabled(card.picked > 0);
            view.node("addBtn")->setEnabled(total() < chest_.num);
            view.setText("selectNumText", chest_.num > 0 ? std::to_string(card.picked) : kindName(kindOf(card.id)));
        }
        node("btnOk")->setEnabled(total() > 0);
        showHeader(header());
    }
};

// For one chest entry of a mail. Decides {picks: [{id, idx}], all}: one pair for each chest, and whether none is left.
class SelectedChestPanel : public ChestChooser {
public:
    explicit SelectedChestPanel(const Json& para)
        : asked_{para["id"].integer(), para["num"].integer(), para["parm"].text()} {}
    void onEnter() override {
        loadWindow();
        show(asked_, false);
    }

private:
    std::vector<std::string> header() const override { return {LG::mail::chooseAmong, progress(), LG::mail::pieces}; }
    void confirm() override {
        Json picks = Json::list();
        for (const Card& card : cards_)
            for (int64_t i = 0; i < card.picked; ++i) picks.push({{"id", chest_.id}, {"idx", card.choiceIndex}});
        decide({{"picks", picks}, {"all", total() >= chest_.num}});
    }

    const Chest asked_;
};

// For all chests of one kind in the player's mails. `isShow`: only to look at.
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
        auto answered = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            mails_ = reply.data()["mail"];
            const Chest inMails = sumUp();
            if (inMails.num > 0 || BD::GetBackpackCountByItemId(chestId_) <= 0) return showChest(inMails);
            close();  // their letters were claimed
            Panels::open("CommonChestPanel", {{"chest", chestId_}});
        };
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("checkMailBoxSkinTheme", {{"boxId", chestId_}}, ifValid(this, answered),
                                {.withAnimi = false});
        });
    }

private:
    Chest sumUp() const {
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

    const char* button() const override { return isShow_ ? "btnClose" : chest_.num > 0 ? "btnOk" : "btnGo"; }
    std::vector<std::string> header() const override {
        if (isShow_) return {};
        if (chest_.num <= 0) return {LG::mail::noChest};
        return {LG::mail::owned, std::to_string(chest_.num),
                std::string(LG::mail::ownedChests) + std::string(LG::mail::chooseAmong), progress(), LG::mail::pieces};
    }

    // The picks are taken out of one mail after the other, as far as each reaches.
    Json distributePicks() const {
        std::vector<int> places;  // one for each pick
        for (const Card& card : cards_) places.insert(places.end(), size_t(card.picked), card.choiceIndex);
        Json all = Json::list();
        size_t next = 0;
        for (const Json& mail : mails_) {
            std::string parm;
            int64_t left = 0;
            for (const Json& prop : mail["prop"])
                if (prop["id"].integer() == chestId_) left += prop["num"].integer();
            for (; left > 0 && next < places.size(); --left, ++next)
                parm += (parm.empty() ? "" : ";") + std::to_string(chestId_) + "," + std::to_string(places[next]);
            if (!parm.empty()) all.push({{"mail_Key", mail["key"]}, {"parm", parm}});
        }
        return all;
    }

    void confirm() override {
        AM::claimAward(node("btnOk"), "receive_box_rewards_all", {{"mailAll", distributePicks()}},
                       {.onGranted = [](const Json&) { Events::dispatch(TM::UPDATE_RECEIVE_BOX_REWARD_ALL); },
                        .onSuccess = [this] { close(); },
                        .withAnimi = false});
    }

    const int64_t chestId_;
    const bool isShow_;
    Json mails_;  // that hold the chest: {key, prop}
};

Panels::Entry one("SelectedChestPanel", [](const Json& para) { return make<SelectedChestPanel>(para); });
Panels::Entry all("SkinSelectedChestPanel", [](const Json& para) {
    return make<SkinSelectedChestPanel>(para["chestId"].integer(), para["isShow"].flag());
});
}  // namespace

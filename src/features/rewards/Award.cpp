/*
 * Adds granted goods to the player's data on the phone and turns them into rows for a popup.
 * `creditCommonAward` does the crediting at once and returns a function that opens the popup
 * later; `showCommonAward` runs that function immediately. `claimAward` and `showCommonAward2`
 * both end there, after a tapped request and after a list of items. `setAwardData` stands apart:
 * it returns simpler rows to its caller and credits only on demand.
 */
#include "src/features/rewards/Award.h"

#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/Events.h"
#include "src/player/Lists.h"
#include "src/player/User.h"

namespace {
constexpr int64_t kDaySeconds = 24 * 60 * 60;

// --- Crediting

void feedSoulSnake(int64_t id, double num) {
    if (!PD::soulSnakeData.exists()) return;
    Json& foods = PD::soulSnakeData.ensure("foods");
    for (int i = 0; i < int(foods.size()); ++i) {
        // A food that isn't in the list yet is not added, but the event below is sent all the
        // same.
        if (foods[i]["id"].integer() != id) continue;
        foods.item(i).set("num", foods[i]["num"].number() + num);
        break;
    }
    AM::ELDis(TM::UPDATE_SOULSNAKE_FOOD_COUNT, Json(id));
}

// Credits an item that the server has added to the account (`grantItem` in server/Money.cpp). An item of a new kind
// needs a line in both functions.
void credit(int64_t id, double num) {
    switch (id) {
        case TM::ID_DIAMOND:
            return PD::setDiamond(num, true);
        case TM::ID_GOLD:
            return PD::setCoin(num, true);
        case TM::ID_REVIVECARD:
            return PD::setReviveCard(num, true);
        case TM::ID_TICKET:
            return PD::setTicket(num, true);
        case TM::ID_CHATLABA:
            return PD::setBugle(num, true);
        case TM::ID_STEPSTONE:
            PD::packet.stepstone += num;
            return;
        case TM::ID_AWAKEN:
            PD::packet.awaken += num;
            return;
        case TM::ID_VIP_DAY:
            // The amount is cut to a whole number before it is multiplied: 2 gives 172800 seconds,
            // and 1.5 counts as one day.
            return PD::setVipTime(kDaySeconds * int64_t(num), true);
        case TM::ID_VIP_WEEK:
            return PD::setVipTime(7 * kDaySeconds * int64_t(num), true);
        case TM::ID_VIP_MONTH:
            return PD::setVipTime(31 * kDaySeconds * int64_t(num), true);
        case TM::ID_VIP_FOREVER:
            // The amount is ignored, and the call lacks the `true` of the other cases: two of
            // these items do the same as one.
            return PD::setVipTime(-1);
        case TM::ID_COLOR_DIAMOND:
        case TM::ID_COLOR_DIAMOND_GIFT:
            PM.colorfulDiamonds += num;
            return;
        default:
            // An id that has no case above and lies outside this range changes nothing here. Such
            // an item can still get its row in the popup.
            if (id >= TM::ID_SNAKE_FOOD_FIRST && id <= TM::ID_SNAKE_FOOD_LAST) feedSoulSnake(id, num);
    }
}

// --- Rows of the popup. An item that the player can't use is converted: `changeId` and `changeNum` tell into what.

int64_t skinOf(const Item& item) {
    const auto skin = AM::GetSkinById(item.id);
    return skin ? skin->skinId : item.id;
}

// Is 0 for an item that wasn't converted, so callers can test the result instead of `changeId`.
Json convertedAmount(const Json& grant) { return grant["changeId"].integer() > 0 ? grant["changeNum"].number() : 0; }
bool isConvertedToGold(const Json& grant) { return grant["changeId"].integer() == TM::ID_GOLD; }
RewardRow goldRow(const Json& grant) {
    // The columns are kind, id and amount; the fourth keeps the id of the item that was converted.
    // An item 7 that became 500 gold gives `COMMON_TYPE`, `ID_GOLD`, 500, 7.
    return Json::list({TM::COMMON_TYPE, TM::ID_GOLD, convertedAmount(grant), grant["id"]});
}

// A row for `setAwardData`, which distinguishes fewer kinds of items than `fullRow`.
RewardRow plainRow(const Item& item, const Json& grant) {
    // Tested before the kinds, so an item that became gold is shown as gold whatever it was.
    if (isConvertedToGold(grant)) return goldRow(grant);
    const double num = grant["num"].number();
    switch (item.itemTpye) {
        case BD::SKIN_FIGHT:
            // The third column of a skin is what it was converted into, not how many were granted.
            // It is 0 for a skin that the player keeps.
            return Json::list({TM::SKIN_TYPE, item.id, convertedAmount(grant)});
        case BD::SKIN_KILL:
            return Json::list({TM::SKILL_SKIN_TYPE, item.id, convertedAmount(grant)});
        case BD::SKIN_FIGHT_DEBRIS:
        case BD::SKIN_KILL_DEBRIS:
            return Json::list(
                {TM::DEBRIS_TYPE, item.id, num, grant["ownSkin"], grant["afterNum"], grant["comDebrisNeed"]});
        case BD::OTHER:
            return Json::list({TM::PROP_TYPE, item.id, num});
        default:  // a wearable item that the player already had was converted into pieces
            // With `changeId` 9 and `changeNum` 20 the row shows 20 of item 9. Without a
            // conversion it shows the item itself and its `num`.
            if (convertedAmount(grant).number() > 0)
                return Json::list({TM::COMMON_TYPE, grant["changeId"].integer(), convertedAmount(grant)});
            return Json::list({TM::COMMON_TYPE, item.id, num});
    }
}

// Handles the kinds that need a richer row and leaves the rest to `plainRow`, so a kind that is
// added there appears here, too. A fighting skin is in both: here its row carries the id of the
// skin and, in the fourth column, that of the item.
RewardRow fullRow(const Item& item, const Json& grant) {
    if (isConvertedToGold(grant)) return goldRow(grant);
    const double num = grant["num"].number();
    switch (item.itemTpye) {
        case BD::SKIN_FIGHT:
        case BD::SKIN_IN:
            return Json::list({TM::SKIN_TYPE, skinOf(item), convertedAmount(grant), item.id});
        case BD::PENDANT_DEBRIS:
            return Json::list(
                {TM::DEBRIS_TYPE, item.id, num, grant["ownSkin"], grant["afterNum"], grant["comDebrisNeed"]});
        case BD::SELF_SELECTED_BOX:
            return Json::list({TM::PROP_TYPE, item.id, num});
        case BD::SKIN_IN_AWAKEN_STONE:
            return Json::list({TM::LONG_ACTCOIN, item.id, num});
        case BD::COIN_IN:
            return Json::list({item.id == TM::ID_TIME_COIN ? TM::TIME_ACTCOIN : TM::CAIZUAN_ACTCOIN, item.id, num});
        default:
            return plainRow(item, grant);
    }
}

void doubleRow(RewardRow& row, const Json& filter) {
    // Money has two columns, kind and amount; the other rows have kind, id and amount. The column
    // before the amount is compared with the filter, so an exempt entry means a kind for money and
    // an id for goods. For example, `PROP_TYPE`, 7, 3 becomes 6 pieces, unless the filter contains
    // 7.
    const int amountColumn = row.size() > 2 ? 2 : 1;
    for (const Json& exempt : filter) {
        if (exempt.integer() == row[amountColumn - 1].integer()) return;
    }
    row.item(amountColumn) = row[amountColumn].number() * 2;
}
}  // namespace

namespace AM {
bool showCommonAward(const Json& data, AwardPara para) { return creditCommonAward(data, std::move(para))(); }

std::function<bool()> creditCommonAward(const Json& data, AwardPara para) {
    std::vector<RewardRow> rows;
    auto creditMoney = [&](const char* field, void (*add)(PD::Count, bool), TM::RewardKind kind) {
        const double amount = data[field].number();
        // An amount of zero or less is neither credited nor shown.
        if (amount <= 0) return;
        add(amount, true);
        rows.push_back(Json::list({kind, amount}));
    };
    creditMoney("gold", PD::setCoin, TM::HEART_COIN);
    creditMoney("diamonds", PD::setDiamond, TM::HEART_DIAMOND);
    creditMoney("coin", PD::setActCoin, TM::HEART_ACTCOIN);

    bool hasChest = false;
    for (const Json& grant : data["prop"]) {
        const Item* item = GD::items[grant["id"].integer()];
        // An item that the phone's tables don't know is skipped: no credit and no row.
        if (!item) continue;
        if (isConvertedToGold(grant)) credit(TM::ID_GOLD, convertedAmount(grant).number());
        else credit(item->id, grant["num"].number());
        // The skin that the screen has shown itself was credited above; only its row is left out.
        if (item->id != para.alreadyShownSkin) rows.push_back(fullRow(*item, grant));
        hasChest |= item->itemTpye == BD::SELF_SELECTED_BOX;
    }
    // Must stay above the return for hidden rewards, so that the dress value is handed over even
    // if no popup follows. The same holds for the request below.
    auto showDress = UpDressMg::storeAndShowLater(data["dressInfo"], std::move(para.allEndCallback));
    reqSkintipsInfo();
    // Returns a function that does nothing, not an empty one, so callers can run the result
    // without a test.
    if (para.hidden || data["hidePanel"].flag()) return [] { return false; };

    // Comes after the crediting and changes the rows alone: what was added to the account stays as
    // the server's record gave it.
    if (data["showDouble"].flag()) {
        for (RewardRow& row : rows) doubleRow(row, data["filterDouble"]);
    }
    // Runs the caller's callback first and then the popups about the dress value, which is why
    // `allEndCallback` is a separate one.
    auto closed = [callback = std::move(para.callback), showDress = std::move(showDress)] {
        if (callback) callback();
        showDress();
    };
    if (data["style"].integer() == 2) {
        return [=] {
            RewardMg::showNewSkin(rows, [closed](std::optional<bool>) { closed(); });
            return true;
        };
    }
    // Everything that the popup needs from `data` is read now. The returned function may run long
    // after the reply has gone, so it holds copies and must not refer to `data`.
    const RewardPara popup{.frame = para.frame,
                           .callback = closed,
                           .tipStr = para.tipStr,
                           .addBtnData = para.addBtnData,
                           .hasChest = hasChest && !para.chestsByMail,
                           .chestsByMail = para.chestsByMail,
                           .gotoFaimily = data["gotoFaimily"].flag()};
    return [=] {
        const bool shown = RewardMg::showReward(rows, popup);
        // If no popup has opened in the grid frame, nobody will close it, so the callbacks run
        // here. Without the test of the frame they would run twice for `stage`.
        if (!shown && popup.frame == RewardMg::grid) closed();  // `stage` has called it already
        return shown;
    };
}

void showOverHall(std::function<bool()> show) {
    // The call is scheduled on the hall because the screen that won the prize is closing. Without
    // a hall, or with an empty `show`, nothing happens.
    Node* hall = MainScene::panel(MainScene::hall);
    if (hall && show) hall->after(0, [show = std::move(show)] { show(); });
}

std::vector<RewardItem> rewardItems(const Json& reward) {
    std::vector<RewardItem> goods;
    // Gold and diamonds are left out at zero, while items are listed whatever their `num`. An item
    // that occurs twice keeps two entries.
    if (reward["gold"].number() > 0) goods.push_back({TM::ID_GOLD, reward["gold"]});
    if (reward["diamonds"].number() > 0) goods.push_back({TM::ID_DIAMOND, reward["diamonds"]});
    for (const Json& prop : reward["prop"]) goods.push_back({prop["id"].integer(), prop["num"]});
    return goods;
}

void claimAward(Node* button, const std::string& linkName, Json params, ClaimAwardPara para) {
    // Stands for the screen: once this node is gone, `reload` and `onPopupClosed` are no longer
    // called. A node passed as `alsoDisabled` takes the place of the button here.
    const Weak<Node> screenNode(para.alsoDisabled ? para.alsoDisabled : button);
    auto onPopupClosed = [screenNode, onPopupClosed = para.onPopupClosed] {
        if (onPopupClosed && isValid(screenNode)) onPopupClosed();
    };
    // Doesn't ask whether the screen still exists, because the reward has to be credited anyway.
    // `state` is the scene at the time of the tap; if it has changed when the reply comes, the
    // reward is hidden and `onPopupClosed` doesn't run.
    auto applyReward = [=, state = MainScene::status](const Reply& reply) {
        if (!reply.ok()) return;
        if (para.onGranted) para.onGranted(reply.data());
        showCommonAward(para.award ? para.award(reply.data()) : reply.data(),
                        {.callback = onPopupClosed, .hidden = MainScene::status != state, .frame = para.frame});
    };
    // Chooses one way on: a success with `onSuccess` ends there, without a reload. A refusal goes
    // to `onRefused`, whose result decides about the reload, or else to a toast followed by a
    // reload. A success without `onSuccess` just reloads.
    auto updateScreen = [=](const Reply& reply) {
        if (reply.ok() && para.onSuccess) return para.onSuccess();
        bool shouldReload = true;
        if (!reply.ok() && para.onRefused) shouldReload = para.onRefused(reply);
        else if (!reply.ok()) TipMg::showTip(reply.message());
        if (shouldReload && para.reload && isValid(screenNode)) para.reload();
    };
    Machine::claim(button, linkName, std::move(params),
                   {.apply = applyReward,
                    .show = updateScreen,
                    .withAnimi = para.withAnimi,
                    .alsoDisabled = para.alsoDisabled,
                    .callerReloads = bool(para.reload),
                    .adPlacement = para.adPlacement,
                    .onAdWatched = para.onAdWatched});
}

void showCommonAward2(const Json& items, AwardPara para, bool gotoFaimily) {
    // An empty list opens nothing, and the callbacks in `para` don't run either.
    if (items.size() == 0) return;
    double gold = 0, diamonds = 0;
    Json props = Json::list();
    for (const Json& item : items) {
        const int64_t id = item["itemId"].integer();
        const double num = item["itemNum"].number();
        // Gold and diamonds are summed up, because the reward record has one field for each:
        // entries of 100 and 50 gold become one row of 150. Other items keep one row per entry.
        if (id == TM::ID_GOLD) gold += num;
        else if (id == TM::ID_DIAMOND) diamonds += num;
        else props.push({{"id", id}, {"num", num}});
    }
    showCommonAward({{"gold", gold}, {"diamonds", diamonds}, {"prop", props}, {"gotoFaimily", gotoFaimily}},
                    std::move(para));
    BD::scheduleReload();  // a recent reload of the bag may have counted these items already
}

std::vector<RewardRow> setAwardData(const Json& data, bool isUpdata) {
    const double gold = data["gold"].number(), diamonds = data["diamonds"].number();
    // These two rows are there even at zero, diamonds first, unlike those of `creditCommonAward`.
    // The items follow from the third row on.
    std::vector<RewardRow> rows{Json::list({TM::HEART_DIAMOND, diamonds}), Json::list({TM::HEART_COIN, gold})};
    if (isUpdata) {
        PD::setCoin(gold, true);
        PD::setDiamond(diamonds, true);
    }
    for (const Json& grant : data["prop"]) {
        const Item* item = GD::items[grant["id"].integer()];
        if (!item) continue;
        rows.push_back(plainRow(*item, grant));
        if (!isUpdata) continue;
        if (isConvertedToGold(grant)) credit(TM::ID_GOLD, convertedAmount(grant).number());
        if (item->id == TM::ID_REVIVECARD || item->id == TM::ID_TICKET) credit(item->id, grant["num"].number());
    }
    return rows;
}
}  // namespace AM

/*
 * Sends share requests and runs the pulsing share button. showShareByType looks up the mode's row
 * in mode_share, hides the box unless sharing is on, and otherwise starts the pulse and sets up
 * the tap. A tap is recorded and then sends the card through reqShare. The card is built at that
 * moment, so it shows the player's current name, picture and rank.
 */
#include "src/features/friends/ShareButton.h"

#include "engine/scene/Action.h"
#include "engine/scene/Node.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/start/Switches.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/Honor.h"
#include "src/player/User.h"

namespace {
constexpr double kPulseSeconds = 0.5, kPulseScale = 1.1;
constexpr const char* kTierIcons = "/tierIcon/";  // on the resource host

Json merged(Json record, const Json& extra) {
    // `extra` wins over fields of the same name. On a tap, addData is merged into the card and the
    // card into the request, so a field named `q` there would replace the share code as well.
    for (const auto& [name, value] : extra.members()) record.set(name, value);
    return record;
}

// The card that friends see.
Json cardOf(const PD::ShareButton& para) {
    const HonorTier& tier = PD::getHonorInfoById(PD::getRankId());
    return merged({{"headerUrl", PD::user.headUrl},
                   {"nickName", PD::user.nick},
                   {"tierIconUrl", PD::tierIconUrl(tier)},
                   {"tier", tier.name},
                   {"bgImageUrl", PD::getShareBackgroundImageUrl(para.gameType)["background"]},
                   {"Gametype", int(PM.fightMode)}},
                  para.addData);
}
}  // namespace

void AM::reqShare(Share::Codes codes, const std::string& actentryid, const std::string& shareType, const Json& addData,
                  std::function<void(const Reply&)> callback) {
    const Json share{{"f", codes.f}, {"q", codes.q}, {"actentryid", actentryid}, {"shareType", shareType}};
    Machine::requestMsg("share", merged(share, addData), std::move(callback), {.withAnimi = false});
}

namespace PD {
std::string tierIconUrl(const HonorTier& tier) { return SET::host + kTierIcons + tier.icon_name; }

Json getShareBackgroundImageUrl(int gameType) {
    // The table holds the type as text, so 22 is looked up as "22". The first matching row wins.
    for (const Json& row : mode_share) {
        if (row["type"].text() == std::to_string(gameType)) return row;
    }
    return Json::object();
}

void showShareByType(ShareButton para) {
    Node* box = para.inviteBtn;
    if (!box) return;
    AM::setPos(box, {1, 1});
    // A mode without a row yields an empty object, whose status isn't "1", so its button is hidden
    // too.
    const bool on = getShareBackgroundImageUrl(para.gameType)["status"].text() == "1";
    box->setVisible(on);
    if (!on) return;
    if (auto prize = AM::getNode(box, "Image_prize_bg")) prize->setVisible(false);  // may be absent
    // Without this, a repeated call would lay a second pulse over the running one.
    box->stopActions();
    box->run(Act::forever(Act::sequence({Act::scaleTo(kPulseSeconds, kPulseScale), Act::scaleTo(kPulseSeconds, 1)})));
    auto button = AM::getNode(box, "Button_share");  // may be absent
    if (!button) return;
    // The handler owns `para`, because the parameter is gone by the time of a tap.
    button->onClick([para = std::move(para)] {
        AM::playSound(TM::CLICK_BUT);
        Machine::uploadDot(para.actentryid2, GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_CLICK);
        AM::reqShare(para.codes, para.actentryid, para.shareType, cardOf(para));
    });
}
}  // namespace PD

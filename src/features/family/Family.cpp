/*
 * Keeps the player's family id together with the polling of the season, turns badge data into
 * names of pictures and opens the family screens. The id arrives with the login data.
 * setOwnFamilyId() stores it and starts or stops the timer, so writing `user.familyId` directly
 * would leave the timer in the wrong state. A badge passes through two steps, from the server's
 * form to three row ids and from these to pictures.
 */
#include "src/features/family/Family.h"

#include "engine/scene/Events.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace GD {
Table<PlainRow> FamilyInfo("FamilyInfo"), Attribute("Attribute");
}

namespace {
constexpr double kPollSeconds = 120;
int pollTimer = 0;

PD::LoginPart part("familyId", [](const Json& data) { PD::setOwnFamilyId(data["familyId"].text()); });

void askSeason() {
    Machine::requestMsg("familySession", {}, [](const Reply& reply) {
        // After a failed request the previous season stays in place until a later poll succeeds.
        if (!reply.ok()) return;
        PD::user.seasonSwitch = reply.data()["switch"].flag();
        PD::user.season_startTime = reply.data()["startTime"].integer();
        PD::user.season_endTime = reply.data()["endTime"].integer();
    });
}

// Accepts a word or a number: "ICON_FRAME" gives 1, and so does the number 1. Something unreadable
// gives -1, which the caller drops.
int typeOf(const Json& type) {
    const std::string word = type.text();
    if (word == "ICON") return FM::StyleType::ICON;
    if (word == "ICON_FRAME") return FM::StyleType::ICON_FRAME;
    if (word == "BOTTOM_COLOR") return FM::StyleType::BOTTOM_COLOR;
    return int(type.integer(-1));
}
}  // namespace

namespace PD {
void setOwnFamilyId(const std::string& id) {
    user.familyId = id;
    FM::reqfamilySession(id);
}
const std::string& getOwnFamilyId() { return user.familyId; }
bool ownFamily() { return !user.familyId.empty(); }
}  // namespace PD

namespace FM {
StyleIds getFamilyStyleById(const Json& styles) {
    // Starts with zeros, so a layer that isn't sent stays empty: {"1": 205} gives {0, 205, 0}.
    StyleIds ids{};
    auto take = [&ids](int type, const Json& id) {
        // Types outside the three layers are skipped, because they would write past the array.
        if (type >= 0 && type < int(ids.size())) ids[size_t(type)] = int(id.integer());
    };
    if (styles.isList()) {
        for (const Json& one : styles) take(typeOf(one["type"]), one["val"]);
    } else {
        for (const auto& [type, id] : styles.members()) take(typeOf(type), id);
    }
    return ids;
}

Style getFamilyStyle(const StyleIds& ids) {
    auto picture = [&ids](int type) {
        const PlainRow* row = GD::FamilyInfo[ids[size_t(type)]];
        // An id without a row gives an empty name, which stands for no layer.
        return row ? (*row)["matchTime"].text() : "";
    };
    return {picture(StyleType::ICON), picture(StyleType::ICON_FRAME), picture(StyleType::BOTTOM_COLOR)};
}

bool familyLocked() {
    if (PD::getFuncState(PD::funcEnums::FAMILY) != PD::funcLockStateEnums::Locked) return false;
    TipMg::showTip(PD::getFuncLockTip(PD::funcEnums::FAMILY));
    return true;
}

BaseGame* tryOpenFamily(const OpenPara& para) {
    using State = PD::funcLockStateEnums;
    if (familyLocked()) return nullptr;
    // The first visit is marked as done even if the player has no family and just sees the list.
    if (PD::getFuncState(PD::funcEnums::FAMILY) == State::FirstIn) PD::setFuncState(PD::funcEnums::FAMILY, State::End);
    const Json told{{"fromHall", para.fromHall}, {"fromFinishPanel", para.fromFinishPanel}};
    if (!PD::ownFamily()) return Panels::open("ApplyFamilyPanel", told);
    // An open family panel isn't opened twice. The event lets it continue its guide, and the null
    // returned below is no failure.
    if (!Panels::layer()->child(kFamilyPanel)) return Panels::open(kFamilyPanel, told);
    Events::dispatch(CHECK_FAMILY_GUIDE);
    return nullptr;
}

void popUp(const char* panel, const Json& para) {
    if (Ref<BaseGame> popup = Panels::create(panel, para)) MainScene::root()->addChild(popup, TM::tier::tip);
}
void showTips(const std::string& text) { popUp("FamilyTipsPanel", {{"text", text}}); }

void reqfamilySession(const std::string& familyId) {
    Node* root = MainScene::root();
    if (!root) return;
    // Cancelling first leaves one timer at most, also when the player changes from one family to
    // another.
    root->cancel(pollTimer);
    pollTimer = familyId.empty() ? 0 : root->every(kPollSeconds, [](double) { askSeason(); });
}
}  // namespace FM

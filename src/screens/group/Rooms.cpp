#include "src/screens/group/Rooms.h"

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/requests/Reports.h"
#include "src/player/Honor.h"
#include "src/player/User.h"

namespace {
// If the screen of the player's room has closed, the hall enters the match.
std::string awaitedModel;  // the model of the match that the player is waiting for; empty: none
bool isLoggedIn = false;   // whether the game server has answered the login on this connection
}  // namespace

namespace Rooms {
const Model ranked{PD::form_team_model::rank, fightMode_team, false},
    blackHole{PD::form_team_model::devour, fightMode_devour, true};

const Model& modelOf(std::string_view name) { return name == blackHole.name ? blackHole : ranked; }

int ownTier(const Model& model) { return model.blackHole ? int(PD::getDevourRankId()) : PD::getRankId(); }

AM::Tier tier(const Model& model, int64_t id) {
    AM::Tier found;
    if (model.blackHole) {
        if (const PlainRow* row = GD::hd_rank[id]) {
            found.icon = int((*row)["icon"].integer());
            found.name = (*row)["name"].text();
        }
    } else if (const HonorTier& row = PD::getHonorInfoById(int(id)); row.id == id) {
        found.icon = row.icon;
        found.name = row.name;
    }
    return found;
}

Json ownRecord(const Model& model) {
    return {{"accid", PD::user.accid},
            {"skinId", PD::user.skinID},
            {"killSkinId", PD::user.fightSkin},
            {"nickname", PD::user.nick},
            {"headUrl", PD::user.headUrl},
            {"rankId", ownTier(model)},
            {"extraInfo", PD::getSelfExtraInfo()}};
}

void joinOwnTeam(const Model& model) { PD::addTeamUser(TeamUser(ownRecord(model)), true); }

void send(int message, const Json& body, const char* tip) {
    if (message == Messages::CancleMatching || message == Messages::LeaveTeam) PD::endedSearchOf = PD::user.accid;
    // If the connection is lost, and this message with it, the server continues the last search of the same mode.
    if (message == Messages::Matching && body["gameModel"].text(PD::form_team_model::rank) == awaitedModel)
        PD::endedSearchOf.clear();
    SocketClient::sendData({.key = message, .value = body, .tip = tip, .noLoad = true});
}

Json matchingFields(const Model& model) {
    Json fields{{"skinId", PD::user.skinID}, {"killSkinId", PD::user.fightSkin}, {"rankId", ownTier(model)}};
    if (model.blackHole) fields.set("gameModel", model.name);
    return fields;
}

void storeMatch(const Json& created, FightMode mode, MatchSource from) {
    PD::setRoomID(created["roomId"].integer());
    if (created["mapId"].exists()) PD::setMap(created["mapId"].integer());
    PD::setVer(int(created["ver"].integer()));
    if (created["battle"].exists()) PD::setUserList(created["battle"]);
    PD::setMatchState(PD::MatchState::playing);
    PM.fightMode = mode;
    PM.serverPortFight = {created["fightroomip"].text(), int(created["fightroomport"].integer())};
    AM::reportConnectSocketInfo(
        AM::ConnectReport::fight,
        {{"ip", PM.serverPortFight.ip}, {"port", PM.serverPortFight.port}, {"record", int(from)}}, false);
}

void enterMatch(const Json& created, FightMode mode) {
    storeMatch(created, mode, MatchSource::room);
    MainScene::switchLater(MainScene::skip);
}

void ignoreAwaitedMatch() { awaitedModel.clear(); }

void forgetConfiguration() {
    for (auto& [type, loaded] : PM.fight_DevConf) loaded = false;
}

bool isIdle(const Event& login) { return readMessage(login)["state"].integer() == PD::MatchState::idle; }

Json readMessage(const Event& event) { return event.value.isText() ? Json::parse(event.value.text()) : event.value; }
}  // namespace Rooms

namespace {
void onRoomCreated(const Json& room) {
    const std::string awaited = std::exchange(awaitedModel, "");
    if (awaited.empty()) return;
    MainScene::root()->after(0, [room, awaited] {
        if (MainScene::status != MainScene::hall || PD::user.matchstate == PD::MatchState::playing) return;
        const Rooms::Model& model = Rooms::modelOf(awaited);
        PM.intoGroup = true;
        if (model.blackHole) Rooms::forgetConfiguration();
        Rooms::enterMatch(room, model.fightMode);
    });
}

// The server continues a search after a lost connection. If the player has ended it meanwhile, tells the server so.
void cancelEndedSearch(const Json& login) {
    isLoggedIn = true;
    if (login["state"].integer() != PD::MatchState::matching) PD::endedSearchOf.clear();
    if (PD::endedSearchOf != PD::user.accid) return;
    const Rooms::Model& model = Rooms::modelOf(awaitedModel);
    Rooms::send(Messages::CancleMatching, {{"rankId", Rooms::ownTier(model)}, {"gameModel", model.name}}, "取消匹配");
}

// Usually, the server has ended the player's search before. But at a login, it removes the player from the team of the
// lost connection, and continues the search.
void onLeftTeam(const Json& message) {
    if (isLoggedIn && message["accid"] == PD::user.accid) PD::endedSearchOf.clear();
}

constexpr int kAnyOrder = 100;  // order of OnGameConnected; any will do
MainAssist::OnGameConnected awaitLogin(kAnyOrder, [] { isLoggedIn = false; });

MainAssist::Service service("Rooms", [] {
    registerHandlers({{Messages::Matching,
                       [](const Json& message) {
                           if (!message["isMatching"].flag()) return;
                           PD::setMatchState(PD::MatchState::matching);
                           PD::endedSearchOf.clear();
                           awaitedModel = message["gameModel"].text(PD::form_team_model::rank);
                       }},
                      {Messages::CancleMatching,
                       [](const Json&) {
                           if (PD::user.matchstate == PD::MatchState::matching) PD::setMatchState(PD::MatchState::idle);
                           PD::endedSearchOf.clear();
                       }},
                      {Messages::LeaveTeam, onLeftTeam},
                      {Messages::LoginIn, cancelEndedSearch},
                      {Messages::CreateRoom, onRoomCreated}});
});
}  // namespace

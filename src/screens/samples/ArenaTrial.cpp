// Starts a match without the server and without rewards, for work on the arena:
//
//     open Arena {"fightModel": 4}
//
// Any field of the start command can be given. With "newPlayer": true, a button continues the guide.

#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/windows/Panels.h"

namespace {
class ArenaTrial : public BaseGame {
public:
    explicit ArenaTrial(Json start) : start_(std::move(start)) {}

    void onEnter() override {
        load("gallery/arena.csb");
        setName("FightPanel");
        onTap("btn_revive", [] { Events::dispatch(TM::UPDATE_FUHUO); });
        onTap("btn_next", [] { native().call(NativeCommand::guideNextStep, ""); });
        setVisible("btn_next", start_["newPlayer"].flag());
        onTap("btn_again", [this] { begin(); });
        onTap("btn_close", [this] { close(); });
        begin();
    }

private:
    void begin() {
        Json start = {{"fightModel", int(fightMode_dj)}, {"skinID", 1}, {"nick", "我"}, {"fuhuoTimes", 99}};
        for (const auto& [name, value] : start_.members()) start.set(name, value);
        native().call(NativeCommand::enterFight, start.dump());
        native().call(NativeCommand::DbpRankFinish, "");
        view()->setOrder(1);
    }

    Json start_;
};

Panels::Entry arena("Arena", [](const Json& para) { return make<ArenaTrial>(para); });
}  // namespace

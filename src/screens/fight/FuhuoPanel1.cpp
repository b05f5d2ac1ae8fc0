// The revive offer of a ranked team match: a tap anywhere revives the snake. The new player's guide shows it, too, and
// then handles the revival itself.

#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/fight/Texts.h"

namespace {
constexpr int kGuidePage = 1200607, kTeamRevive = 4, kFree = 1;
constexpr double kTapGapSeconds = 0.5;

class FuhuoPanel1 : public BaseGame {
public:
    explicit FuhuoPanel1(const Json& offer) : offer_(offer) { PM.inAdState = false; }

    void onEnter() override {
        load("finish/revive1/revivePanel1.csb");
        const bool own = offer_["isOwn"].flag();
        setVisible("text_own", own);
        setVisible("row_killer", !own);
        // `killName` holds whatever text belongs in the visible row. For a death by the player's
        // own fault in the guide, doGuideFuhuo() puts a hint there.
        setText(own ? "text_own" : "text_killer", offer_["killName"].text());
        setText("text_len", offer_["len"].text());
        setText("text_tip", inGuide() ? LG::fuhuoData::tip : "");
        if (inGuide()) Machine::trackPage(kGuidePage, GPD::TYPE_SHOW);
        // The whole screen and the button do the same thing, with a gap of half a second between
        // accepted taps.
        for (const char* tapArea : {"touch", "btn_revive"})
            onTap(
                tapArea, [this] { revive(); }, kTapGapSeconds);
    }

private:
    bool inGuide() const { return offer_["guide"].flag(); }

    void revive() {
        // In the guide, only the event goes out, and its receiver carries out the revival. Sending
        // the messages below as well would ask for a second one.
        if (inGuide()) {
            Machine::trackPage(kGuidePage, GPD::TYPE_CLICK);
            Events::dispatch(TM::UPDATE_FUHUO);
        } else {
            // The arena learns the kind of revival, with no extra attributes, before the server is
            // asked for it.
            native().call(NativeCommand::updateEndlessFuhuoAdd,
                          Json{{"fuhuoAttr", Json::object()}, {"fuhuoType", kTeamRevive}}.dump());
            SocketClient::sendData({.key = Messages::BattleResurrection, .value = {{"type", kFree}}, .noLoad = true});
        }
        // Closes at once in both cases, without waiting for a reply.
        close();
    }

    Json offer_;
};

Panels::Entry entry("FuhuoPanel1", [](const Json& offer) { return make<FuhuoPanel1>(offer); });
}  // namespace

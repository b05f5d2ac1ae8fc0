#pragma once
// Starts matches for the native layer. Passes them the game's commands and the server's messages, and their notices to
// the game.

#include "engine/base/Ref.h"
#include "engine/io/Json.h"
#include "native/Arena.h"

class ArenaView;
namespace arena {
class Match;
}

class NativeArena : public Arena {
public:
    explicit NativeArena(ArenaHost& host) : host_(host) {}

    bool command(int id, const std::string& text) override;
    void onRoomCreated(const std::string& room) override;
    bool handleMessage(int id, const std::string& body) override;

    // Executes a command of a play script or a test. Returns false if there is no match or no such command.
    //   die [{"killer": "name"}]
    //   finish [fields of the result]
    //   done              completes the guide's task
    //   auto [false]      lets the computer steer, or the player again
    bool runTestCommand(const std::string& command, const Json& args = {});
    // Has the server execute a command in a match that it leads.
    std::function<bool(const std::string& command)> runRoomTestCommand;

private:
    void enterFight(Json start);
    // Sends a notice to the game, unless the view has been removed by then.
    void notify(const Weak<ArenaView>& view, int key, const Json& value);
    arena::Match* match() const;

    ArenaHost& host_;
    Weak<ArenaView> view_;
    Json room_;  // the latest one, as the server has described it
};

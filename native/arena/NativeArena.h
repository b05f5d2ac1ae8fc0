#pragma once
// The arena as the native layer's commands reach it: it starts matches, hands on what the game
// says, and speaks for them.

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

    // What a play script or a test lets happen in the running match:
    //   die [{"killer": "name"}]   finish [fields of the report]   done (the guide's task)   auto [false] (steers
    //   itself)
    // False: there is no match, or no such word.
    bool runTestCommand(const std::string& word, const Json& with = {});
    std::function<bool(const std::string& word)>
        runRoomTestCommand;  // the same word, for a match that the server leads

private:
    void enterFight(Json start);
    arena::Match* match() const;

    ArenaHost& host_;
    Weak<ArenaView> view_;
    Json room_;
};

#pragma once
// The functions of the game that a new player unlocks one after another. The player's account holds the state of each
// function's lock. The server decides when a function unlocks, whatever a game reports.

#include <string>

#include "server/LocalServer.h"

// The numbers of the functions in messages, accounts and economy.json.
namespace FunctionId {
enum : int {
    endless = 1,
    rankedTeams,
    survival,
    farm,
    firstRecharge,
    signIn,
    pass,
    vip,
    carnival,
    wishPool,
    skinHouse,
    sevenDays,
    moonPalace,
    soulSnake,
    blindBoxes,
    starWelfare,
    activityCentre,
    rankBoards,
    divination,
    treasureHunt,
    firstSkin,
    melee,
    pipe,
    domination,
    userCentre,
    family,
    blackHole,
    classic,
};
}

enum class LockState {
    locked,
    unlocked,    // the hall hasn't introduced the function yet
    introduced,  // by the hall
    visited,     // the current game skips this state
    open,        // for good; the black hole gets here by its guide match
};

// Returns the state that the account stores. Without a lock, a function is open. Accounts of experienced players and
// old accounts have no locks.
LockState lockStateOf(const Json& account, int function);
// Returns true if the function is unlocked, or will be as soon as the game asks for its state.
bool isUnlocked(const Json& account, int function);
// Returns the text that tells the player how to unlock a function. "" if it can be unlocked now.
std::string unlockHint(const Json& account, int function);

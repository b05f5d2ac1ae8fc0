#pragma once
// Sends mail from the game to a player. `goods` may be empty.

#include <string>

#include "server/Money.h"

void sendMail(Call& call, const std::string& title, const std::string& content, const Goods& goods);
// Sends mail, too. If the player has an unclaimed mail with the same title, the new mail replaces it and also contains
// its goods.
void addToMail(Call& call, const std::string& title, const std::string& content, const Goods& goods);

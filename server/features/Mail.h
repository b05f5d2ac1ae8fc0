#pragma once
// Sends mail from the game to a player. `goods` may be empty.

#include <string>

#include "server/Money.h"

void sendMail(Call& call, const std::string& title, const std::string& content, const Goods& goods);
// Adds the goods to an unclaimed mail with the same title, if there is one. and again.
void addToMail(Call& call, const std::string& title, const std::string& content, const Goods& goods);

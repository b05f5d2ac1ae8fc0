#pragma once
// A letter with goods in it, from the game to a player.

#include <string>

#include "server/Money.h"

void sendMail(Call& call, const std::string& title, const std::string& content, const Goods& goods);
// What comes again and again gathers in one letter, until it is claimed.
void addToMail(Call& call, const std::string& title, const std::string& content, const Goods& goods);

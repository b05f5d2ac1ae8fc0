#pragma once
// The native bridge calls these functions when a connection to a server has been made, and when it has been lost.

void connectSuccess();
void connectChatSuccess();
void connectFightSuccess();
void resetConnect();
void resetChatConnect();
void resetFightConnect();

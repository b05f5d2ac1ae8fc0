#pragma once
// The native bridge calls the first three functions when a connection to a server has been made, and the others when it
// has been lost.

void connectSuccess();
void connectChatSuccess();
void connectFightSuccess();
void resetConnect();
void resetChatConnect();
void resetFightConnect();

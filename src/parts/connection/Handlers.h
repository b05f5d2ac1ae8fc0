#pragma once
// What happens when a connection stands, and when it is lost. Called by the native bridge.

void connectSuccess();
void connectChatSuccess();
void connectFightSuccess();
void resetConnect();
void resetChatConnect();
void resetFightConnect();

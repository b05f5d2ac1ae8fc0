#pragma once
// Functions that the native layer calls in the game: notices, queries and socket messages.

#include <cstdint>
#include <string>

void onNativeEvent(int key, const std::string& value);
int64_t onNativeQueryInt(int key, const std::string& value);
std::string onNativeQueryText(int key, const std::string& value);
void onNativeNet(int key, int messageId, const std::string& text);
void onNativeNetBuffer(int messageId, const std::string& bytes);

void bindNativeBridge();

#pragma once
// Stores what the reply to "checkIsRelease" says about the phone: its settings, and the sales channel of the build.

#include "engine/io/Json.h"

void applyPhoneSettings(const Json& reply);
void applySalesChannel(const Json& reply);

// The desktop has no phone. Developers can play there with a test account.
bool isDesktop();
bool usesTestAccount();
void readTestAccount();  // from a local file, if it exists

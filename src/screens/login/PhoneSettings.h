#pragma once
// What the release check tells of the phone: its settings, and the sales channel that its build is made for.

#include "engine/io/Json.h"

void applyPhoneSettings(const Json& known);
void applySalesChannel(const Json& known);

// The desktop kind has no phone; it may play with a developer's test account.
bool isDesktop();
bool usesTestAccount();
void readTestAccount();  // from a local file, if there is one

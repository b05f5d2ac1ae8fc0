#pragma once
// The test log, on the screen: emptied at each login.

namespace AM {
void clearTestLog();
void showTestLog();
}  // namespace AM

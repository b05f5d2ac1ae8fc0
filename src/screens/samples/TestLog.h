#pragma once
// Shows a log for testers on the screen. Each login clears the log. Nothing writes to it at present.

namespace AM {
void clearTestLog();
void showTestLog();
}  // namespace AM

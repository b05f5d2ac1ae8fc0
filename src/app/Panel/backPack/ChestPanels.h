#pragma once
// Opening a chest of the bag: how many, and for some chests, what to take. The contents are booked when the answer
// comes, whatever screen is open then.

#include <cstdint>

// Shows the chest and what may be in it, above the screen that is open.
void openChest(int64_t itemId);

#pragma once
// Where a task or a reward stands, as most lists of the server number it.

enum ClaimState { unmet, claimed, claimable };

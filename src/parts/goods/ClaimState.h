#pragma once
// State of a task or a reward, with the numbers that most of the server's lists use.

enum ClaimState { unmet, claimed, claimable };

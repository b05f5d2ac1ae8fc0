#pragma once
// One row of a reward: a kind (TM::HEART_COIN ... TM::FAMILY_COIN), then the ids and counts that belong to it.

#include "engine/io/Json.h"

using RewardRow = Json;  // a list

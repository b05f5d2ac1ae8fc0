#pragma once
// A reward as a list: its kind (TM::HEART_COIN ... TM::FAMILY_COIN), then the ids and numbers that this kind needs.

#include "engine/io/Json.h"

using RewardRow = Json;

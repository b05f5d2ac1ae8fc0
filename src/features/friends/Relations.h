#pragma once
// Stores requests of other players to begin or end a relation. The relations tab and its request box share the two
// lists.

#include <optional>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
enum RelationRequest : int { toBegin = 1, toEnd };
using RelationRequests = std::optional<std::vector<Json>>;  // empty before the first reply
inline RelationRequests relationRequests[2];                // at index RelationRequest - 1
}  // namespace PD

namespace AM {
// Loads the list, dispatches UPDATE_SJ_APPLYLIST and updates the red dots.
void getRelationRequests(PD::RelationRequest type);
}  // namespace AM

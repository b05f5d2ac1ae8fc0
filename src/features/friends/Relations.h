#pragma once
// PD: who asks the player for a relation, or to end one. The relations tab and its request box share the two lists.

#include <optional>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
enum RelationRequest : int { toBegin = 1, toEnd };
using RelationRequests = std::optional<std::vector<Json>>;  // none before the first answer
inline RelationRequests relationRequests[2];                // by RelationRequest, from 1
}  // namespace PD

namespace AM {
// UPDATE_SJ_APPLYLIST tells that the list has come, and the red dots follow.
void getRelationRequests(PD::RelationRequest type);
}  // namespace AM

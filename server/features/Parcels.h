#pragma once
// Orders of the carnival's shop for goods that are delivered to an address. This server only simulates the delivery,
// and tells the players so. An order can be changed for two hours and arrives after two days. Without a confirmation,
// it closes after ten days.

#include "server/LocalServer.h"

// Copies the delivery address from a request to the order. Returns false and changes nothing if a field is missing or
// invalid.
bool copyAddress(Json& order, const Json& params);
// Returns the page of a list that the request asks for, as a reply. `rows`: the oldest first. The reply begins with the
// latest.
Json pageOf(Call& call, const Json& rows, int64_t rowsPerPage);

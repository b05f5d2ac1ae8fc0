/*
 * Dumps an existing value as text and writes a missing one as "nothing".
 */
#include "tests/printed.h"

#include <ostream>

#include "engine/io/Json.h"

void PrintTo(const Json& json, std::ostream* out) { *out << (json.exists() ? json.dump() : "nothing"); }

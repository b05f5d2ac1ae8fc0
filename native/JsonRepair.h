#pragma once
// What real servers send as JSON, and what a JSON reader accepts: the small step between the two.

#include <string>

// Valid JSON comes back unchanged. Otherwise mended: line breaks and other control characters inside texts, wrong
// escapes, single quotes, commas before a closing bracket, signs before and after the value. What cannot be mended
// comes back as it was.
std::string repairedJson(const std::string& reply);

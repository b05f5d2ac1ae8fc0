#pragma once
// A line whose number stands out: "再抽 3 次，必得稀有奖励".
//
//     showCountedLine(node("tip"), LG::reChouWillGet, 3, {.outline = kPlum});

#include <string>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

class Node;

struct TextWithNumberStyle {
    double size = 26, numberSize = 34;
    Color color{255, 255, 255}, number{255, 226, 122}, outline{30, 36, 80};
    double width = 2.5;     // of the outline
    bool fromLeft = false;  // it begins at the host's left edge; else it stands in its middle
};
// `words` have one "%d", or none. What the host held before goes.
void showTextWithNumber(Node* host, const std::string& words, const Json& number, const TextWithNumberStyle& look = {});

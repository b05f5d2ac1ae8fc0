#pragma once
// Shows a line of text in which a number is highlighted: "再抽 3 次，必得稀有奖励".
//
//     showTextWithNumber(node("tip"), LG::reChouWillGet, 3, {.outlineColor = kPlum});

#include <string>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

class Node;

struct TextWithNumberStyle {
    double size = 26, numberSize = 34;
    Color color{255, 255, 255}, numberColor{255, 226, 122}, outlineColor{30, 36, 80};
    double outlineWidth = 2.5;  // of the outline
    bool fromLeft = false;      // starts at the host's left edge instead of being centred
};
// `words` may contain one "%d" for the number. The host's children are replaced.
void showTextWithNumber(Node* host, const std::string& words, const Json& number, const TextWithNumberStyle& look = {});

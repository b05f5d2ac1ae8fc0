#pragma once
// The looks of the chat: small faces, large expressions, and the bubbles around texts.

#include <string>

#include "engine/base/Geometry.h"
#include "src/base/tables/GameData.h"

// A bubble that players can choose.
struct TalkBox {
    TalkBox(const Json& row, int64_t id);
    int64_t id;
    std::string icon;  // picture with the tail at the left
    Color color;       // of the text
    Rect middle;       // the part of the picture that stretches
    // Space beside the text, at the tail and at the other end, and the text's height above the middle.
    double tailMargin, endMargin, textOffsetY;
};

namespace GD {
extern Table<TalkBox> talkbox;
extern Table<PlainRow> emoji, specialEmoji;  // `icon` names an animation in the files below
}  // namespace GD

inline constexpr const char* kFaceAnimations = "spine/chat/meme_little";
inline constexpr const char* kExpressionAnimations = "spine/chat/meme_big";

const TalkBox* talkBoxOf(int64_t id);  // an unknown id gives the default bubble

// Positions inside a bubble, from its left edge. The player's own bubbles are mirrored: their tail is at the right.
struct BubblePlan {
    double width = 0;
    double textX = 0, textRoom = 0;  // where the text begins, and the width that is visible
    double faceX = 0;                // middle of the face beside the text
    bool scrolls = false;            // the text is too long for its room
};
// `faceWidth`: 0 without a face. `limited`: a text that is too long scrolls; otherwise the bubble grows with it.
BubblePlan planBubble(const TalkBox& box, double textWidth, double faceWidth, bool own, bool limited);

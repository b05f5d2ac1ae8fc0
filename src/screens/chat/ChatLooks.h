#pragma once
// How the chat looks: faces, large expressions, and the bubbles that players choose for what they say.

#include <string>

#include "engine/base/Geometry.h"
#include "src/base/tables/GameData.h"

struct TalkBox {
    TalkBox(const Json& row, int64_t id);
    int64_t id;
    std::string icon;            // a picture whose tail is at the left
    Color color;                 // of the text
    Rect middle;                 // the part that stretches
    double before, after, lift;  // space around the text, and how far it stands above the middle
};

namespace GD {
extern Table<TalkBox> talkbox;
extern Table<PlainRow> emoji, specialEmoji;  // `icon`: a clip of the animations below
}  // namespace GD

inline constexpr const char* kFaces = "spine/chat/meme_little";
inline constexpr const char* kExpressions = "spine/chat/meme_big";

const TalkBox* talkBoxOf(int64_t id);  // the usual one where there is none of that id

// Where things stand in a bubble, from its left edge. The player's own are mirrored: their tail is at the right.
struct BubblePlan {
    double width = 0;
    double text = 0, strip = 0;  // where the text begins, and the room that it has
    double face = 0;             // the middle of a face beside it
    bool slides = false;         // the text is too long for its room
};
// `face`: the room that a face takes, 0 without one. `limited`: a longer text slides, else the bubble grows with it.
BubblePlan planBubble(const TalkBox& box, double text, double face, bool own, bool limited);

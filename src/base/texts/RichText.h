#pragma once
// Texts in mixed styles, element by element or from markup (engine/text/RichText.h). White and of size 20 unless they
// say otherwise.
//
//     auto text = AM::addRichText(node("content"), {.width = 300});
//     text->push({.color = kInk, .text = "还差"});
//     text->push({.color = kRed, .text = "3个"});

#include <functional>
#include <optional>
#include <string>

#include "engine/text/RichText.h"

namespace AM {
struct RichPara {
    double width = 0;  // 0: one line
    Vec2 anchor{0, 1};
    Align textHAlignment = Align::left;
    RichText::Wrap wripMode = RichText::Wrap::word;
    double lineSpace = 2.5;
};
CheckedPtr<RichText> addRichText(Node* node, RichPara para = {});

struct RichDefaults {
    double size = 20;
    Color color;
    std::string face;
};
// Bad markup shows as plain text. `openUrl` hears of tapped links; taps elsewhere reach what lies below.
CheckedPtr<RichText> addRichTextWithXml(Node* node, const std::string& contentXml, RichDefaults defaults = {},
                                        std::function<void(const std::string& url)> openUrl = {}, RichPara para = {});
void addRichTextLine(RichText* richText, int lineCount = 1, int id = 1);
}  // namespace AM

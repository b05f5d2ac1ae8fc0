#pragma once
// Texts in mixed styles, with the game's defaults: black on white is set by the caller, white and size 20 otherwise.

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
RichText* addRichText(Node* node, RichPara para = {});

struct RichDefaults {
    double size = 20;
    Color color;
    std::string face;
};
// Bad markup shows as plain text. `openUrl` hears of tapped links; taps elsewhere reach what lies below.
RichText* addRichTextWithXml(Node* node, const std::string& contentXml, RichDefaults defaults = {},
                             std::function<void(const std::string& url)> openUrl = {}, RichPara para = {});
void addRichTextLine(RichText* richText, int lineCount = 1, int id = 1);
}  // namespace AM

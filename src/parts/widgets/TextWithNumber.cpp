/*
 * Builds one line of rich text from up to three pieces, the words before `%d`, the number and the
 * words after it, so that the number can have its own colour and size.
 */
#include "src/parts/widgets/TextWithNumber.h"

#include "src/base/texts/RichText.h"

void showTextWithNumber(Node* host, const std::string& words, const Json& number, const TextWithNumberStyle& look) {
    if (!host) return;
    host->removeChildren();
    RichText* line = AM::addRichText(host, {.anchor = {look.fromLeft ? 0 : 0.5, 0.5}});
    auto add = [&](const std::string& text, Color color, double size) {
        line->push({.color = color,
                    .text = text,
                    .size = size,
                    .flags = RichText::bold | RichText::outline,
                    .outlineColor = look.outlineColor,
                    .outlineWidth = look.outlineWidth});
    };
    const size_t numberAt = words.find("%d");
    add(words.substr(0, numberAt), look.color, look.size);
    // Without `%d`, `substr(0, npos)` has already added all the words, and the number isn't shown.
    // `+ 2` skips the two characters of `%d`.
    if (numberAt != std::string::npos) {
        add(number.text(), look.numberColor, look.numberSize);
        add(words.substr(numberAt + 2), look.color, look.size);
    }
    line->setPosition({look.fromLeft ? 0 : host->width() / 2, host->height() / 2});
}

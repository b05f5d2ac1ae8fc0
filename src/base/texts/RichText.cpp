/*
 * Makes a rich text, sets its box, alignment and wrapping from `para`, and hangs it under a node;
 * the markup version builds on the plain one.
 */
#include "src/base/texts/RichText.h"

namespace AM {
CheckedPtr<RichText> addRichText(Node* node, RichPara para) {
    // addRichTextWithXml passes this null on, so callers of both must expect it.
    if (!node) return nullptr;
    auto text = make<RichText>();
    text->setBox({para.width, 0});
    text->setAnchor(para.anchor);
    text->setAlign(para.textHAlignment);
    text->setLineGap(para.lineSpace);
    text->setWrap(para.wripMode);
    node->addChild(text);
    return text.get();
}

CheckedPtr<RichText> addRichTextWithXml(Node* node, const std::string& contentXml, RichDefaults defaults,
                                        std::function<void(const std::string&)> openUrl, RichPara para) {
    auto text = addRichText(node, para);
    if (!text) return nullptr;
    text->setDefaults(defaults.size, defaults.color, defaults.face);
    text->setMarkup(contentXml);
    if (openUrl) text->onLink(std::move(openUrl));
    return text.get();
}

// Nothing happens for null or a count below 1. All the breaks carry the same tag.
void addRichTextLine(RichText* richText, int lineCount, int id) {
    for (int i = 0; richText && i < lineCount; ++i) {
        richText->push({.kind = RichText::Element::Kind::lineBreak, .tag = id});
    }
}
}  // namespace AM

/*
 * Sets a handler on the field that filters and shortens its text after each change, before
 * `changed` is called.
 */
#include "src/parts/widgets/LimitedField.h"

#include "src/base/texts/Text.h"

void limitField(TextField* field, int width, std::function<void()> changed) {
    if (!field) return;
    field->onEvent([field, width, changed = std::move(changed)](TextField::Event event) {
        if (event != TextField::Event::changed) return;
        // Text that already fits isn't set again.
        if (const std::string allowed = AM::fmtStrByte(field->text(), width, true); allowed != field->text())
            field->setText(allowed);
        if (changed) changed();
    });
}

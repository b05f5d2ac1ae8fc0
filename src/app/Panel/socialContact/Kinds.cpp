/*
 * Turns a record's friendType into a kind and dresses a row in that kind's pictures and score
 * font. show changes only the parts that it finds, so rows of different layouts can use it.
 */
#include "src/app/Panel/socialContact/Kinds.h"

#include "engine/text/LetterText.h"
#include "engine/widgets/Widgets.h"

namespace {
std::string picture(const char* what, int kind, const char* size = "") { return "socialContact_" + std::string(what) + std::to_string(kind) + size + ".png"; }
}  // namespace

// Kinds start at 1, so friendType 0 is kind 1; numbers outside the range end at 1 or kCount, which
// keeps the picture names within the known kinds.
int Kinds::of(const Json& record) { return std::clamp(int(record["friendType"].integer()) + 1, 1, kCount); }
std::string Kinds::iconOf(int kind) { return picture("gxIcon", kind); }

void Kinds::show(const ByName& row, int kind) {
    if (auto icon = row.maybe<Image>("icon")) icon->setPicture(picture("gxIcon", kind, "_2"));
    if (auto name = row.maybe<Image>("kind")) name->setPicture(picture("gxName", kind));
    if (auto badge = row.maybe<Image>("badge")) badge->setPicture(picture("gxLev", kind));
    if (auto score = row.maybe<LetterText>("score")) score->setFont("socialContact/fnt/qinmifu" + std::to_string(kind));
}

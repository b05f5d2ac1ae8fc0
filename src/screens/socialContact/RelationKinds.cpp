/*
 * Turns a relation's kind into picture and font names and fills a row's nodes with them, skipping
 * the nodes that the row lacks.
 */
#include "src/screens/socialContact/RelationKinds.h"

#include "engine/text/BitmapText.h"
#include "engine/widgets/Widgets.h"

namespace {
constexpr double kMaxScoreWidth = 76;  // leaves room for the row's buttons

std::string picture(const char* part, int kind, const char* suffix = "") {
    return "socialContact_" + std::string(part) + std::to_string(kind) + suffix + ".png";
}
}  // namespace

// Clamped so that an unexpected friendType still gives a valid kind: 0 gives 1, 3 gives 4, and 9
// also gives 4.
int RelationKinds::of(const Json& record) { return std::clamp(int(record["friendType"].integer()) + 1, 1, kCount); }
AM::PlayerCard RelationKinds::playerIn(const Json& row) {
    AM::PlayerCard player(row);
    player.dressLv = player.dressLv.value_or(1);
    return player;
}
std::string RelationKinds::iconOf(int kind) { return picture("gxIcon", kind); }

void RelationKinds::show(const ByName& row, int kind, const std::string& score) {
    if (auto icon = row.maybe<Image>("icon")) icon->setPicture(picture("gxIcon", kind, "_2"));
    if (auto name = row.maybe<Image>("kind")) name->setPicture(picture("gxName", kind));
    if (auto badge = row.maybe<Image>("badge")) badge->setPicture(picture("gxLev", kind));
    if (auto scoreText = row.maybe<BitmapText>("score")) {
        scoreText->setFont("socialContact/fnt/qinmifu" + std::to_string(kind));
        if (score.empty()) return;
        // The width is measured after font and text are set: 95 gives a scale of 0.8, while 50
        // stays at 1. The inner max avoids dividing by a zero width.
        scoreText->setText(score);
        scoreText->parent()->setScale(
            // Also makes the heart beside the number smaller.
            std::min(1.0, kMaxScoreWidth / std::max(1.0, scoreText->width())));
    }
}

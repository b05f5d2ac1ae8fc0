#include "src/screens/socialContact/RelationKinds.h"

#include "engine/text/BitmapText.h"
#include "engine/widgets/Widgets.h"

namespace {
constexpr double kScoreWide = 76;  // up to a row's buttons

std::string picture(const char* what, int kind, const char* size = "") {
    return "socialContact_" + std::string(what) + std::to_string(kind) + size + ".png";
}
}  // namespace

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
    if (auto letters = row.maybe<BitmapText>("score")) {
        letters->setFont("socialContact/fnt/qinmifu" + std::to_string(kind));
        if (score.empty()) return;
        letters->setText(score);
        letters->parent()->setScale(
            std::min(1.0, kScoreWide / std::max(1.0, letters->width())));  // with the heart beside them
    }
}

/*
 * Draws the grade of the last heartbeat delay, PD::heart_delay_time. The constructor listens for
 * UPDATE_WIFI and also updates once by itself, so the node is filled in before the first event;
 * `create` puts it into the scene.
 */
#include "src/parts/connection/WifiNode.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/player/User.h"

namespace {
constexpr double kGood = 50, kFair = 100;  // milliseconds
constexpr double kTimeX = 30, kTimeFont = 24;
constexpr double kLongest = 9999;  // a fifth digit would touch the ranking

struct Grade {
    const char* picture;
    Color color;
};
// The limits belong to the middle grade: 49 is good, 50 and 100 are fair, 101 is poor.
Grade gradeOf(double delay) {
    if (delay < kGood) return {"common/wifi_1.png", {0, 255, 0}};
    if (delay <= kFair) return {"common/wifi_2.png", {255, 255, 0}};
    return {"common/wifi_3.png", {255, 0, 0}};
}
}  // namespace

WifiNode::WifiNode(bool showTime) : icon_(add<Image>()) {
    if (showTime) {
        time_ = add<Text>("", kTimeFont);
        time_->setName("txtnode");
        time_->setAnchor({0, 0.5});
        time_->setX(kTimeX);
    }
    Events::listen(this, TM::UPDATE_WIFI, [this](const Event&) { updateWifi(); });
    updateWifi();
}

Ref<WifiNode> WifiNode::create(WifiPara para) {
    Ref<WifiNode> wifi = make<WifiNode>(para.showTime);
    // A placeholder wins over `parent` and `pos`. Its parent and position have to be read before
    // it is removed below.
    Node* parent = para.node ? para.node->parent() : para.parent;
    wifi->setPosition(para.node ? para.node->position() : para.pos);
    if (parent) parent->addChild(wifi);
    if (para.node) para.node->remove();
    return wifi;
}

void WifiNode::updateWifi() {
    const double delay = PD::heart_delay_time;
    const Grade grade = gradeOf(delay);
    icon_->setPicture(grade.picture);
    if (!time_) return;
    time_->setColor(grade.color);
    // The cap comes before the cast, which drops decimals: 87.9 shows "87ms" and 12345.6 shows
    // "9999ms".
    time_->setText(std::to_string(int64_t(std::min(delay, kLongest))) + "ms");
}

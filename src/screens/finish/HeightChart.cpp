#include "src/screens/finish/HeightChart.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"

namespace {
constexpr double kGround = 51.5, kMarkGap = 155;  // points: where the ruler begins, and between its numbers
constexpr double kTallest = 4, kHighest = 612;    // numbers that the snake may reach; points, for its head
constexpr int kMarks = 4;
constexpr double kFlagReach = 28;  // points between the middles of the record's flag and of a number that it touches
constexpr double kMiddle = 164, kSway = 42, kWave = 262;  // of the body: it winds upwards
constexpr double kTailAside = 74, kTailHigh = 46, kLineStep = 8;
constexpr double kBody = 33, kHead = 66, kSlimFor = 190;
constexpr double kSeconds = 1.4;
constexpr double kCrownHigh = 66, kLands = 40;
constexpr double kTouches = 0.145;  // seconds until the crown first touches the head; then it bounces

std::vector<Vec2> lineTo(double top) {
    std::vector<Vec2> line;
    for (double y = 6; y < top; y += kLineStep) {
        line.push_back(
            {kMiddle + kSway * std::sin(2 * kPi * (y - top) / kWave) + kTailAside * std::exp(-y / kTailHigh), y});
    }
    line.push_back({kMiddle, top});
    return line;
}

void land(Node* crown) {
    crown->setVisible(true);
    crown->setY(crown->y() + kLands);
    crown->run(Act::ease(Ease::bounceOut, Act::moveBy(0.4, {0, -kLands})));
    crown->run(Act::sequence({Act::wait(kTouches), Act::call([] { AM::playSound("sound/arena/milestone.mp3"); })}));
}
}  // namespace

double scaleFor(double length) {
    for (double ten = 10;; ten *= 10) {
        for (const double part : {1.0, 1.5, 2.0, 3.0, 5.0, 7.5}) {
            if (length <= ten * part * kTallest) return ten * part;
        }
    }
}

SnakeLine* climbChart(Node* chart, const Height& height) {
    if (!chart) return nullptr;
    const double scale = scaleFor(height.length);
    auto highOf = [scale](double length) { return kGround + length / scale * kMarkGap; };
    const bool seen = height.best > 0 && height.best <= scale * kMarks;
    for (int mark = 1; mark <= kMarks; ++mark) {
        auto text = chart->find<Text>("mark_" + std::to_string(mark));
        if (!text) continue;
        text->setText(height.write(mark * scale));
        text->setVisible(!seen || std::abs(text->y() - highOf(height.best)) > kFlagReach);
    }
    Node *best = chart->find("best").get(), *crown = chart->find("crown").get(),
         *place = chart->find("node_snake").get();
    Text* number = chart->find<Text>("text_len").get();
    if (!best || !crown || !place || !number) return nullptr;
    best->setVisible(seen);
    best->setY(highOf(height.best));
    if (auto text = chart->find<Text>("text_best")) text->setText(height.write(height.best));

    place->removeChildren();
    number->setText(height.write(0));
    auto* snake = place->add<SnakeLine>(
        SnakeShape{.skinID = height.skinID, .radius = kBody, .headRadius = kHead, .slimFor = kSlimFor},
        lineTo(std::min(highOf(height.length), kHighest)));
    AM::hangPendant(snake->head(), height.pendantID);
    snake->crawl(snake->length(), kSeconds,
                 [=, write = height.write, length = height.length, was = height.best](double at) {
                     const double share = at / snake->length();
                     number->setText(write(std::floor(length * share)));
                     const Vec2 head = snake->head()->position();
                     crown->setPosition(head + Vec2{-8, kCrownHigh});
                     if (share < 1 || length <= was || crown->visible()) return;
                     land(crown);
                     if (Node* confetti = chart->find("confetti").get()) confetti->setVisible(true);
                 });
    return snake;
}

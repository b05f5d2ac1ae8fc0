#include "src/screens/finish/HeightChart.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"

namespace {
constexpr double kGround = 51.5, kMarkGap = 155;  // points: where the ruler begins, and between its numbers
constexpr int kMarks = 4;
constexpr double kWithCrown = 1.11;  // times the length: the room for it, the head and a crown
constexpr double kFlag = 18;         // half the height of the record's flag, which hides all that it touches
constexpr double kBeyond = 727;      // the flag of a record that the ruler, torn off there, doesn't reach
constexpr double kMiddle = 164, kSway = 42, kWave = 262;  // of the body: it winds upwards
constexpr double kTailAside = 74, kTailHigh = 46, kLineStep = 8;
constexpr double kBody = 33, kHead = 66, kTaperLength = 190;
constexpr double kClimbSeconds = 1.4;
constexpr double kCrownHeight = 66, kCrownFall = 40;
constexpr double kTouchDelay = 0.145;   // seconds until the crown first touches the head; then it bounces
constexpr double kUnfoldSeconds = 0.4;  // seconds: the ribbon

std::vector<Vec2> lineTo(double top) {
    std::vector<Vec2> line;
    for (double y = 6; y < top; y += kLineStep) {
        line.push_back(
            {kMiddle + kSway * std::sin(2 * kPi * (y - top) / kWave) + kTailAside * std::exp(-y / kTailHigh), y});
    }
    line.push_back({kMiddle, top});
    return line;
}

void dropCrown(Node* crown) {
    crown->setVisible(true);
    crown->setY(crown->y() + kCrownFall);
    crown->run(Act::ease(Ease::bounceOut, Act::moveBy(0.4, {0, -kCrownFall})));
    crown->run(Act::sequence({Act::wait(kTouchDelay), Act::call([] { AM::playSound("sound/arena/milestone.mp3"); })}));
}
}  // namespace

double scaleFor(double length) {
    for (double ten = 10;; ten *= 10) {
        for (const double part : {1.0, 1.5, 2.0, 3.0, 5.0, 7.5}) {
            if (length <= ten * part * kMarks) return ten * part;
        }
    }
}

SnakeLine* climbChart(Node* chart, const Height& height) {
    if (!chart) return nullptr;
    const double room = height.length * kWithCrown;
    const bool beyond = height.best > scaleFor(room) * kMarks && height.best > 2 * height.length;
    const double scale = scaleFor(beyond ? room : std::max(room, height.best));
    auto highOf = [scale](double length) { return kGround + length / scale * kMarkGap; };
    const double flag = beyond ? kBeyond : highOf(height.best);
    for (int mark = 1; mark <= kMarks; ++mark) {
        const std::string which = std::to_string(mark);
        if (auto text = chart->find<Text>("mark_" + which)) text->setText(height.formatLength(mark * scale));
        for (const char* part : {"mark_", "tall_"}) {
            if (Node* drawn = chart->find(part + which).get())
                drawn->setVisible(height.best <= 0 || std::abs(drawn->y() - flag) > kFlag + drawn->height() / 2);
        }
    }
    Node *best = chart->find("best").get(), *torn = chart->find("torn").get(), *crown = chart->find("crown").get(),
         *rays = chart->find("rays").get(), *confetti = chart->find("confetti").get(),
         *ribbon = chart->find("ribbon").get(), *place = chart->find("node_snake").get();
    Text* number = chart->find<Text>("text_len").get();
    if (!best || !torn || !crown || !rays || !confetti || !ribbon || !place || !number) return nullptr;
    best->setVisible(height.best > 0);
    best->setY(flag);
    torn->setVisible(beyond);
    if (auto text = chart->find<Text>("text_best")) text->setText(height.formatLength(height.best));

    place->removeChildren();
    number->setText(height.formatLength(0));
    auto* snake = place->add<SnakeLine>(
        SnakeShape{.skinID = height.skinID, .radius = kBody, .headRadius = kHead, .taperLength = kTaperLength},
        lineTo(highOf(height.length)));
    AM::hangPendant(snake->head(), height.pendantID);
    snake->crawl(snake->length(), kClimbSeconds,
                 [=, write = height.formatLength, length = height.length, was = height.best](double at) {
                     const double share = at / snake->length();
                     number->setText(write(std::floor(length * share)));
                     const Vec2 head = snake->head()->position();
                     crown->setPosition(head + Vec2{-8, kCrownHeight});
                     rays->setPosition(head);
                     if (share < 1 || length <= was || crown->visible()) return;
                     dropCrown(crown);
                     confetti->setVisible(true);
                     ribbon->setScale(0, 1);
                     ribbon->run(Act::ease(Ease::backOut, Act::scaleTo(kUnfoldSeconds, 1)));
                 });
    return snake;
}

/*
 * Fits the ruler to the match, then animates the climb. The scale is chosen first, because the
 * mark labels, the flag and the snake's top are all derived from it. Then a new snake crawls up a
 * precomputed line, and the callback of its crawl drives the counter, the crown, the rays and the
 * effects of a record.
 */
#include "src/screens/finish/HeightChart.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"

namespace {
// The code below relabels and hides the marks but doesn't move them, so these two must match the
// layout. Mark 4 is at 51.5 + 4 * 155 = 671.5.
constexpr double kGround = 51.5, kMarkGap = 155;  // y position of the ruler's start, and the distance of its numbers
constexpr int kMarks = 4;
constexpr double kWithCrown = 1.11;     // the ruler also has room for the head and a crown
constexpr double kFlagHalfHeight = 18;  // half the height of the record's flag, which hides the marks behind it
// y position of the flag if the record is far beyond the ruler, which then looks torn off
constexpr double kTornFlagY = 727;
constexpr double kMiddleX = 164, kWaveWidth = 42, kWaveLength = 262;  // of the snake's body, which climbs in waves
// The tail is beside the middle.
constexpr double kTailOffset = 74, kTailHeight = 46, kLineStep = 8;
constexpr double kBodyRadius = 33, kHeadRadius = 66, kTaperLength = 190;
constexpr double kClimbSeconds = 1.4;
constexpr double kCrownHeight = 66, kCrownFall = 40;
constexpr double kTouchDelay = 0.145;   // seconds until the falling crown first touches the head
constexpr double kUnfoldSeconds = 0.4;  // of the ribbon

// The wave's phase is counted from `top`, so the sine is 0 at the head whatever the length. The
// tail's sideways offset decays with height: about 65 at y = 6, less than 1 from y = 200.
std::vector<Vec2> bodyLine(double top) {
    std::vector<Vec2> line;
    for (double y = 6; y < top; y += kLineStep) {
        line.push_back({kMiddleX + kWaveWidth * std::sin(2 * kPi * (y - top) / kWaveLength) +
                            kTailOffset * std::exp(-y / kTailHeight),
                        y});
    }
    // The loop stops below `top`, so the head's exact point is added here.
    line.push_back({kMiddleX, top});
    return line;
}

void dropCrown(Node* crown) {
    crown->setVisible(true);
    crown->setY(crown->y() + kCrownFall);
    // The lift above and this move cancel out. bounceOut first reaches its end after 1 / 2.75 of
    // its time, 0.4 / 2.75 = 0.145 s, so `kTouchDelay` must change with the duration.
    crown->run(Act::ease(Ease::bounceOut, Act::moveBy(0.4, {0, -kCrownFall})));
    crown->run(Act::sequence({Act::wait(kTouchDelay), Act::call([] { AM::playSound("sound/arena/milestone.mp3"); })}));
}
}  // namespace

double rulerScaleFor(double length) {
    for (double ten = 10;; ten *= 10) {
        // The candidates rise, with 75 followed by 100, so the first that fits is the smallest.
        // For 1110, a step of 200 reaches 800 and 300 reaches 1200, so 300 is returned.
        for (const double part : {1.0, 1.5, 2.0, 3.0, 5.0, 7.5}) {
            if (length <= ten * part * kMarks) return ten * part;
        }
    }
}

SnakeLine* startClimb(Node* chart, const ClimbPara& para) {
    if (!chart) return nullptr;
    const double neededLength = para.length * kWithCrown;
    // With a length of 1000, the ruler would reach 1200. A record of 1900 is beyond that but less
    // than twice the length, so the scale grows to 500 to include it. A record of 2500 leaves the
    // scale at 300.
    const bool isBeyondRuler = para.best > rulerScaleFor(neededLength) * kMarks && para.best > 2 * para.length;
    const double scale = rulerScaleFor(isBeyondRuler ? neededLength : std::max(neededLength, para.best));
    auto yOf = [scale](double length) { return kGround + length / scale * kMarkGap; };
    const double flagY = isBeyondRuler ? kTornFlagY : yOf(para.best);
    for (int mark = 1; mark <= kMarks; ++mark) {
        const std::string suffix = std::to_string(mark);
        if (auto text = chart->find<Text>("mark_" + suffix)) text->setText(para.formatLength(mark * scale));
        for (const char* part : {"mark_", "tall_"}) {
            if (Node* markNode = chart->find(part + suffix).get())
                markNode->setVisible(para.best <= 0 ||
                                     std::abs(markNode->y() - flagY) > kFlagHalfHeight + markNode->height() / 2);
        }
    }
    Node *best = chart->find("best").get(), *tornEdge = chart->find("torn").get(), *crown = chart->find("crown").get(),
         *rays = chart->find("rays").get(), *confetti = chart->find("confetti").get(),
         *ribbon = chart->find("ribbon").get(), *snakeParent = chart->find("node_snake").get();
    Text* lengthText = chart->find<Text>("text_len").get();
    if (!best || !tornEdge || !crown || !rays || !confetti || !ribbon || !snakeParent || !lengthText) return nullptr;
    best->setVisible(para.best > 0);
    best->setY(flagY);
    tornEdge->setVisible(isBeyondRuler);
    if (auto text = chart->find<Text>("text_best")) text->setText(para.formatLength(para.best));

    snakeParent->removeChildren();
    lengthText->setText(para.formatLength(0));
    auto* snake = snakeParent->add<SnakeLine>(
        SnakeShape{
            .skinID = para.skinID, .radius = kBodyRadius, .headRadius = kHeadRadius, .taperLength = kTaperLength},
        bodyLine(yOf(para.length)));
    AM::hangPendant(snake->head(), para.pendantID);
    // The last three captures are copies, because the callback runs on after this call and `para`
    // is a reference.
    snake->crawl(snake->length(), kClimbSeconds,
                 [=, formatLength = para.formatLength, length = para.length, record = para.best](double distance) {
                     const double share = distance / snake->length();
                     lengthText->setText(formatLength(std::floor(length * share)));
                     const Vec2 head = snake->head()->position();
                     crown->setPosition(head + Vec2{-8, kCrownHeight});
                     rays->setPosition(head);
                     // Equalling the record isn't enough. The crown's visibility also tells that
                     // the effects have started, so they don't start again.
                     if (share < 1 || length <= record || crown->visible()) return;
                     dropCrown(crown);
                     confetti->setVisible(true);
                     ribbon->setScale(0, 1);
                     ribbon->run(Act::ease(Ease::backOut, Act::scaleTo(kUnfoldSeconds, 1)));
                 });
    return snake;
}

/*
 * Shortens large numbers for display, plays reward effects, and handles requests whose reply may
 * fail or come late. The effects and the reloading work through PigData, whose `homePanel` is
 * checked before each use, as the board can be closed. requestDouble keeps a marker alive while
 * its request is repeated, and isDoublePending looks at it. PigLog measures the time between two
 * reports with a time stored on the device, so init has to store a first one.
 */
#include "src/screens/pig/PigTool.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <utility>

#include "engine/base/Clock.h"
#include "engine/scene/Action.h"
#include "src/parts/popups/Effects.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"

namespace {
constexpr int64_t kLargestFullNumber = 1'000'000;
constexpr int kLetters = 26;
constexpr double kAppearDelay = 0.1, kFadeSeconds = 0.5, kCoinScale = 0.5;

// Counts in base 26 with "a" as zero: 0 is "a", 25 is "z", and 26 is suffix(1) + "a" = "ba".
std::string suffix(int index) {
    const std::string last(1, char('a' + index % kLetters));
    return index < kLetters ? last : suffix(index / kLetters) + last;
}

std::string withCommas(std::string digits) {
    // Goes from right to left, so an insertion doesn't shift the positions still to come: 1234567
    // becomes 1234,567 and then 1,234,567.
    for (int position = int(digits.size()) - 3; position > 0; position -= 3) digits.insert(size_t(position), 1, ',');
    return digits;
}

void flyTo(const char* picture, CheckedPtr<Node> icon) {
    AM::coinFly(picture, kCoinScale, icon->worldPoint({icon->width() / 2, icon->height() / 2}));
    AM::playSound("sound/hc/getGold.mp3");
}
}  // namespace

std::string PigTool::getRPScoreShow(int64_t score) {
    if (score <= 0) return "0";
    if (score <= kLargestFullNumber) return withCommas(std::to_string(score));
    int suffixIndex = 0;
    // The loop's score - 1 lets exactly a million units stay: 1,000,000,000 is "1,000,000a", while
    // one more gives "1,000b". The rest of the division is cut off, not rounded.
    int64_t unit = 1000;
    // so that at most a million units are left
    for (; (score - 1) / unit >= kLargestFullNumber; ++suffixIndex) unit *= 1000;
    return withCommas(std::to_string(score / unit)) + suffix(suffixIndex);
}

std::string PigTool::getRPScoreShow(double score) {
    constexpr double kInt64Limit = 9e18;
    // Smaller values take the exact integer path and lose their fraction. Above the limit the
    // conversion would overflow, so the same steps are done in doubles: 1e19 is shown as
    // "10,000e".
    if (score < kInt64Limit) return getRPScoreShow(int64_t(score));
    int suffixIndex = 0;
    while (score > std::pow(10.0, 3 * suffixIndex + 9)) ++suffixIndex;
    return withCommas(std::to_string(int64_t(score / std::pow(10.0, 3 * suffixIndex + 3)))) + suffix(suffixIndex);
}

void PigTool::addCommonShowAnimi(Node* icon) {
    if (!icon) return;
    icon->setOpacity(0);
    icon->setOrder(1);
    icon->run(Act::sequence({Act::wait(kAppearDelay), Act::fadeIn(kFadeSeconds)}));
    icon->run(Act::sequence(
        {Act::wait(kAppearDelay), Act::call([icon] {
             // Built inside the call, so the effects appear where the icon is after the delay, not
             // where it was at the start. They are added to the icon's parent.
             const AM::SpinePara animation{
                 .playName = "animation_chuxian", .pos = icon->position(), .thenLoop = "animation_xunhuan"};
             AM::addSpine(icon->parent(), "spine/pig/heceng_putong_shandian", animation);
             if (Skeleton* sparks = AM::addSpine(icon->parent(), "spine/pig/gxhd_jiangli_shang", animation))
                 sparks->setOrder(2);
         })}));
}

void PigTool::showGetAwardPanel(const Json& award, std::function<void()> onClosed) {
    if (!PigData::homePanel) return;
    BaseGame* panel = Panels::open("PigGetAwardPanel", award, PigData::homePanel->popPanel());
    // If the board is closed or no panel opens, `onClosed` is never called, so nothing essential
    // may depend on it.
    if (panel && onClosed) panel->whenDecided([onClosed = std::move(onClosed)](const Json&) { onClosed(); });
}

void PigTool::playMoneyAnimi() {
    if (PigData::homePanel) flyTo("pigUI_icon_gold.png", PigData::homePanel->moneyIcon());
}
void PigTool::playFoodMoneyAnimi() {
    if (PigData::homePanel) flyTo("pigUI_icon_food.png", PigData::homePanel->foodMoneyIcon());
}

void PigTool::checkActiveOver(const Reply& reply) {
    // Returns before the tip, so the end of the event is not also reported as an error.
    if (reply["code"].integer() == kActivityOverCode) return PD::updatePigOpenState(PD::PigOpenState::ended);
    TipMg::showTip(reply.message());
    if (reply.unanswered()) PigData::reloadFarm();
}

namespace {
std::map<std::string, std::weak_ptr<void>> pendingDoubles;  // by link; each exists as long as its request is repeated
}  // namespace

// An unknown link gets an empty entry here, which counts as expired and so gives false.
bool PigTool::isDoublePending(const std::string& link) { return !pendingDoubles[link].expired(); }

void PigTool::requestDouble(const std::string& link, const Json& params,
                            std::function<void(const Reply&)> onFirstReply) {
    // Only its lifetime matters, not its value. After this function returns, the reply callback is
    // the owner, so the entry in `pendingDoubles` expires when that callback is destroyed.
    const std::shared_ptr<void> pending = std::make_shared<int>();
    pendingDoubles[link] = pending;
    auto onReply = [pending, onFirstReply = std::move(onFirstReply),
                    request = PigData::GrantRequest()](const Reply& reply) mutable {
        // The first reply has used up the callback, so an answer that comes later has no one to
        // show it. Loading the farm brings in the reward.
        if (!onFirstReply) return PigData::reloadFarm();
        // The callback may hold the single reward (`holdFoodMoney`). It must end before the farm is loaded.
        const auto showReward = std::exchange(onFirstReply, nullptr);
        showReward(reply);
        if (reply.ok()) request.isNewGrant(reply);  // loads the farm again if an earlier load may include the reward
    };
    AM::sendUntilAnswered(link, params, std::move(onReply));
}

// --- The log

namespace {
// Contains the account's id, so that players sharing a device don't mix their times.
std::string levelUpTimeKey() { return "pig_level_up_time" + PD::user.accid; }
}  // namespace

void PigLog::init() {
    // An existing time is kept, so a level's duration goes on counting after a restart.
    if (AM::getLocalData(levelUpTimeKey()).empty()) AM::saveLocalData(levelUpTimeKey(), Clock::seconds());
}

void PigLog::sendPigLog(int64_t foodValue, bool doubled) {
    const int64_t now = Clock::seconds();
    Json site = Json::list();
    // Lists each plate, including empty ones, with the grade from savedGrade rather than the one
    // on the table.
    for (int seat = 1; seat <= PigData::maxCount; ++seat)
        site.push({{"seat", seat}, {"level", PigData::savedGrade(seat)}});
    // If no time is stored, `now` takes its place and "game_time" is 0.
    const Json fields{{"level", PigData::maxCurGrade - 1},
                      {"next_level", PigData::maxCurGrade},
                      {"gourmet_coin", PigData::money},
                      {"v", PigData::outputPerSecond},
                      {"site", site.dump()},
                      {"game_time", now - Json(AM::getLocalData(levelUpTimeKey())).integer(now)},
                      {"is_update", doubled ? 2 : 1},
                      {"coin", foodValue}};
    Json texts = Json::object();
    // The request gets its parameters as texts, so numbers are converted too.
    for (const auto& [name, value] : fields.members()) texts.set(name, value.text());
    Machine::requestMsg("pig_log", texts, {}, {.withAnimi = false});
    // Starts the measurement of the next level, without waiting for the server's reply.
    AM::saveLocalData(levelUpTimeKey(), now);
}

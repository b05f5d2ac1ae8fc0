// The windows after a claim of a red envelope: the player's share, or all shares. Also the question that now and then
// keeps programs from taking envelopes.

#include <algorithm>
#include <array>

#include "engine/base/Clock.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/friends/Friends.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/LimitedField.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatProfiles.h"

namespace {
constexpr int kThanksWidth = 20, kNameWidth = 12;  // a Chinese character counts 2
constexpr double kFadeSeconds = 21 / 60.,
                 kDragonDelaySeconds = 36 / 60.;  // until then, the opening envelope has its own dragon
constexpr double kCountUpSeconds = 0.6;
constexpr int kQuizPage = 1601800;

// One player's share, as a row of the detail window shows it.
struct Grabber {
    explicit Grabber(const Json& row)
        : card(row),
          time(row["addtime"].integer()),
          diamonds(row["diamonds"].integer()),
          luckiest(row["isMaximal"].flag()) {}
    AM::PlayerCard card;
    int64_t time = 0, diamonds = 0;
    bool luckiest = false;
};

// The data of an envelope, read from the parameter that the three result windows have in common.
// `record` keeps that parameter whole, so that one window can open another with the same data.
struct Result {
    explicit Result(const Json& para)
        : sender(para["sender"].text()),
          tip(para["tip"].text()),
          ownPrivate(para["isSpecial"].flag()),
          fades(para["fades"].flag()),
          diamonds(para["data"]["diamonds"].integer()),
          shares(para["data"]["total_bag"].integer()),
          received(para["data"]["received"].integer()),
          seconds(para["data"]["total_time"].integer()),
          record(para) {
        for (const Json& row : para["data"]["userList"]) grabbers.emplace_back(row);
    }
    std::string sender, tip;
    // `ownPrivate`: sent by the player to a friend. `fades`: fades in below the opening envelope.
    bool ownPrivate, fades;
    int64_t diamonds, shares, received, seconds;
    std::vector<Grabber> grabbers;
    Json record;
};

// Shows the player's share and offers to thank the sender. The decision is always empty.
class RedEnvGetShow : public BaseGame {
public:
    explicit RedEnvGetShow(const Json& para) : result_(para) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvGetShow.csb");
        // Either the parts fade in below the opening envelope, or the window appears with the
        // usual action. The waits below are 0 in the second case.
        if (result_.fades) fadeIn();
        else AM::nodeAction(node("bg"));
        AM::playSound("sound/manghe/getAward.mp3");
        node("gems")->setScale(0);
        // The gems start at scale 0 and grow once the fade, if there is one, is over.
        node("gems")->run(Act::sequence(
            {Act::wait(result_.fades ? kFadeSeconds : 0), Act::ease(Ease::backOut, Act::scaleTo(kCountUpSeconds, 1))}));
        // Fractions are cut off while counting, so a number appears only when it is reached.
        auto showCount = [this](double count) { setText("count", "x" + std::to_string(int64_t(count))); };
        // Never shows "x0" if there is something.
        const double total = double(result_.diamonds), first = std::min(1., total);
        // Set at once, since the counting may start only after 0.6 seconds. A share of 5 counts
        // from 1 to 5; a share of 0 stays at "x0", because `first` is then 0 too.
        showCount(first);
        node("count")->run(Act::sequence({Act::wait(result_.fades ? kDragonDelaySeconds : 0),
                                          Act::change(kCountUpSeconds, first, total, showCount)}));
        // Nobody thanks himself for his own envelope.
        setVisible("thanks", result_.sender != PD::user.accid);
        node<TextField>("field")->setPlaceholder(LG::chat::defaultBackTip);
        limitField(node<TextField>("field"), kThanksWidth);
        onTap("btn_close", [this] { decide(); });
        onTap("sendBtn", [this] { thank(); });
    }

private:
    void fadeIn() {
        // Each child fades on its own and not the whole "bg", because the dragon has to start
        // later than the rest. Opacity is set to 0 for all before the first wait, or the dragon
        // would be seen twice.
        for (const Ref<Node>& child : node("bg")->children()) {
            child->setOpacity(0);
            const double delay = child->name() == "dragon" ? kDragonDelaySeconds : 0;
            child->run(Act::sequence({Act::wait(delay), Act::fadeTo(kFadeSeconds, 255)}));
        }
    }
    // Follows up on the sender, then sends the thanks as an ordinary text message and ends the
    // window. An empty field sends the text that the placeholder shows.
    void thank() {
        AM::reqAttentionTarget(result_.sender);
        std::string text = node<TextField>("field")->text();
        if (text.empty()) text = LG::chat::defaultBackTip;
        Events::dispatch(TM::UPDATE_CHAT_SEND_MSG,
                         Json{{"msgType", ChatHistory::chatMsgType::Text}, {"content", text}});
        decide();
    }
    Result result_;
};

// Tells the player that all shares were taken.
class RedEnvShow : public BaseGame {
public:
    explicit RedEnvShow(const Json& para) : result_(para) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvShow.csb");
        AM::nodeAction(node("bg"));
        AM::showEnvelopeSender(*this, result_.sender);
        onTap("btn_close", [this] { close(); });
        onTap("btn_detail", [this] {
            // The detail window goes to the parent, as this window closes right after. `close`
            // comes last because the record and the parent are read from this window.
            Panels::open("RedEnvDetailShow", result_.record, parent());
            close();
        });
    }

private:
    Result result_;
};

// Lists who has taken how much.
class RedEnvDetailShow : public BaseGame {
public:
    explicit RedEnvDetailShow(const Json& para) : result_(para) {}
    void onEnter() override {
        load("chat/redEnvelope/redEnvDetailShow.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        AM::showEnvelopeSender(*this, result_.sender);
        setText("tip", result_.tip);
        setText("progress", progress());
        rows_.build({.host = node("list"), .layout = "chat/redEnvelope/grabber.csb"},
                    [this](ListCell& cell, const Grabber& grabber) {
                        AM::showPlayer(cell, grabber.card, 2 * kNameWidth);
                        cell.setText("time", AM::fmSystemTime(grabber.time));
                        cell.setText("diamonds", "x" + std::to_string(grabber.diamonds));
                        // Both marks wait until every share is taken. Before that, a later player
                        // could still get more than the luckiest one so far.
                        for (const char* mark : {"luckiest", "best"})
                            cell.setVisible(mark, isAllTaken() && grabber.luckiest);
                    });
        rows_.show(result_.grabbers);
    }

private:
    // Without the check for more than 0, an envelope with no data would count as taken, since 0
    // equals 0.
    bool isAllTaken() const { return result_.shares > 0 && result_.received == result_.shares; }
    // The order of the cases matters: a private envelope that has been taken shows its duration,
    // and the text about waiting is for one still open. Otherwise, 5 shares with 2 received show 5
    // and the 3 that are left.
    std::string progress() const {
        if (isAllTaken())
            return std::to_string(result_.shares) + LG::chat::qiangHbTip[0] + duration(result_.seconds) +
                   LG::chat::qiangHbTip[1];
        if (result_.ownPrivate) return LG::chat::waitOtherLingqu;
        return std::to_string(result_.shares) + LG::chat::hbDetail[0] +
               std::to_string(result_.shares - result_.received) + LG::chat::hbDetail[1];
    }
    static std::string duration(int64_t seconds) {
        // The units must go from large to small, as each takes its part and leaves the remainder
        // to the next. 3725 seconds are less than a day, give 1小时 and leave 125, then 2分 and 5秒.
        // Units with 0 are left out: 3605 gives "1小时5秒".
        constexpr std::pair<int64_t, const char*> kUnits[] = {{86400, "天"}, {3600, "小时"}, {60, "分"}, {1, "秒"}};
        std::string text;
        for (const auto& [length, unit] : kUnits) {
            if (seconds >= length) text += std::to_string(seconds / length) + unit;
            seconds %= length;
        }
        return text.empty() ? "0秒" : text;
    }
    Result result_;
    ListOf<Grabber> rows_;
};

// A sum with four answers to choose from. Only the right one closes the window.
class ValidationRedBagPanel : public BaseGame {
public:
    void onEnter() override {
        load("chat/redEnvelope/ValidationRedBag.csb");
        Machine::trackPage(kQuizPage, GPD::TYPE_SHOW);
        AM::nodeAction(node("bg"));
        onTap("btn_change", [this] {
            Machine::trackPage(kQuizPage, GPD::TYPE_CLICK);
            showNewQuestion();
        });
        for (int i = 0; i < kChoices; ++i) onTap(choice(i), [this, i] { answer(i); });
        showNewQuestion();
    }

private:
    // `kMaxOffset` must stay below `kChoices`. With a larger offset, the four numbers could end
    // before they reach the sum, and no answer would be right.
    static constexpr int kChoices = 4, kMaxNumber = 9, kMaxOffset = 3;
    static constexpr double kSolvedDelaySeconds = 0.2;
    static std::string choice(int i) { return "choice_" + std::to_string(i + 1); }

    void showNewQuestion() {
        const int left = Random::between(1, kMaxNumber), right = Random::between(1, kMaxNumber);
        sum_ = left + right;
        const int offset = Random::between(-kMaxOffset, kMaxOffset);
        // The numbers start beside the sum and run towards it. For a sum of 10, offset -2 gives 8,
        // 9, 10, 11, and offset 3 gives 13, 12, 11, 10. Offset 0 is treated as 1, giving 11, 10,
        // 9, 8.
        const int first = sum_ + (offset == 0 ? 1 : offset), step = offset < 0 ? 1 : -1;
        // Consecutive numbers, with the sum among them.
        for (int i = 0; i < kChoices; ++i) choices_[size_t(i)] = first + i * step;
        // Shuffles from the end, swapping each place with a random one up to itself. Unshuffled,
        // the numbers would always stand in a rising or falling row.
        for (int i = kChoices - 1; i > 0; --i) std::swap(choices_[size_t(i)], choices_[size_t(Random::between(0, i))]);
        setText("one", std::to_string(left));
        setText("other", std::to_string(right));
        for (int i = 0; i < kChoices; ++i) {
            const ByName item(node(choice(i)));
            item.setText("number", std::to_string(choices_[size_t(i)]));
            item.setVisible("tick", false);
        }
    }
    // A wrong answer brings a new sum, so the remaining choices can't be tried one after the
    // other. `solved_` ignores further answers during the short delay, in which the tick can be
    // seen before the window returns true.
    void answer(int i) {
        if (solved_) return;
        if (choices_[size_t(i)] != sum_) {
            TipMg::showTip(LG::chat::answerFailed);
            return showNewQuestion();
        }
        solved_ = true;
        ByName(node(choice(i))).setVisible("tick", true);
        TipMg::showTip(LG::chat::answerSuccess);
        after(kSolvedDelaySeconds, [this] { decide(true); });
    }

    int sum_ = 0;
    std::array<int, kChoices> choices_{};
    bool solved_ = false;
};

// The first text is the name for `Panels::open`; "RedEnvDetailShow" is used that way above. The
// quiz ignores its parameter, as it makes up its own question.
Panels::Entry got("RedEnvGetShow", [](const Json& para) { return make<RedEnvGetShow>(para); });
Panels::Entry late("RedEnvShow", [](const Json& para) { return make<RedEnvShow>(para); });
Panels::Entry detail("RedEnvDetailShow", [](const Json& para) { return make<RedEnvDetailShow>(para); });
Panels::Entry quiz("ValidationRedBagPanel", [](const Json&) { return make<ValidationRedBagPanel>(); });
}  // namespace

// The lines at the top of the hall that report visits, guards and gifts from other players. Created by the hall itself.

#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "src/base/texts/Text.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr double kFirstRequestDelay = 0.1, kRequestSeconds = 30, kTapGapSeconds = 0.5, kLineStep = 70, kInset = 10;
constexpr int kTextWidth = 18;
// openNews() tests the range from `visitors` to `gifts`, so a new kind belongs between them and
// needs a panel there.
enum Kind { visitors = 1, guards, gifts };

struct News {
    int type;
    std::string text;
};

// Asks for news regularly and shows one line for each item. The nodes in lines_ are kept and
// reused, so after updataMes() line i shows news_[i].
class PushUserMesPanel : public BaseGame {
public:
    void onEnter() override {
        Ref<Node> layout = Layouts::load("hall/PushUserMessage.csb");
        addChild(layout);
        setRoot(layout.get());
        // Moves the lines clear of the screen's unsafe edge, less a small inset: an edge of 44
        // gives 34, and one of 5 gives 0.
        AM::setPos(node("mesNode"), {0, 2}, {std::max(0.0, Stage::safeArea().x - kInset), 0});
        after(kFirstRequestDelay, [this] { reqMes(); });
        every(kRequestSeconds, [this](double) { reqMes(); });
    }

private:
    void reqMes() {
        auto onReply = [this](const Reply& reply) {
            // A failure shows no message, as the player didn't ask for anything. The old lines
            // stay until a later request succeeds.
            if (!reply.ok()) return;
            news_.clear();
            for (const Json& item : reply.data()["news"])
                news_.push_back({int(item["type"].integer()), item["text"].text()});
            updataMes();
        };
        Machine::requestMsg("latest_news", Json::object(), ifValid(this, onReply), {.withAnimi = false});
    }

    void updataMes() {
        // There may be fewer news than before, so all lines are hidden first and the needed ones
        // shown again.
        for (const Ref<Node>& line : lines_) line->setVisible(false);
        for (size_t i = 0; i < news_.size(); ++i) {
            if (i == lines_.size()) {
                lines_.push_back(node("mesCell")->clone());
                // Lines go downwards: index 2 is at y = -140.
                lines_.back()->setPosition({0, -kLineStep * double(i)});
                node("mesNode")->addChild(lines_.back());
            }
            lines_[i]->setVisible(true);
            const ByName line(lines_[i]);
            line.setText("text", AM::fmtStrByte(news_[i].text, kTextWidth));
            // The handler keeps the index and looks the item up on the tap, so it opens what the
            // line shows at that time.
            line.onTap(
                "goBtn", [this, i] { openNews(i); }, kTapGapSeconds);
        }
    }

    void openNews(size_t index) {
        if (index >= news_.size()) return;
        const int type = news_[index].type;
        const Json own{{"accid", PD::user.accid}};
        if (type == visitors) Panels::open("VistorRecrdPanel", own, this);
        if (type == guards) Panels::open("GuardRecrdPanel", own, this);
        if (type == gifts) Panels::open("GiftHistoryPanel", {}, this);
        // An item of an unknown type opens nothing and isn't reported to the server, but its line
        // still goes away.
        if (type >= visitors && type <= gifts)
            Machine::requestMsg("clear_news", {{"type", type}}, {}, {.withAnimi = false});
        // Later items move up by one, so all lines must be filled again.
        news_.erase(news_.begin() + long(index));
        updataMes();
    }

    std::vector<News> news_;
    std::vector<Ref<Node>> lines_;
};

Panels::Entry entry("PushUserMesPanel", [](const Json&) { return make<PushUserMesPanel>(); });
}  // namespace

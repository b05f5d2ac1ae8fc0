// The window in which players report another player. The server sends the list of reasons.

#include <set>

#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/userInfo/Texts.h"

namespace {
// Sent with each tracked step of this window: showing, submitting and closing.
constexpr int kPage = 1602101;
constexpr int kMaxLength = 50;  // characters

// Built straight from a server record. The id is kept as text, because it is only compared and
// joined into the list that `submit` sends.
struct ReportType {
    explicit ReportType(const Json& record) : id(record["id"].text()), name(record["name"].text()) {}
    std::string id, name;
};

// Loads the reasons into a list of check boxes, remembers the ticked ids in `ticked_`, and sends
// them with the typed text and the player's `accid_`. A refused report leaves the window open with
// its input, so the player can try again.
class InformPanel : public BaseGame {
public:
    explicit InformPanel(const Json& para) : accid_(para["accid"].text()), nickname_(para["nickname"].text()) {}

    void onEnter() override {
        load("userinfo/homePage/inform.csb");
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        setText("title_jb", LG::homePage::jbTitle + nickname_);
        onTap("btn_close", [this] { leave(); });
        node("btn_ok")->onClick([this] { submit(); });
        types_.build({.host = node("types"), .columns = 2, .muted = true},
                     [this](ListCell& cell, const ReportType& type) {
                         cell.setText("name", type.name);
                         auto box = cell.node<CheckBox>("check");
                         // The ticks live in `ticked_` and not in the boxes, so a cell that is
                         // filled again gets its tick back.
                         box->setTicked(ticked_.contains(type.id));
                         // Copies the id, because the handler runs long after the reference `type`
                         // has ended.
                         box->onChange([this, id = type.id](bool isTicked) {
                             if (isTicked) ticked_.insert(id);
                             else ticked_.erase(id);
                         });
                     });
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<ReportType> types;
            for (const Json& record : reply.data()["list"]) types.emplace_back(record);
            types_.show(std::move(types));
        };
        // The inner function copies `onReply`, since it can be called after `onEnter` has
        // returned.
        loadWithRetry(
            this, [=, this] { Machine::requestMsg("report_type", {}, ifValid(this, onReply)); }, "types");
    }

private:
    void submit() {
        const std::string content = node<TextField>("content")->text();
        // Counts characters and not bytes: a Chinese character counts as one, although it takes
        // three bytes in UTF-8. A text of exactly 50 characters is accepted.
        if (AM::utf8len(content) > kMaxLength) return TipMg::showTip(LG::homePage::jbMax);
        Machine::trackPage(kPage, GPD::TYPE_CLICK);
        std::string types;
        // Goes through the list and not through the set, so the ids are sent in the order shown.
        // Ticking "3" and "1" in a list that shows them in that order gives "3,1"; with no ticks
        // the text is empty.
        for (const ReportType& type : types_.records())
            if (ticked_.contains(type.id)) types += (types.empty() ? "" : ",") + type.id;
        Machine::claim(node("btn_ok"), "report", {{"content", content}, {"report", accid_}, {"type", types}},
                       {.show = [this](const Reply& reply) {
                           TipMg::showTip(reply.ok() ? std::string(LG::homePage::jbSubmit) : reply.message());
                           if (reply.ok()) leave();
                       }});
    }
    // Both the close button and a successful report end here, so closing is tracked in either
    // case.
    void leave() {
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
    }

    const std::string accid_, nickname_;
    ListOf<ReportType> types_;
    std::set<std::string> ticked_;
};

Panels::Entry entry("InformPanel", [](const Json& para) { return make<InformPanel>(para); });
}  // namespace

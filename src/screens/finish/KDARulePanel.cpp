// Explains the titles that a player can earn in a match of ranked teams or of the black hole mode.

#include <algorithm>

#include "src/base/tables/GameData.h"
#include "src/base/texts/RichText.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/finish/Texts.h"

namespace GD {
Table<PlainRow> kda("kda");  // the titles
}

namespace {
enum Kind : int { team = 1, blackHole };
constexpr int kFirstBlackHoleIcon = 4000;
constexpr Vec2 kStep{480, 128};
constexpr double kTextWidth = 346, kFontSize = 26, kLineSpacing = 2.5;
constexpr Color kGold{255, 234, 117};

// Black hole ids are added to the base, so id 12 gives rych2_4012.png. Team ids are appended to
// the text, so id 5 gives rych2_4005.png, but id 12 would give rych2_40012.png.
std::string iconOf(int kind, int64_t id) {
    return kind == blackHole ? "rych2_" + std::to_string(kFirstBlackHoleIcon + id) + ".png"
                             : "rych2_400" + std::to_string(id) + ".png";
}

class KDARulePanel : public BaseGame {
public:
    // Without a `type`, the panel explains the team titles.
    explicit KDARulePanel(const Json& para) : kind_(int(para["type"].integer(team))) {}

    void onEnter() override {
        load("finish/finish1/KDARule.csb");
        AM::nodeAction(node("bg"));
        for (const char* closeButton : {"touch", "btn_close"}) onTap(closeButton, [this] { close(); });
        std::vector<const PlainRow*> titles;
        for (const PlainRow& row : GD::kda.rows()) {
            if (row["type"].integer() == kind_) titles.push_back(&row);
        }
        // Sorted by id, so that the order on the screen doesn't depend on the table's.
        std::ranges::sort(titles, {}, &PlainRow::id);
        // The layout's own item serves as the template of the cells, so it is taken out of the
        // layout first. The Ref holds it meanwhile.
        Ref<Node> item = node("item")->detach();
        // The callback refers to the local `titles`, so it is valid while onEnter() runs.
        fillGrid(node<ScrollView>("list"), item, int(titles.size()), {.columns = 2, .step = kStep, .left = kStep.x / 2},
                 [&](Node* cell, int index) { show(ByName(cell), *titles[size_t(index)]); });
    }

private:
    void show(const ByName& cell, const PlainRow& title) const {
        cell.setPicture("icon", iconOf(kind_, title.id));
        auto text =
            AM::addRichText(cell.node("text"), {.width = kTextWidth, .anchor = {0, 0.5}, .lineSpace = kLineSpacing});
        // The icon is set by now, so a cell without its text still shows it.
        if (!text) return;
        text->setOnPaper();
        text->push({.color = kGold, .text = title["name"].text() + "：", .size = kFontSize});
        text->push({.color = Color(), .text = title["desc"].text(), .size = kFontSize});
    }

    const int kind_;
};

// Constructing this global registers the panel under its name.
Panels::Entry entry("KDARulePanel", [](const Json& para) { return make<KDARulePanel>(para); });
}  // namespace

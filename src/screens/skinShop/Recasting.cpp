// Describes the attributes that a skin can get by recasting, and has two panels: a list of all attributes, and the ways
// to get recasting stones.

#include "src/screens/skinShop/Recasting.h"
#include "src/parts/windows/LoadWithRetry.h"

#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/skinShop/Texts.h"

namespace Recast {
// The type is clamped to 1 to 4 before it becomes an index, so an odd value still gives a valid
// entry: 3 reads index 2, 0 reads the first and 9 the last. The table is static, so the returned
// reference stays valid after the call.
const Quality& quality(const PlainRow& attribute) {
    static const Quality kAll[] = {
        {"优秀", {73, 150, 0}}, {"精良", {0, 84, 255}}, {"稀有", {208, 28, 224}}, {"传奇", {245, 127, 0}}};
    return kAll[std::clamp<int64_t>(attribute["type"].integer(), 1, 4) - 1];
}

// The row's attributeDesType picks the scale of the stored amount: with 2, 250 becomes "+2.5%";
// with 3, 1500 becomes "+1.5"; with another value the amount is shown as stored.
std::string valueText(const PlainRow& attribute, const Json& amount) {
    enum Form { hundredths = 2, thousandths };
    switch (attribute["attributeDesType"].integer()) {
        case hundredths:
            return "+" + Json(amount.number() / 100).text() + "%";
        case thousandths:
            return "+" + Json(amount.number() / 1000).text();
        default:
            return "+" + amount.text();
    }
}

// Reads the skin's recasttingNum, where ";" parts the slots and "|" the fields: "1|0;2|5" gives
// slot 1 opening at level 0 and slot 2 at level 5. An unknown skin or an empty text gives no
// slots, and a missing or unreadable second field counts as level 0.
std::vector<Slot> slotsOf(int64_t skin, const Json& entries) {
    std::vector<Slot> slots;
    const Item* item = GD::items[skin];
    const std::string text = item ? item->fields["recasttingNum"].text() : "";
    if (text.empty()) return slots;
    for (const std::string& slotText : AM::splitStr(text, ";")) {
        const auto fields = AM::splitStrI(slotText, "|");
        // The number comes from the position in the text, not from the first field, and is also
        // the key into the entries: the second part reads entries["2"].
        const int number = int(slots.size()) + 1;
        slots.push_back(
            {number, int64_t(fields.size() > 1 ? fields[1].value_or(0) : 0), entries[std::to_string(number)]});
    }
    return slots;
}
}  // namespace Recast

namespace {
// Lists all attributes, the rarest first, each with its lowest and highest value.
class AttributeDesc : public BaseGame {
public:
    AttributeDesc() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("skinshop/csb/AttributeDesc.csb");
        AM::nodeAction(node("bg"));
        node("btn_close")->onClick([this] { close(); });
        Ref<Node> sample = node("listItem")->detach();
        std::vector<const PlainRow*> rows;
        for (const PlainRow& row : GD::skinRecasting.rows()) rows.push_back(&row);
        // The type is negated so that one ascending sort puts high types first and low sort values
        // first within a type: (-4, 2) comes before (-3, 1). Sorting pointers leaves the table's
        // own order alone.
        std::ranges::sort(rows, {}, [](const PlainRow* row) {
            return std::pair(-(*row)["type"].integer(), (*row)["sort"].integer());
        });
        fillGrid(node<ScrollView>("list"), sample, int(rows.size()), {.step = {0, 53}, .left = 260},
                 [&](Node* root, int i) {
                     const ByName cell(root);
                     const PlainRow& row = *rows[size_t(i)];
                     // "10|50" fills the two value texts with 10 and 50. A text without "|" has
                     // one part, which is then both front and back, so both show the same value.
                     const auto range = AM::splitStr(row["attributeDes"].text(), "|");
                     cell.setPicture("quality", "img_xl_quality_" + row["type"].text() + ".png");
                     cell.setPicture("icon", row["icon"].text() + ".png");
                     cell.setText("desc", row["describe"].text());
                     cell.setText("value", range.front());
                     cell.setText("value1", range.back());
                     for (const char* text : {"desc", "value", "value1"})
                         cell.node<Text>(text)->setColor(Recast::quality(row).color);
                 });
    }
};

// Shows how the player can get more recasting stones, for example by watching an ad.
class AttributeAcquire : public BaseGame {
public:
    AttributeAcquire() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        load("skinshop/csb/AttributeAcquire.csb");
        AM::nodeAction(node("bg"));
        node("btn_close")->onClick([this] { close(); });
        // The button is taken out of the layout and kept as a member, because show() clones it
        // again after each reload. This has to happen before the first request.
        sample_ = node("comBtn")->detach();
        onOutdated([this] { request(); });
        request();
    }

private:
    enum Source { ad = 1, blackMarket, shop, tasks };
    static constexpr const char* kAdPlacement = "vidpfxl";
    static constexpr int kMarket = 7;

    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("holeConf", {}, ifValid(this, [this](const Reply& reply) {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    // Must be set before show(), which prints it on the ad button:
                                    // a limit of 5 with 2 already used leaves 3.
                                    adsLeft_ = reply.data()["watchAd"].integer() - reply.data()["dailyNum"].integer();
                                    show(AM::splitStrI(reply.data()["type"].text()));
                                }));
        });
    }
    // Rebuilds the list from the source numbers in the order given. The old buttons go first,
    // since this runs again after every successful request.
    void show(const std::vector<std::optional<double>>& sources) {
        auto list = node("ways");
        list->removeChildren();
        for (const auto& entry : sources) {
            const int source = int(entry.value_or(0));
            constexpr const char* kPictures[] = {"img_xl_meirijiangli", "img_xl_hssr", "img_xl_zllb", "img_xl_jzrw"};
            constexpr const char* kNames[] = {"看视频", "皮肤夜市", "复活卡商店", "更多任务"};
            // Guards the two tables below, which are indexed by source - 1. An unreadable entry
            // has become 0 and is skipped here too.
            if (source < ad || source > tasks) continue;
            Ref<Node> button = sample_->clone();
            const ByName view(button.get());
            view.setPicture("comImg", kPictures[source - 1] + std::string(".png"));
            view.setText("name", kNames[source - 1]);
            view.setText("comNum", source == ad ? AM::formatText(LG::skinHouse::leftToday, {adsLeft_}) : "");
            button->onClick([this, source] { openSource(source); });
            list->addChild(button);
        }
    }
    // The market and the shop open their own panels; past the third check the source can only be
    // the ad. A claimed ad award runs request() again, so the count of ads left comes from the
    // server and not from a local subtraction.
    void openSource(int source) {
        if (source == blackMarket) AM::jumpSkinDebrisPanel(0, kMarket);
        if (source == shop) Panels::open("revivePanel", {}, this);
        if (source != ad) return;
        if (adsLeft_ <= 0) return TipMg::showTip(LG::skinHouse::usedUp);
        AM::claimAward(node("ways"), "seeAdExchange", {},
                       {.reload = [this] { request(); }, .adPlacement = kAdPlacement});
    }

    Ref<Node> sample_;
    int64_t adsLeft_ = 0;
};

// The string is the name by which the panel is opened, and the function makes a new panel at each
// call.
Panels::Entry descEntry("AttributeDesc", [](const Json&) { return make<AttributeDesc>(); });
Panels::Entry acquireEntry("AttributeAcquire", [](const Json&) { return make<AttributeAcquire>(); });
}  // namespace

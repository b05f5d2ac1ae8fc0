// The profile's wardrobe: the skins, themed skins, kill effects and pendants that a player owns, each kind on a tab.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/userInfo/ProfileWindow.h"
#include "src/screens/userInfo/Texts.h"

namespace {
constexpr int kPage = 1602301, kColumns = 4, kBaseSkin = 1;
constexpr double kSnakeScale = 0.8, kGlowHeight = 14;  // room above the first row, for glowing skins
constexpr const char* kLink = "userinfo_skin_list";
constexpr TabRow::TextColors kTabTextColors{{255, 255, 255}, {106, 108, 165}};

// These values index kLists, kNames, built_ and lists_, and kSections, being last, sizes those
// arrays and gives the number of tabs. A new section goes before kSections and needs its entry at
// the same place in both tables, besides numbered nodes in the layout.
enum Section { skins, themed, effects, pendants, kSections };
// Keys under which ownedItems looks up the reply. They must match the data letter for letter,
// "pandants" included.
constexpr const char* kLists[kSections] = {"skins", "ni_skins", "kill_skins", "pandants"};
constexpr const char* kNames[kSections] = {LG::skinData::skin, LG::skinData::niSkin, LG::skinData::killEffect,
                                           LG::skinData::pandant};

struct OwnedItem {
    explicit OwnedItem(const Json& record)
        : id(record["id"].integer()),
          dressValue(record["dressNum"].integer()),
          level(record["lv"].integer()),
          name(record["name"].text()) {}
    int64_t id, dressValue, level;
    std::string name;
};

// Leaves out items that this version of the game doesn't know, and the skin that everybody has.
std::vector<OwnedItem> ownedItems(const Json& data, Section section) {
    std::vector<OwnedItem> items;
    for (const Json& record : data[kLists[section]])
        if (OwnedItem item(record); AM::compareAppVer(item.id)) items.push_back(item);
    if (section != skins) return items;
    const auto base = std::ranges::find(items, kBaseSkin, &OwnedItem::id);
    if (base != items.end()) items.erase(base);
    return items;
}

class SkinPanel : public BaseGame {
public:
    // Without an accid in `para`, the panel shows the wardrobe of PD::user.
    explicit SkinPanel(const Json& para) : accid_(para["accid"].text(PD::user.accid)) {}

    void onEnter() override {
        load("userinfo/skin/skin.csb");
        tabs_.build(
            {.host = *this, .count = kSections, .pagePrefix = "page_", .firstTab = skins, .textColors = kTabTextColors},
            [this](int section) { setSelectTag(Section(section)); });
        // There is no data yet, so this only chooses the tab: build() returns early, and the list
        // is filled when applyItems runs.
        setSelectTag(skins);
        ProfileWindow* window = ProfileWindow::of(this);
        // The profile window requests the same link when it opens, so the reply may be there
        // already. If it isn't, the panel sends its own request below rather than waiting for the
        // window's.
        if (window && window->cachedReply(kLink).exists()) return applyItems(window->cachedReply(kLink));
        auto onReply = [this, window](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // `window` is null when the panel wasn't opened inside a profile. Otherwise the reply
            // is shared, so that a later look into the window's cache finds it.
            if (window) window->storeReply(kLink, reply.data());
            applyItems(reply.data());
        };
        loadWithRetry(this, [=, this] { Machine::requestMsg(kLink, {{"oaccid", accid_}}, ifValid(this, onReply)); });
    }
    void onExit() override { Machine::trackPage(kPage, GPD::TYPE_CLOSE); }

private:
    // Sections count from 0 but the nodes in the layout from 1: nameOf("list_", effects) gives
    // "list_3".
    static std::string nameOf(const char* part, int section) { return part + std::to_string(section + 1); }

    void applyItems(const Json& data) {
        // Must come before build(), which does nothing while data_ is empty.
        data_ = data;
        // The titles of the tabs are counted at once, but only the chosen tab's list is built.
        // With 12 known skins, the base skin among them, the first title reads "皮肤(11)".
        for (int section = 0; section < kSections; ++section)
            tabs_[section].setText("title", std::string(kNames[section]) + "(" +
                                                std::to_string(ownedItems(data, Section(section)).size()) + ")");
        build(Section(tabs_.chosen()));
    }

    void setSelectTag(Section section) {
        tabs_.choose(section);
        build(section);
        if (section == themed) Machine::trackPage(kPage, GPD::TYPE_SHOW);
    }

    // Builds a section's list when its tab is first opened.
    void build(Section section) {
        // A tab opened before the reply isn't marked as built, so applyItems can still build it.
        // Once built, a list is left as it is when its tab is opened again.
        if (!data_.exists() || built_[section]) return;
        built_[section] = true;
        auto host = node(nameOf("list_", section));
        AM::setSize(host, 3, {0, 1});  // down to the lower edge
        AM::setPos(host, {0, -0.5});
        lists_[section].build(
            {.host = host,
             .layout = section == themed ? "userinfo/skin/themed.csb" : "userinfo/skin/piece.csb",
             .columns = kColumns,
             .startPadding = kGlowHeight,
             .emptyHint = node(nameOf("empty_", section))},
            [section](ListCell& cell, const OwnedItem& ownedItem) { fill(cell, ownedItem, section); });
        lists_[section].show(ownedItems(data_, section), {.withAnimation = true, .from = {60, 0}});
    }

    // Themed skins have a layout of their own and are finished by the early return; the lines
    // after it serve the other three sections. Visibility is set from a condition, for true and
    // false alike, so the outcome doesn't depend on what the cell showed before.
    static void fill(ListCell& cell, const OwnedItem& ownedItem, Section section) {
        cell.setText("dressV", std::to_string(ownedItem.dressValue));
        if (section == skins || section == themed)
            showSnakeAt(cell.node("Panel_skin"), ownedItem.id, kSnakeScale, section == skins);
        if (section == themed)
            return AM::setQuality(cell.node<Image>("skinTag"), cell.node<Image>("tagName"),
                                  cell.node<Text>("Text_name"), ownedItem.id);
        cell.setText("Text_name", AM::plainName(ownedItem.name));
        cell.setVisible("Text_Lv", section == skins);
        cell.setText("Text_Lv", "Lv" + std::to_string(ownedItem.level));
        // Stays empty for skins, which are drawn as a snake instead, and for a pendant that isn't
        // in GD::items. An empty name hides the picture, and no file called just ".png" is asked
        // for.
        std::string icon;
        if (section == effects) icon = AM::killSkinPicture(ownedItem.id);
        if (const Item* item = GD::items[ownedItem.id]; item && section == pendants) icon = item->icon;
        cell.setVisible("Image_icon", !icon.empty());
        if (!icon.empty()) cell.setPicture("Image_icon", icon + ".png");
    }

    const std::string accid_;
    // The whole reply is kept, because the lists of tabs that haven't been opened yet are built
    // from it later.
    Json data_;
    TabRow tabs_;
    bool built_[kSections] = {};
    ListOf<OwnedItem> lists_[kSections];
};

// The profile window opens this panel by the same string, in its table kPages, so the two must
// change together.
Panels::Entry entry("SkinPanel", [](const Json& para) { return make<SkinPanel>(para); });
}  // namespace

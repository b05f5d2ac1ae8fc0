// Tests how lists show items, and whether everything in the tables has a picture.
#include "src/parts/goods/Items.h"
#include "engine/draw/Pictures.h"
#include "engine/layout/Layouts.h"
#include "engine/text/BitmapText.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/snakes/Snake.h"
#include "tests/harness.h"

namespace {
// The fixture turns whole node trees into strings, so that a single comparison covers names,
// positions, sizes, scales, order, pictures and texts. A test draws an item into a cell, describes
// the cell, and compares it with another cell or with an expected text.
class Items : public ScreenTest {
protected:
    // Many icons are frames of a sheet and not files of their own, so the sheets have to be loaded
    // before a test draws or looks up a frame. A name that Pictures does not declare is passed
    // over.
    Items() {
        for (const std::string& sheet : SET::loadForeverImage) {
            if (Pictures::isDeclared(sheet)) Pictures::loadSheet(sheet);
        }
    }

    // Describes the visible parts of a node and its children.
    static std::string describe(const Node& node, int depth = 0) {
        // The indentation makes nesting part of the result: the same nodes under another parent
        // give another string.
        std::string look = std::string(size_t(depth), ' ') + node.name();
        // Rounding to hundredths hides noise from floating-point sums: 1.004 and 1 both become 1.
        // The order is converted to double because the values in the braces need one common type.
        for (double number : {node.x(), node.y(), node.width(), node.height(), node.scaleX(), double(node.order())})
            look += " " + Json(std::round(number * 100) / 100).text();
        if (auto* image = dynamic_cast<const Image*>(&node)) look += " " + image->picture();
        if (auto* text = dynamic_cast<const Text*>(&node)) look += " " + text->text();
        if (auto* bitmapText = dynamic_cast<const BitmapText*>(&node)) look += " " + bitmapText->text();
        look += "\n";
        // Children are described in their stored order, so two trees with the same children added
        // in another order count as different.
        for (const Ref<Node>& child : node.children()) look += describe(*child, depth + 1);
        return look;
    }
    // The parameters are taken by value, so the caller's item keeps its own imageView. Without a
    // view, a fresh one is added to the root. The view is returned so that it can be passed in
    // again for the next item, which is how the tests reuse a cell.
    Image* showItem(AM::ItemPara para, Image* view = nullptr) {
        para.imageView = view ? view : root->add<Image>("kit/plus");
        AM::setItemIcon(para);
        return para.imageView;
    }
    // Reduces a tree to its texts, parent before children, with a space after each; hence the
    // trailing spaces in the expected values. The picture of the owned mark becomes the word
    // "owned". Visibility is not looked at, so a hidden text would be listed as well.
    std::string textsIn(const Node& node) {
        std::string result;
        if (auto* text = dynamic_cast<const Text*>(&node)) result = text->text() + " ";
        if (auto* bitmapText = dynamic_cast<const BitmapText*>(&node)) result = bitmapText->text() + " ";
        if (auto* image = dynamic_cast<const Image*>(&node); image && image->picture() == "common/alreadyHave.png")
            result = "owned ";
        for (const Ref<Node>& child : node.children()) result += textsIn(*child);
        return result;
    }
};

TEST_F(Items, ShowsEachKindOfItem) {
    // The rows are made up for this test, so the results depend on the rules for kinds and
    // qualities and not on the real table. Rows 7, 13 and 50 have no quality, and id 99 has no
    // row; these are expected to give no icon.
    GD::items.fill(Json::parse(R"({
        "6": {"itemTpye": 1, "quality": 4, "icon": "g"}, "7": {"itemTpye": 1, "icon": "g"},
        "10": {"itemTpye": 2, "quality": 3, "icon": "s"}, "11": {"itemTpye": 4, "quality": 5, "icon": "s"},
        "12": {"itemTpye": 5, "quality": 2, "icon": "k", "skin": 2001}, "13": {"itemTpye": 5, "icon": "k", "skin": 9},
        "16": {"itemTpye": 16, "quality": 8, "icon": "p"}, "19": {"itemTpye": 9, "quality": 1, "icon": "b"},
        "50": {"itemTpye": 24, "icon": "t"}, "53": {"itemTpye": 24, "quality": 6, "icon": "t"},
        "45001": {"itemTpye": 999, "quality": 3, "icon": "r"}, "45015": {"itemTpye": 999, "quality": 3, "icon": "c"},
        "45008": {"itemTpye": 999, "quality": 3, "icon": "o"}})"));
    struct Case {
        int64_t id;
        const char* expected;  // frame, picture, scale, whether it is in a sheet, badge and its position
    };
    // The quality picks both the frame and the badge: item 11 has quality 5, so it gets
    // itembg_5.png and anomaly5.png. Item 19 shows common/bg_2.png although its row names another
    // icon. The last three rows share kind and quality but differ in scale, so there the id
    // decides.
    for (auto [id, expected] : {Case{6, "itembg_4.png g.png 1.4"},
                                {7, "none"},
                                {99, "none"},
                                {10, "itembg_3.png s.png 0.85 sheet"},
                                {11, "itembg_5.png s.png 0.6 sheet anomaly5.png 2,-2"},
                                {12, "itembg_2.png k.png 0.34 sheet anomaly2.png 6,-6"},
                                {13, "none"},
                                {16, "itembg_8.png p.png 0.34 sheet anomaly8.png 2,-2"},
                                {19, "itembg_1.png common/bg_2.png 1"},
                                {50, "none"},
                                {53, "itembg_6.png t.png 1"},
                                {45001, "itembg_3.png r.png 1 sheet"},
                                {45015, "itembg_3.png c.png 0.35 sheet"},
                                {45008, "itembg_3.png o.png 0.5 sheet"}}) {
        auto icon = AM::getItemIcon(id);
        std::string actual = "none";
        if (icon) {
            actual = icon->itemBg + " " + icon->icon + " " + Json(icon->iconScale).text();
            // The word "sheet" stands for an icon that is a frame of a loaded sheet; without it
            // the icon is a picture file of its own.
            if (icon->iconPlist) actual += " sheet";
            if (!icon->suipianIcon.empty())
                actual += " " + icon->suipianIcon + " " + Json(icon->suipianOffset.x).text() + "," +
                          Json(icon->suipianOffset.y).text();
        }
        EXPECT_EQ(actual, expected) << id;
    }
}

// Draws each item into a view that showed another one before and expects the same tree as in a
// fresh view. Four cases give sixteen pairs, including an item drawn after itself, which would
// reveal parts that are added twice.
TEST_F(Items, ReusesCellsWithoutTraces) {
    // The cases switch on different parts: a count alone, a background with name, scale and
    // progress, an exchanged skin, and a name alone. A new optional part of a cell needs a case
    // here to be covered.
    const std::vector<AM::ItemPara> cases{
        {.itemId = 6, .count = 5},
        {.itemId = 1003, .defaultScale = 0.8, .showBg = true, .showName = true, .count = 12, .afterNum = 30},
        {.itemId = 2, .showBg = true, .count = 1, .changeId = 1002, .changeNum = 20},
        {.itemId = 2001, .showName = true}};
    for (const AM::ItemPara& previous : cases) {
        // The inner call draws the previous item and returns its view, which the outer call then
        // draws over.
        for (const AM::ItemPara& next : cases)
            EXPECT_EQ(describe(*showItem(next, showItem(previous))), describe(*showItem(next)))
                << previous.itemId << " " << next.itemId;
    }
    // The items go into one cell in turn, so the description shows the last one plus whatever the
    // earlier ones left behind.
    auto describeCell = [](const std::vector<AM::CommonItem>& items) {
        Ref<Node> node = Layouts::load("common/item.csb");
        for (const AM::CommonItem& item : items) AM::updateCommonItem(node, item);
        return describe(*node);
    };
    const AM::CommonItem withLight{.itemId = 6, .num = 5, .showName = true, .showLight = true, .showGou = true},
        plain{.itemId = 45001, .num = 2};
    // The first comparison shows that light, name and tick go away again for a plain item; the
    // second, that drawing the light twice does not leave two of them.
    EXPECT_EQ(describeCell({withLight, withLight, plain}), describeCell({plain}));
    EXPECT_EQ(describeCell({plain, withLight, withLight}), describeCell({withLight}));
}

// The picture doesn't depend on the function that fills the cell, nor on its previous item.
TEST_F(Items, ShowsTheItemsOwnPicture) {
    // The simple cell is built by hand with the child names that AM::showItem fills, Image_icon
    // and num. Both cells are kept for all four items, so each picture has to replace the one
    // before.
    Ref<Node> common = Layouts::load("common/item.csb"), simple = make<Image>("kit/plus");
    simple->add<Image>("kit/plus")->setName("Image_icon");
    simple->add<Text>()->setName("num");
    for (const auto& [id, picture] : {std::pair{6, "hall/money_1.png"},
                                      {45001, "prop_45001.png"},
                                      {1002, "skin_head_2.png"},
                                      {4, "hall/money_2.png"}}) {
        const auto icon = AM::getItemIcon(id);
        AM::updateCommonItem(common, {.itemId = id, .num = 2});
        AM::showItem(simple, id, 2, root);
        EXPECT_EQ(common->find<Image>("icon")->picture(), picture) << id;
        EXPECT_EQ(simple->find<Image>("Image_icon")->picture(), picture) << id;
        // In the simple cell the outermost image itself serves as the frame.
        EXPECT_EQ(dynamic_cast<Image&>(*simple).picture(), icon->itemBg) << id;
        EXPECT_EQ(showItem({.itemId = id})->picture(), picture) << id;
        EXPECT_EQ(textsIn(*simple), "x2 ");
    }
    // An item that can't be shown must hide the icon, or the picture of item 4 would stay in the
    // cell.
    AM::showItem(simple, 404, 1, root);
    EXPECT_FALSE(simple->find("Image_icon")->visible());
}

TEST_F(Items, ShowsCountsAndExchangedItems) {
    // Puts seven fragments into the bag. The case without afterNum falls back on this number and
    // shows "7/40".
    BD::ResponsesUpdteItem(Json::parse(R"({"items": [{"itemId": 1002, "itemNum": 7}]})"));
    struct Case {
        const char* description;
        AM::ItemPara para;
        const char* texts;
    };
    // With afterNum 12 and a need of 40 the progress reads "12/40", followed by the count; a need
    // of 0 is shown as 1. An owned skin and a pendant show no progress. For an exchanged skin the
    // text about the exchange replaces the count, but without a count nothing is written at all.
    for (const Case& c : std::vector<Case>{
             {"a count", {.itemId = 45001, .count = "3"}, "x3 "},
             {"none asked for", {.itemId = 45001}, ""},
             {"a name", {.itemId = 45001, .showName = true}, "复活卡 "},
             {"a new skin", {.itemId = 2, .count = 1}, "x1 "},
             {"an owned skin",
              {.itemId = 2, .count = 1, .changeId = 1002, .changeNum = 20},
              "转为草莓奶昔碎片×20 owned "},
             {"an owned skin without a count", {.itemId = 2, .changeId = 1002, .changeNum = 20}, ""},
             {"fragments", {.itemId = 1002, .count = 5, .afterNum = 12, .comDebrisNeed = 40}, "12/40 x5 "},
             {"what the bag holds", {.itemId = 1002, .count = 5, .comDebrisNeed = 40}, "7/40 x5 "},
             {"no need is known", {.itemId = 1002, .count = 5, .afterNum = 12, .comDebrisNeed = 0}, "12/1 x5 "},
             {"of an owned skin", {.itemId = 1002, .count = 5, .ownSkin = true, .afterNum = 12}, "x5 "},
             {"of a pendant", {.itemId = 3501, .count = 5, .afterNum = 12}, "x5 "}})
        EXPECT_EQ(textsIn(*showItem(c.para)), c.texts) << c.description;

    Image* view = root->add<Image>("kit/plus");
    // The description has to be taken before the call, because showItem changes this same view. An
    // unknown item must leave it untouched, even when a background and a count are asked for.
    const std::string before = describe(*view);
    showItem({.itemId = 404, .showBg = true, .count = 1}, view);
    EXPECT_EQ(describe(*view), before);
}

TEST_F(Items, OpensDetailsAtATap) {
    // The tap goes through the screen, so the cell has to hang under the root first.
    Ref<Node> cell = Layouts::load("common/item.csb");
    cell->setPosition({300, 300});
    root->addChild(cell);
    AM::updateCommonItem(cell, {.itemId = 45001, .num = 2, .showInfo = true});
    tap("Panel_touch");
    EXPECT_EQ(driver.text("awardDetail/name"), "复活卡");
    EXPECT_EQ(driver.text("awardDetail/ListView_1"), GD::items[45001]->itemDes);
    EXPECT_EQ(dynamic_cast<Image&>(*driver.node("awardDetail/quality/icon")).picture(), "prop_45001.png");
    EXPECT_FALSE(driver.shown("awardDetail/box"));  // for clothes only
    tap("touch");
    // Only the cell's own count is left, so the detail window has taken its texts with it.
    EXPECT_EQ(textsIn(*root), "x2 ");

    bool isCalled = false;
    // A callback takes precedence over showInfo: the tap runs it and no detail window opens.
    AM::updateCommonItem(cell, {.itemId = 45001, .num = 2, .showInfo = true, .callback = [&] { isCalled = true; }});
    tap("Panel_touch");
    EXPECT_TRUE(isCalled);
    EXPECT_FALSE(hasNode("touch"));
}

TEST_F(Items, HasAPictureForEverythingInTheTables) {
    for (const Item& item : GD::items.rows()) {
        // The quality becomes part of the names of frames and badges, so a number outside 1 to 8
        // would ask for a picture that isn't expected to exist.
        EXPECT_TRUE(item.quality >= 1 && item.quality <= 8 && !item.itemName.empty()) << item.id;
        const auto icon = AM::getItemIcon(item.id);
        // Items without an icon are allowed in the table; only those that claim to have one need a
        // picture.
        if (!icon) continue;
        EXPECT_TRUE(icon->iconPlist ? Pictures::isFrameLoaded(icon->icon) : Pictures::isDeclared(icon->icon))
            << item.id;
    }
    for (const SkinClient& skin : GD::skinClient.rows()) {
        EXPECT_TRUE(GD::items[skin.id]) << skin.id;
        EXPECT_TRUE(Pictures::isFrameLoaded("skin_head_" + std::to_string(skin.id) + ".png")) << skin.id;
        // Goes to twice the skin's count, so for a count of 3 the parts 1 to 6 are asked for, each
        // as the last part and as an ordinary one. Numbers beyond the count must lead to existing
        // art, too.
        for (int i = 1; i <= 2 * skin.count; ++i) {
            for (bool last : {false, true}) {
                // The result is either the name of a frame, which ends with .png, or that of a
                // skeleton, and the two are looked up in different places.
                const std::string art = FightTool::getSkinImg(skin.id, i, last);
                EXPECT_TRUE(art.ends_with(".png") ? Pictures::isFrameLoaded(art) : Skeleton::exists(art)) << art;
            }
        }
    }
    for (const PlainRow& effect : GD::deathEnergy.rows()) {
        const std::string icon = effect["icon"].text();
        // The icon may be a list separated by commas, of which the first entry is used: "12,13"
        // gives 12. Without a comma, find returns npos and substr keeps the whole text.
        EXPECT_TRUE(Pictures::isFrameLoaded("fight_food_2_" + icon.substr(0, icon.find(',')) + ".png")) << effect.id;
    }
}
}  // namespace

// What the activity centre's pages tell and show: their rules, their goods, and what stands there after each tap.

#include "tests/logged_in.h"

namespace {
class CentrePages : public LoggedIn {
protected:
    // With all events running, the pages can be opened by their type, whatever the calendar offers
    // today.
    CentrePages() { playAll({"account allEvents true", "account wallet.diamonds 5000"}); }
    // The old centre is removed first, or a tap or a text could be found in the page before. The
    // pause lets the new page load.
    void open(int type) {
        if (Node* centre = MainScene::root()->find("ActCenterPanel").get()) centre->remove();
        EXPECT_EQ(play("open ActCenterPanel {\"selType\": " + std::to_string(type) + "}"), "");
        driver.wait(1.5);
    }
    void read(const std::string& node, const std::string& text) {
        EXPECT_EQ(play("expect text " + node + " " + text), "");
    }
};

TEST_F(CentrePages, EachExplainsItsOwnRules) {
    const struct {
        int type;
        // A row is the page's type, its button for the rules, and a pattern with words that belong
        // to this page alone.
        const char *button, *says;
    } pages[] = {{-1, "btn_rules", "*每天可以免费摇1次*伊甸园"},
                 {0, "wenhao", "*60级前每级都有等级奖励*装扮值说明"},
                 {17, "btn_rules", "*登录奖励不补发*"},
                 {18, "btn_rules", "*进阶、觉醒霓裳*"},
                 {19, "btn_rules", "*11月24日-1月4日*夜市里的好货每人限购*"},
                 {20, "btn_rules", "*12月15日-1月4日*时光夜市只摆几天*"},
                 {21, "btn_rules", "*小屋每天零点换一批珍藏*时光小屋"},
                 {24, "btn_rules", "*用绿宝石放烟花*四叶草可以在新春集市兑换*"},
                 {26, "btn_rule", "*完成无尽模式的任务*奖票可以兑换钻石*"},
                 {27, "btn_rule", "*关注新朋友*奖票可以提现*请不要填写真实信息*"}};
    for (const auto& page : pages) {
        SCOPED_TRACE(page.type);
        open(page.type);
        tap(page.button);
        read("RulesPanel", page.says);
    }
    // This page is reached through a tab in the centre's list after opening another one, so it
    // doesn't fit into the loop.
    open(25);
    tap("scroll_left/tab_18/touch");
    driver.wait(0.5);
    tap("btn_help");
    read("RulesPanel", "*每充值1元获得10积分*充值排行*");
}

TEST_F(CentrePages, EachGoodTellsItsNameInItsPlace) {
    // Places and names for a few goods of a page. A place is a path, because pages have several
    // nodes of the same name.
    const struct {
        int type;
        std::vector<std::pair<const char*, const char*>> goods;
    } pages[] = {
        {1, {{"cell_0/goods_1", "钻石"}, {"cell_0/goods_2", "春风沙燕碎片"}, {"cell_2/goods_2", "复活卡"}}},
        {17, {{"prizes/prize_1", "飞天小蛇碎片"}, {"cell_3/item_3", "奖券"}}},
        {18, {{"item1/prize", "龙币"}, {"item2/prize", "进阶石"}}},
        {19, {{"cell_2/item_1", "龙币"}, {"cell_2/item_2", "进阶石"}}},
        {20, {{"cell_3/item_1", "钻石"}, {"cell_3/item_2", "金币"}, {"cell_3/item_4", "复活卡"}}},
        {24, {{"lantern_1", "醒狮吉吉碎片"}, {"lantern_4", "钻石"}}},
        {26, {{"slot_1/touch", "奖票"}, {"slot_5/touch", "星星糖"}}},
    };
    for (const auto& page : pages) {
        open(page.type);
        for (const auto& [place, name] : page.goods) {
            SCOPED_TRACE(place);
            tap(place);
            read("awardDetail/name", name);
            // Closes the detail before the next tap. Otherwise it would still show the name of the
            // good before.
            tap("awardDetail/touch");
            driver.wait(0.5);
        }
    }
}
}  // namespace

// Tests rows of players (players/PlayerRow.h): what they show of a record, and that they can be reused.
#include "engine/draw/Pictures.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/players/PlayerRow.h"
#include "src/player/Honor.h"
#include "tests/harness.h"

namespace {
class PlayerRows : public ScreenTest {
protected:
    PlayerRows() {
        Pictures::loadSheet("common/dressIcon");
        for (const char* text : {"txt_nickname", "txt_dw", "txt_star", "txt_rank"}) row->add<Text>()->setName(text);
        for (const char* image : {"sex", "img_zhuangban", "img_dw", "star", "img_rank"})
            row->add<Image>()->setName(image);
        row->child("img_zhuangban")->add<Text>()->setName("levelText");
        PD::setHonor(Json::list({{{"id", 30501}, {"name", "钻石Ⅲ"}, {"icon", 105}, {"star", 5}}}));
    }
    // Returns what is visible in the row: texts, and the names of pictures.
    std::string visibleParts() const {
        std::string result;
        for (const Ref<Node>& part : row->children()) {
            if (!part->visible()) continue;
            if (auto* text = dynamic_cast<Text*>(part.get())) result += text->text() + " ";
            if (auto* image = dynamic_cast<Image*>(part.get()))
                result += (image->picture().empty() ? image->name() : image->picture()) + " ";
            if (Node* level = part->child("levelText")) result += dynamic_cast<Text*>(level)->text() + " ";
        }
        return result;
    }
    Node* row = root->add<Node>();
};

TEST_F(PlayerRows, KeepsNothingOfThePreviousPlayer) {
    AM::showPlayer(ByName(row), AM::PlayerCard({{"nickname", "今天也很长的小蛇"},
                                                {"sex", 2},
                                                {"dress", {{"dress_up_lv", 36}}},
                                                {"rank", {{"id", 30501}, {"star", 3}}}}));
    AM::showBoardRank(ByName(row), 2);
    EXPECT_EQ(visibleParts(),
              "今天也很长的... 钻石Ⅲ ×3 kit/sex-2 fashionIcon2_2.png 36 dw_105.png star hall/rank_2.png ");
    AM::showPlayer(ByName(row), AM::PlayerCard({{"nickname", "月亮邮差"}}));
    AM::showBoardRank(ByName(row), 7);
    EXPECT_EQ(visibleParts(), "月亮邮差 7 ");
}

TEST_F(PlayerRows, ShowsRanksAsMedalsOrText) {
    auto partsForRank = [this](std::optional<int64_t> rank) {
        AM::showPlayer(ByName(row), {});
        AM::showBoardRank(ByName(row), rank);
        return visibleParts();
    };
    EXPECT_EQ(partsForRank(3), "hall/rank_3.png ");
    EXPECT_EQ(partsForRank(4), "4 ");
    for (int rank : {0, -1}) EXPECT_EQ(partsForRank(rank), "未上榜 ");
    EXPECT_EQ(partsForRank({}), "未知 ");
}
}  // namespace

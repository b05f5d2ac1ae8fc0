// Rows of players (players/PlayerRow.h): what a record fills, and what a used row must not keep.
#include "engine/draw/Pictures.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/players/PlayerRow.h"
#include "src/player/Honor.h"
#include "tests/harness.h"

namespace {
// Builds a bare row from named nodes, without a layout file. The functions under test find the
// parts by name through ByName, and seen() turns the result into one line of text.
class PlayerRows : public ScreenTest {
protected:
    PlayerRows() {
        Pictures::loadSheet("common/dressIcon");
        for (const char* text : {"txt_nickname", "txt_dw", "txt_star", "txt_rank"}) row->add<Text>()->setName(text);
        for (const char* image : {"sex", "img_zhuangban", "img_dw", "star", "img_rank"})
            row->add<Image>()->setName(image);
        // The level is a child of img_zhuangban, so hiding the picture hides the number too.
        row->child("img_zhuangban")->add<Text>()->setName("levelText");
        PD::setHonor(Json::list({{{"id", 30501}, {"name", "钻石Ⅲ"}, {"icon", 105}, {"star", 5}}}));
    }
    // What can be seen of the row: texts, and pictures by their name.
    std::string seen() const {
        std::string all;
        // Walks the direct children in the order they were added and skips hidden ones. A part
        // without a picture is listed by its node name, as star is in the first test.
        for (const Ref<Node>& part : row->children()) {
            if (!part->visible()) continue;
            if (auto* text = dynamic_cast<Text*>(part.get())) all += text->text() + " ";
            if (auto* image = dynamic_cast<Image*>(part.get()))
                all += (image->picture().empty() ? image->name() : image->picture()) + " ";
            if (Node* level = part->child("levelText")) all += dynamic_cast<Text*>(level)->text() + " ";
        }
        return all;
    }
    Node* row = root->add<Node>();
};

TEST_F(PlayerRows, AUsedRowKeepsNothingOfThePlayerBefore) {
    AM::showPlayer(ByName(row), AM::PlayerCard({{"nickname", "今天也很长的小蛇"},
                                                {"sex", 2},
                                                {"dress", {{"dress_up_lv", 36}}},
                                                {"rank", {{"id", 30501}, {"star", 3}}}}));
    AM::showBoardRank(ByName(row), 2);
    EXPECT_EQ(seen(), "今天也很长的... 钻石Ⅲ ×3 kit/sex-2 fashionIcon2_2.png 36 dw_105.png star hall/rank_2.png ");
    // This card has just a nickname, so sex, dress and tier must be hidden again. Place 7 likewise
    // replaces the medal of place 2 with a number.
    AM::showPlayer(ByName(row), AM::PlayerCard({{"nickname", "月亮邮差"}}));
    AM::showBoardRank(ByName(row), 7);
    EXPECT_EQ(seen(), "月亮邮差 7 ");
}

TEST_F(PlayerRows, PlacesOfAllKinds) {
    auto shown = [this](std::optional<int64_t> place) {
        // An empty card first leaves nothing but the place to be seen.
        AM::showPlayer(ByName(row), {});
        AM::showBoardRank(ByName(row), place);
        return seen();
    };
    EXPECT_EQ(shown(3), "hall/rank_3.png ");
    EXPECT_EQ(shown(4), "4 ");
    for (int none : {0, -1}) EXPECT_EQ(shown(none), "未上榜 ");
    // The braces make an empty optional, not 0: an unknown place differs from being off the board.
    EXPECT_EQ(shown({}), "未知 ");
}
}  // namespace

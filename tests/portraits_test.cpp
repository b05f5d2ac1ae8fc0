// Who stands where: avatars and their frames, medals, badges and bubbles, which no text tells apart.
#include <map>

#include "engine/io/Files.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Tools/Setting.h"
#include "tests/logged_in.h"

namespace {
// Logs in, leads the game to the boards and the chat, and checks which pictures stand at a place
// and in what order. Each test passes look() a list of steps; a step either leads on in the game
// or has seen() turn the nodes at a place into one line of text, which is compared with a pattern.
// Avatars have hashed file names, so the constructor maps those back to readable ones. The steps
// depend on each other, as a place can be checked only on the screen that earlier steps opened.
class Portraits : public LoggedIn {
protected:
    Portraits() {
        for (int i = 0; i < 12; ++i)
            avatars[md5(SET::host + "/avatar/" + std::to_string(i) + ".png") + ".png"] = "avatar " + std::to_string(i);
    }
    // The pictures on show at and below a node, in their order.
    std::string seen(const Node* node) {
        // A missing node gives "nothing" and a hidden one an empty text, so a failure tells the
        // two apart.
        if (!node) return "nothing";
        if (!node->visible()) return "";
        std::string all;
        if (auto* image = dynamic_cast<const Image*>(node); image && !image->picture().empty()) {
            const std::string& picture = image->picture();
            // Without a slash, rfind gives npos, and npos + 1 is 0, so the whole name is looked
            // up.
            const auto avatar = avatars.find(picture.substr(picture.rfind('/') + 1));
            all = (avatar == avatars.end() ? picture : avatar->second) + " ";
        }
        if (auto* frame = dynamic_cast<const Skeleton*>(node); frame && node->name() == "touxiangkuang")
            all = "in " + frame->playing() + " ";
        for (const Ref<Node>& child : node->children()) all += seen(child.get());
        return all;
    }
    struct Case {
        const char *place, *pictures;  // or a line that leads on
    };
    void look(std::initializer_list<Case> cases) {
        for (const auto& [place, pictures] : cases) {
            // {"tap btn_rank"} leaves pictures null, so it is played as a step, with a wait before
            // the next case.
            if (pictures) {
                const std::string all = seen(driver.node(place));
                EXPECT_TRUE(House::fits(pictures, all)) << place << ": " << all;
            } else {
                EXPECT_EQ(play(place), "") << place;
                driver.wait(0.7);
            }
        }
    }
    std::map<std::string, std::string> avatars;
};

TEST_F(Portraits, OnTheBoardsEachStandsAtTheirOwnPlace) {
    look({{"tap btn_rank"},
          {"climber_1", "*avatar 8 in animation9 *"},
          {"climber_2", "*avatar 4 in animation9 *"},
          {"climber_3", "*avatar 10 in animation10 *"},
          {"RankPanel/cell_1",
           "rank/cell rank/glow-2 hall/rank_2.png avatar 4 in animation9 common/bg_2.png fashionIcon3_2.png "
           "itembg_4.png hall/money_1.png itembg_3.png prop_45011.png "},
          {"tap board_2"},
          {"RankPanel/cell_0", "* family_color_2.png family_frame_5.png family_icon_1.png "},
          {"tap board_4"},
          {"RankPanel/me", "* avatar 2 in animation0 *"},
          {"selfInfo2", "rank/cell_me.png avatar 2 in animation0 common/bg_2.png fashionIcon1_2.png dw_101.png *"},
          {"RankPanel/cell_0", "* avatar 9 in animation8 common/bg_2.png fashionIcon2_2.png dw_108.png *"}});
}

TEST_F(Portraits, WhoTalksIsSeenWithTheirFrameAndBubble) {
    look({{"tap chatBtn"},
          {"TextWidget", "avatar 10 in animation4 common/bg_2.png fashionIcon2_2.png talk/box-47531.png "},
          {"TextWidget#3", "avatar 11 in animation4 common/bg_2.png fashionIcon2_2.png talk/box-47000.png "}});
}
}  // namespace

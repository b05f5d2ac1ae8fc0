// Tests pictures from links on nodes that show one player after another.
#include "engine/widgets/Widgets.h"
#include "src/base/settings/Setting.h"
#include "src/parts/players/Avatar.h"
#include "tests/logged_in.h"

namespace {
class Avatars : public LoggedIn {
protected:
    Avatars() {
        head = MainScene::root()->add<Node>();
        head->setSize({100, 100});
    }
    static std::string linkOf(int number) { return SET::host + "/avatar/" + std::to_string(number) + ".png"; }
    void script(int number, ServerScript behaviour) {
        app.runOnServer([&](LocalServer& server) {
            server.script("/avatar/" + std::to_string(number) + ".png", std::move(behaviour));
        });
    }
    std::string shownPicture() {
        EXPECT_EQ(std::count_if(head->children().begin(), head->children().end(),
                                [](const Ref<Node>& child) { return child->name() == "head_image_add"; }),
                  1);
        return head->child<Image>("head_image_add")->picture();
    }

    const std::string placeholder = "hall/head_yuan";
    Node* head = nullptr;
};
}  // namespace

TEST_F(Avatars, IgnoresASlowAvatarOfThePreviousPlayer) {
    script(41, {.action = ServerScript::Action::delay, .seconds = 2});
    AM::addHead(head, linkOf(41));
    EXPECT_EQ(shownPicture(), placeholder);
    AM::addHead(head, linkOf(42));
    driver.wait(1);
    const std::string nextPicture = shownPicture();
    EXPECT_NE(nextPicture, placeholder);
    driver.wait(2);
    EXPECT_EQ(shownPicture(), nextPicture);
    AM::addHead(head, linkOf(41), {.isClip = true});  // the slow picture has arrived in the cache
    EXPECT_NE(shownPicture(), nextPicture);
    EXPECT_NE(shownPicture(), placeholder);
}

TEST_F(Avatars, DownloadsAnInvalidPictureAgain) {
    script(43, {.body = "<html>come back later</html>", .times = 1});
    for (bool isValidNow : {false, true}) {
        AM::addHead(head, linkOf(43));
        EXPECT_EQ(shownPicture(), placeholder);
        driver.wait(1);
        EXPECT_EQ(shownPicture() != placeholder, isValidNow);
    }
}

// Decoding a large photo takes seconds, so it must not happen for each message in a chat.
TEST_F(Avatars, DecodesAPictureOnceForAllNodes) {
    Node* other = MainScene::root()->add<Node>();
    for (Node* node : {head, other, other}) {
        AM::addHead(node, linkOf(44));
        driver.wait(1);
    }
    EXPECT_EQ(head->child<Image>("head_image_add")->frame(), other->child<Image>("head_image_add")->frame());
}

TEST_F(Avatars, OpensProfilesOfPlayersOnly) {
    AM::addHead(head, "", {.accid = "100777"});
    EXPECT_TRUE(head->child("head_click_image"));
    AM::addHead(head, "", {.accid = "dozov-adurido"});  // the sender of the chat's system messages
    EXPECT_FALSE(head->child("head_click_image"));
}

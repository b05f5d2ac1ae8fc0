// Pictures from links on nodes that are used for one player after another.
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
    static std::string link(int number) { return SET::host + "/avatar/" + std::to_string(number) + ".png"; }
    void script(int number, ServerScript what) {
        house.runOnServer(
            [&](LocalServer& server) { server.script("/avatar/" + std::to_string(number) + ".png", std::move(what)); });
    }
    std::string shown() {
        EXPECT_EQ(std::count_if(head->children().begin(), head->children().end(),
                                [](const Ref<Node>& child) { return child->name() == "head_image_add"; }),
                  1);
        return head->child<Image>("head_image_add")->picture();
    }

    const std::string placeholder = "hall/head_yuan";
    Node* head = nullptr;
};
}  // namespace

TEST_F(Avatars, ASlowOneDoesNotCoverTheNextPlayer) {
    script(41, {.action = ServerScript::Action::delay, .seconds = 2});
    AM::addHead(head, link(41));
    EXPECT_EQ(shown(), placeholder);
    AM::addHead(head, link(42));
    driver.wait(1);
    const std::string next = shown();
    EXPECT_NE(next, placeholder);
    driver.wait(2);
    EXPECT_EQ(shown(), next);
    AM::addHead(head, link(41), {.isClip = true});  // it came all the same, and is there at once
    EXPECT_NE(shown(), next);
    EXPECT_NE(shown(), placeholder);
}

TEST_F(Avatars, WhatIsNoPictureIsFetchedAgain) {
    script(43, {.body = "<html>come back later</html>", .times = 1});
    for (bool whole : {false, true}) {
        AM::addHead(head, link(43));
        EXPECT_EQ(shown(), placeholder);
        driver.wait(1);
        EXPECT_EQ(shown() != placeholder, whole);
    }
}

// However often somebody talks: unpacking a large photo takes seconds.
TEST_F(Avatars, APlayersPictureIsUnpackedOnceForAllPlaces) {
    Node* other = MainScene::root()->add<Node>();
    for (Node* node : {head, other, other}) {
        AM::addHead(node, link(44));
        driver.wait(1);
    }
    EXPECT_EQ(head->child<Image>("head_image_add")->frame(), other->child<Image>("head_image_add")->frame());
}

TEST_F(Avatars, OnlyPlayersHaveAProfile) {
    AM::addHead(head, "", {.accid = "100777"});
    EXPECT_TRUE(head->child("head_click_image"));
    AM::addHead(head, "", {.accid = "dozov-adurido"});  // who sends the chat's own messages
    EXPECT_FALSE(head->child("head_click_image"));
}

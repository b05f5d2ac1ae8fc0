// Tests of the events of an edit box, and of the text that it accepts.

#include "engine/text/TextField.h"
#include "tests/on_stage.h"

namespace {
class TextFieldTest : public OnStage {
protected:
    TextFieldTest() {
        field = root->add<TextField>();
        field->setSize({300, 40});
        field->setPosition({200, 100});
        field->onEvent([this](TextField::Event event) {
            // Indexed by the value of the event, so the names must keep the order of the enum.
            constexpr const char* kNames[] = {"began ", "changed ", "ended ", "returned "};
            events += kNames[int(event)];
        });
    }
    void press(std::initializer_list<int> keys) {
        for (int key : keys) {
            Input::key(key, true);
            Input::key(key, false);
        }
        Loop::tick();
    }
    void type(const std::string& text) {
        Input::text(text);
        Loop::tick();
    }
    // Empties the record too, so each check sees only the events since the previous one.
    std::string takeEvents() { return std::exchange(events, {}); }

    Ref<TextField> field;
    std::string events;
};
}  // namespace

TEST_F(TextFieldTest, RaisesEventsInOrder) {
    tap({200, 100});
    EXPECT_EQ(takeEvents(), "began ");
    // Text still being composed by an input method is neither part of text() nor a change; only
    // the committed text is.
    Input::setComposition("ni");
    Input::setComposition("nihao");
    Loop::tick();
    EXPECT_EQ(takeEvents(), "");
    EXPECT_EQ(field->text(), "");
    type("你好");
    EXPECT_EQ(takeEvents(), "changed ");
    press({keyBackspace});
    EXPECT_EQ(takeEvents(), "changed ");
    press({keyReturn});
    EXPECT_EQ(takeEvents(), "ended returned ");
    EXPECT_EQ(field->text(), "你");
    field->startEditing();
    // A tap elsewhere ends editing without `returned`, and what is typed afterwards no longer
    // reaches the field.
    tap({600, 600});
    EXPECT_EQ(takeEvents(), "began ended ");
    type("x");
    EXPECT_EQ(field->text(), "你");
}

TEST_F(TextFieldTest, RemovingTheFieldRaisesNoEvent) {
    field->startEditing();
    // Drops `began`, so that the next check sees only what the removal raises.
    takeEvents();
    field->remove();
    EXPECT_EQ(takeEvents(), "");
    EXPECT_EQ(TextField::focused(), nullptr);
}

TEST_F(TextFieldTest, HandlerMayRemoveTheField) {
    auto* other = root->add<TextField>();
    // Replaces the handler of the fixture, so each call adds just an x: one for `began` and one
    // for `ended`, when the focus moves to the other field. The field is thus removed while it is
    // still raising an event.
    field->onEvent([&](TextField::Event event) {
        events += "x";
        if (event == TextField::Event::ended) field->remove();
    });
    field->startEditing();
    other->startEditing();
    EXPECT_EQ(takeEvents(), "xx");  // the field is gone before `returned`
    EXPECT_EQ(TextField::focused(), other);
}

TEST_F(TextFieldTest, HandlerMayChangeTheText) {
    int changes = 0;
    field->onEvent([&](TextField::Event event) {
        if (event != TextField::Event::changed) return;
        ++changes;
        std::string digits;
        for (char c : field->text()) {
            if (std::isdigit(c)) digits += c;
        }
        // Setting the text from code raises no `changed`; otherwise this handler would call itself
        // and the count would exceed two.
        field->setText(digits);
    });
    field->setText("15");
    field->startEditing();
    press({keyLeft});
    // Typed between 1 and 5, this gives 12a35, which the handler cuts to 1235. A caret left at
    // index 4 would now be behind the 5, and the next digit would make 12354.
    type("2a3");
    type("4");  // the caret stayed where the player typed
    EXPECT_EQ(field->text(), "12345");
    EXPECT_EQ(changes, 2);
}

TEST_F(TextFieldTest, LimitsTheLengthOfTypedAndPastedText) {
    struct Case {
        bool multiline;
        const char *before, *pasted, *after;
    };
    const Case cases[] = {
        {false, "", "兑换码123456", "兑换码12"},
        {false, "兑换码1", "👍🏽", "兑换码1"},  // one emoji of two characters isn't split
        {false, "", "一\r\n二\t三", "一二三"},
        {true, "", "一\r\n二", "一\n二"},
        {false, "", "\xFF好", "\uFFFD好"},
    };
    // The limit counts code points. In the second case four are present and the emoji needs two,
    // so it is dropped whole. A single line loses breaks and tabs, while several lines keep each
    // \r\n as \n.
    field->setMaxLength(5);
    field->startEditing();
    for (const Case& c : cases) {
        field->setMultiline(c.multiline);
        field->setText(c.before);
        type(c.pasted);
        EXPECT_EQ(field->text(), c.after);
    }
}

TEST_F(TextFieldTest, CaretMovesByWholeEmoji) {
    field->startEditing();
    type("a👨‍👩‍👧‍👦b");
    // Left steps over the b, then one Backspace deletes all seven code points of the family.
    press({keyLeft, keyBackspace});
    EXPECT_EQ(field->text(), "ab");
    // Delete removes the a behind the caret, and End puts the caret after the b.
    press({keyHome, keyDelete, keyEnd});
    type("c");
    EXPECT_EQ(field->text(), "bc");
    tap({55, 100});  // in front of the first letter
    type("a");
    EXPECT_EQ(field->text(), "abc");
}

TEST_F(TextFieldTest, IgnoresTapsWhenReadOnly) {
    field->setReadOnly(true);
    tap({200, 100});
    EXPECT_EQ(takeEvents(), "");
}

#pragma once
// An edit box.
// Its events are `began`, `changed` (only for committed text, not while an input method composes), `ended` and
// `returned`, which follows `ended` if the return key was pressed. Changing the text in a handler or removing the field
// raises no event.

#include <functional>

#include "engine/text/Text.h"

class TextField : public Node {
public:
    enum class Event : uint8_t { began, changed, ended, returned };
    // The keyboard that a phone should offer. It doesn't restrict the text.
    enum class KeyboardKind : uint8_t { any, number, decimal, phone, web };

    TextField();
    const std::string& text() const;
    void setText(std::string text);
    size_t caret() const;  // in bytes of the text; after an edit, behind the new text
    const std::string& placeholder() const;
    void setPlaceholder(std::string text);                                // keeps its colour and size
    void setPlaceholder(std::string text, Color color, double size = 0);  // size 0: that of the field
    void setMaxLength(int characters);                                    // 0: no limit; also cuts pasted text
    void setStyle(TextStyle style);
    void setAlign(Align align);
    void setMultiline(bool on);
    bool isMultiline() const;
    void setReadOnly(bool on);
    void setPassword(bool on);
    void setKeyboard(KeyboardKind kind);
    void onEvent(std::function<void(Event)> fn);
    void startEditing();                      // begins to edit without a tap
    void stopEditing(bool byReturn = false);  // `byReturn`: the return key was pressed
    bool isEditing() const;
    static TextField* focused();

    void enterText(const std::string& committed);  // typed, pasted or from an input method
    void setComposition(const std::string& unfinished);
    void keyPressed(int key);  // keys that aren't text: delete, arrows, home, end, return

    void draw(Canvas&) override;
    void onExit() override;
    void setSize(Size s) override;

protected:
    ~TextField() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void handleTouch(TouchPhase phase, const Touch& touch) override;

private:
    struct Impl;
    void notify(Event event);
    void change(size_t from, size_t to, const std::string& replacement);
    void moveCaret(size_t to);
    void reshape();
    std::unique_ptr<Impl> impl_;
};

#pragma once
// An edit box. Events: began, changed (committed text only, never while an input method composes), ended, returned.
// Every end of editing raises `ended`, and after the return key then `returned`. A handler may rewrite the text, which raises
// nothing. Removing the field raises nothing.

#include <functional>

#include "engine/text/Text.h"

class TextField : public Node {
public:
    enum class Event : uint8_t { began, changed, ended, returned };
    enum class KeyboardKind : uint8_t { any, number, decimal, phone, web };  // what a phone offers; filters nothing

    TextField();
    const std::string& text() const;
    void setText(std::string text);
    size_t caret() const;  // in bytes of the text; after a change behind what was typed
    const std::string& placeholder() const;
    void setPlaceholder(std::string text);                                // keeps its look
    void setPlaceholder(std::string text, Color color, double size = 0);  // size 0: the field's own
    void setMaxLength(int characters);                                    // 0: none; cuts pasted text too
    void setStyle(TextStyle style);
    void setAlign(Align align);
    void setMultiline(bool on);
    bool multiline() const;
    void setReadOnly(bool on);
    void setPassword(bool on);
    void setKeyboard(KeyboardKind kind);
    void onEvent(std::function<void(Event)> fn);
    void edit();                         // start editing by code
    void finish(bool byReturn = false);  // end it
    bool editing() const;
    static TextField* active();

    void enterText(const std::string& committed);  // by the input: typed, pasted or from an input method
    void setComposition(const std::string& unfinished);
    void keyPressed(int key);  // delete, arrows, home, end, return

    void draw(Canvas&) override;
    void onExit() override;
    void setSize(Size s) override;

protected:
    ~TextField() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    void handleTouch(TouchPhase phase, const Touch& touch) override;

private:
    struct Body;
    void notify(Event event);
    void change(size_t from, size_t to, const std::string& by);
    void moveCaret(size_t to);
    void reshape();
    std::unique_ptr<Body> body_;
};

#pragma once
// An edit box. Events: began, changed (committed text only, never while an input method composes), ended, returned. Every end of
// editing raises `ended`, then `returned`. A handler may rewrite the text, which raises nothing. Removing the field raises nothing.

#include "engine/text/Text.h"

class TextField : public Node {
public:
    enum class Event : uint8_t { began, changed, ended, returned };
    enum class Keyboard : uint8_t { any, number, decimal, phone, web };

    TextField();
    const std::string& text() const;
    void setText(std::string text);
    void setPlaceholder(std::string text, Color color = {170, 170, 190, 255});
    void setMaxLength(int characters);  // 0: none; cuts pasted text too
    void setStyle(TextStyle style);
    const TextStyle& style() const;
    void setAlign(Align align);
    void setMultiline(bool on);
    void setReadOnly(bool on);
    void setPassword(bool on);
    void setKeyboard(Keyboard kind);
    void onEvent(std::function<void(Event)> fn);
    void edit();     // start editing by code
    void finish();   // end it
    bool editing() const;
    static TextField* active();

    void typed(const std::string& committed);      // by the input
    void composing(const std::string& unfinished);
    void keyPressed(int key);                      // delete, arrows, home, end, return
    void paste();

    void draw(Canvas&) override;
    void onExit() override;
    void setSize(Size s) override;
    void setGlobalOrder(int order) override;

protected:
    ~TextField() override;
    Ref<Node> fresh() const override;
    void copyLook(const Node& from, bool handlers) override;

private:
    struct Body;
    std::unique_ptr<Body> body_;
};

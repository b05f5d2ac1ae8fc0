#include "engine/text/TextField.h"

#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/input/Touch.h"
#include "engine/text/Graphemes.h"
#include "engine/text/Keyboard.h"
#include "engine/text/TextFieldView.h"

namespace {
constexpr int kBlinkTicks = 30;
constexpr const char* kPasswordDot = "●";  // for each letter of a password

TextField* current = nullptr;

size_t bytesOf(std::string_view text, size_t signs) {
    size_t at = 0;
    for (; signs > 0 && at < text.size(); --signs) nextGrapheme(text, at);
    return at;
}

size_t graphemeBefore(std::string_view text, size_t end) {
    size_t last = 0;
    for (size_t at = 0; at < end; nextGrapheme(text, at)) last = at;
    return last;
}

size_t graphemeAfter(std::string_view text, size_t at) {
    if (at < text.size()) nextGrapheme(text, at);
    return at;
}
}  // namespace

struct TextField::Body {
    std::string text, unfinished, placeholder;
    TextStyle style;
    Color placeholderColor{98, 100, 128, 255};
    double placeholderSize = 0;
    int maxLength = 0;
    bool readOnly = false, password = false;
    TextField::KeyboardKind keyboard = TextField::KeyboardKind::any;
    std::function<void(Event)> handler;
    size_t caret = 0;             // in bytes of the text
    uint64_t caretMovedTick = 0;  // the tick; a moving caret does not blink
    TextFieldView view;

    void append(std::string_view part) {
        Fonts::Line more = Fonts::glyphs(part, style);
        if (password && !more.empty()) std::fill(more.begin(), more.end(), Fonts::glyphs(kPasswordDot, style)[0]);
        view.letters.insert(view.letters.end(), more.begin(), more.end());
    }

    // What may be taken over from a typed or pasted text.
    std::string accepted(const std::string& committed) const {
        std::string sound = Utf8::sanitized(committed), taken;
        int room = maxLength > 0 ? maxLength - Utf8::length(text) : INT32_MAX;
        for (size_t at = 0; at < sound.size();) {
            Grapheme sign = nextGrapheme(sound, at);
            bool lineBreak = sign.letter == '\n' && view.multiline;
            if (!lineBreak && (sign.letter < ' ' || sign.letter == keyDelete)) continue;
            room -= Utf8::length(sign.text);
            if (room < 0) break;
            taken += sign.text;
        }
        return taken;
    }
};

TextField::TextField() : body_(std::make_unique<Body>()) {
    setTouchEnabled(true);
    reshape();
}

TextField::~TextField() {
    if (current == this) current = nullptr;
}

TextField* TextField::active() { return current; }
bool TextField::editing() const { return current == this; }
bool TextField::multiline() const { return body_->view.multiline; }
const std::string& TextField::text() const { return body_->text; }
size_t TextField::caret() const { return body_->caret; }
const std::string& TextField::placeholder() const { return body_->placeholder; }
void TextField::setMaxLength(int characters) { body_->maxLength = characters; }
void TextField::setReadOnly(bool on) { body_->readOnly = on; }
void TextField::setKeyboard(KeyboardKind kind) { body_->keyboard = kind; }
void TextField::onEvent(std::function<void(Event)> fn) { body_->handler = std::move(fn); }

void TextField::setText(std::string text) {
    if (text == body_->text) return;
    // A handler that strikes out what was just typed leaves the caret where it is.
    std::string after = body_->text.substr(body_->caret);
    body_->caret = text.ends_with(after) ? text.size() - after.size() : text.size();
    body_->text = std::move(text);
    reshape();
}

void TextField::setPlaceholder(std::string text) {
    body_->placeholder = std::move(text);
    reshape();
}

void TextField::setPlaceholder(std::string text, Color color, double size) {
    body_->placeholderColor = color;
    body_->placeholderSize = size;
    setPlaceholder(std::move(text));
}

void TextField::setStyle(TextStyle style) {
    body_->style = std::move(style);
    reshape();
}

void TextField::setAlign(Align align) {
    body_->view.align = align;
    reshape();
}

void TextField::setMultiline(bool on) {
    body_->view.multiline = on;
    reshape();
}

void TextField::setPassword(bool on) {
    body_->password = on;
    reshape();
}

void TextField::setSize(Size s) {
    Node::setSize(s);
    reshape();
}

void TextField::reshape() {
    Body& body = *body_;
    TextFieldView& view = body.view;
    view.size = size();
    view.letters.clear();
    body.append(std::string_view(body.text).substr(0, body.caret));
    view.composedFrom = view.letters.size();
    body.append(body.unfinished);
    view.caret = view.letters.size();
    body.append(std::string_view(body.text).substr(body.caret));
    view.style = body.style;
    if (view.letters.empty()) {
        view.style.color = body.placeholderColor;
        view.style.outlineWidth = 0;
        if (body.placeholderSize > 0) view.style.size = body.placeholderSize;
        view.letters = Fonts::glyphs(body.placeholder, view.style);
    }
    view.place(editing());
    body.caretMovedTick = Clock::ticks();
    if (editing()) ::Keyboard::open(toWorld().boundsOf({0, view.caretFoot().y, width(), view.lineHeight()}));
}

// --- Editing

void TextField::notify(Event event) {
    Ref<Node> held = this;
    if (auto handler = body_->handler) guarded("text field", [&] { handler(event); });
}

void TextField::edit() {
    if (editing() || body_->readOnly || !running()) return;
    if (current) current->finish();
    if (current || !running()) return;  // a handler of the other one had its own plans
    current = this;
    body_->caret = body_->text.size();
    reshape();
    notify(Event::began);
}

void TextField::finish(bool byReturn) {
    if (!editing()) return;
    Ref<Node> held = this;
    current = nullptr;
    ::Keyboard::close();
    body_->unfinished.clear();
    reshape();
    notify(Event::ended);
    if (byReturn && isValid()) notify(Event::returned);
}

void TextField::onExit() {
    if (!editing()) return;
    current = nullptr;
    ::Keyboard::close();
    body_->unfinished.clear();
    reshape();
}

void TextField::handleTouch(TouchPhase phase, const Touch& touch) {
    if (phase != TouchPhase::ended) return;
    edit();
    if (editing() && body_->unfinished.empty() && !body_->text.empty()) {
        moveCaret(bytesOf(body_->text, body_->view.letterNear(localPoint(touch.point))));
    }
}

void TextField::enterText(const std::string& committed) {
    body_->unfinished.clear();
    std::string taken = body_->accepted(committed);
    change(body_->caret, body_->caret, taken);
}

void TextField::setComposition(const std::string& unfinished) {
    body_->unfinished = Utf8::sanitized(unfinished);
    reshape();
}

void TextField::change(size_t from, size_t to, const std::string& by) {
    body_->text.replace(from, to - from, by);
    moveCaret(from + by.size());
    if (from != to || !by.empty()) notify(Event::changed);
}

void TextField::moveCaret(size_t to) {
    body_->caret = to;
    reshape();
}

void TextField::keyPressed(int key) {
    Body& body = *body_;
    if (!body.unfinished.empty()) return;  // the input method's own
    auto moveLine = [&](int down) {
        Vec2 at = body.view.caretFoot() + Vec2{0, body.view.lineHeight() * (0.5 - down)};
        moveCaret(bytesOf(body.text, body.view.letterNear(at)));
    };
    switch (key) {
        case keyBackspace:
            return change(graphemeBefore(body.text, body.caret), body.caret, "");
        case keyDelete:
            return change(body.caret, graphemeAfter(body.text, body.caret), "");
        case keyLeft:
            return moveCaret(graphemeBefore(body.text, body.caret));
        case keyRight:
            return moveCaret(graphemeAfter(body.text, body.caret));
        case keyUp:
            return body.text.empty() ? void() : moveLine(-1);
        case keyDown:
            return body.text.empty() ? void() : moveLine(1);
        case keyHome:
            return moveCaret(0);
        case keyEnd:
            return moveCaret(body.text.size());
        case keyReturn:
            return body.view.multiline ? enterText("\n") : finish(true);
        default:
            return;
    }
}

void TextField::draw(Canvas& canvas) {
    bool lit = (Clock::ticks() - body_->caretMovedTick) / kBlinkTicks % 2 == 0;
    body_->view.draw(canvas, editing() && lit);
}

Ref<Node> TextField::newInstance() const { return make<TextField>(); }

void TextField::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const Body& other = *static_cast<const TextField&>(from).body_;
    auto handler = handlers ? other.handler : nullptr;
    *body_ = other;
    body_->handler = std::move(handler);
    body_->unfinished.clear();
    reshape();
}

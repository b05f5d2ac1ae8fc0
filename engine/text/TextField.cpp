/*
 * Edits a text: it keeps the committed text, the unfinished part from an input method and the
 * caret, and has a TextFieldView place and draw the letters. At most one field is edited at a
 * time, the one in `activeField`. Typed text and deletions pass through change(), which moves the
 * caret, lays everything out again and only then tells the handler. Handlers may change the text,
 * end the editing or drop the field, so little may be done after notify() without checking the
 * state again.
 */
#include "engine/text/TextField.h"

#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/input/Touch.h"
#include "engine/text/Graphemes.h"
#include "engine/text/Keyboard.h"
#include "engine/text/TextFieldView.h"

namespace {
constexpr int kBlinkTicks = 30;
constexpr const char* kPasswordDot = "●";  // for each character of a password

// Doesn't own the field, so the destructor and onExit() must reset it.
TextField* activeField = nullptr;

// Turns a number of graphemes into an offset in bytes: for "éa" with a two-byte "é", 1 gives 2 and
// 2 gives 3. A number that is too large gives the end of the text.
size_t bytesOf(std::string_view text, size_t graphemes) {
    size_t at = 0;
    for (; graphemes > 0 && at < text.size(); --graphemes) nextGrapheme(text, at);
    return at;
}

// Walks from the start, because nextGrapheme() only goes forwards. At offset 0 it returns 0, so a
// backspace there deletes nothing.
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

struct TextField::Impl {
    std::string text, unfinished, placeholder;
    TextStyle style;
    Color placeholderColor{98, 100, 128, 255};
    double placeholderSize = 0;
    int maxLength = 0;
    bool readOnly = false, password = false;
    TextField::KeyboardKind keyboard = TextField::KeyboardKind::any;
    std::function<void(Event)> handler;
    // Must not exceed the length of the text: reshape() cuts the text here, and substr() throws
    // beyond the end.
    size_t caret = 0;  // in bytes of the text
    // When the caret was last moved. A moving caret doesn't blink.
    uint64_t caretMovedTick = 0;
    TextFieldView view;

    void append(std::string_view part) {
        Fonts::Line added = Fonts::glyphs(part, style);
        // Letters are replaced one for one after they were made, so an index into the letters
        // means the same with and without dots.
        if (password && !added.empty()) std::fill(added.begin(), added.end(), Fonts::glyphs(kPasswordDot, style)[0]);
        view.letters.insert(view.letters.end(), added.begin(), added.end());
    }

    // Returns the part of a typed or pasted text that the field accepts.
    std::string accepted(const std::string& committed) const {
        std::string clean = Utf8::sanitized(committed), result;
        // Negative if setText() has set more than the limit allows; then nothing is accepted.
        int room = maxLength > 0 ? maxLength - Utf8::length(text) : INT32_MAX;
        for (size_t at = 0; at < clean.size();) {
            Grapheme grapheme = nextGrapheme(clean, at);
            bool lineBreak = grapheme.letter == '\n' && view.multiline;
            // Drops control characters such as tabs, and line breaks too in a field of one line.
            if (!lineBreak && (grapheme.letter < ' ' || grapheme.letter == keyDelete)) continue;
            room -= Utf8::length(grapheme.text);
            // A grapheme is taken whole or not at all, and the first that doesn't fit ends the
            // text. With room for 3 and graphemes of length 1, 2 and 1, the first two are taken.
            if (room < 0) break;
            result += grapheme.text;
        }
        return result;
    }
};

TextField::TextField() : impl_(std::make_unique<Impl>()) {
    setTouchEnabled(true);
    reshape();
}

TextField::~TextField() {
    if (activeField == this) activeField = nullptr;
}

TextField* TextField::focused() { return activeField; }
bool TextField::isEditing() const { return activeField == this; }
bool TextField::isMultiline() const { return impl_->view.multiline; }
const std::string& TextField::text() const { return impl_->text; }
size_t TextField::caret() const { return impl_->caret; }
const std::string& TextField::placeholder() const { return impl_->placeholder; }
// Applies to text entered from now on; text already in the field isn't cut.
void TextField::setMaxLength(int characters) { impl_->maxLength = characters; }
void TextField::setReadOnly(bool on) { impl_->readOnly = on; }
void TextField::setKeyboard(KeyboardKind kind) { impl_->keyboard = kind; }
void TextField::onEvent(std::function<void(Event)> fn) { impl_->handler = std::move(fn); }

void TextField::setText(std::string text) {
    if (text == impl_->text) return;
    // The caret stays in front of the same text, for example when a handler removes what was just typed.
    std::string after = impl_->text.substr(impl_->caret);
    // If "b" is removed from "abcd" with the caret behind it, the new text "acd" still ends with
    // "cd", so the caret goes to 3 - 2 = 1. If the end differs, the caret goes behind the whole
    // text.
    impl_->caret = text.ends_with(after) ? text.size() - after.size() : text.size();
    impl_->text = std::move(text);
    reshape();
}

void TextField::setPlaceholder(std::string text) {
    impl_->placeholder = std::move(text);
    reshape();
}

void TextField::setPlaceholder(std::string text, Color color, double size) {
    impl_->placeholderColor = color;
    impl_->placeholderSize = size;
    setPlaceholder(std::move(text));
}

void TextField::setStyle(TextStyle style) {
    impl_->style = std::move(style);
    reshape();
}

void TextField::setAlign(Align align) {
    impl_->view.align = align;
    reshape();
}

void TextField::setMultiline(bool on) {
    impl_->view.multiline = on;
    reshape();
}

void TextField::setPassword(bool on) {
    impl_->password = on;
    reshape();
}

void TextField::setSize(Size s) {
    Node::setSize(s);
    reshape();
}

// Builds the letters in three parts: the text before the caret, the unfinished text and the rest.
// The caret of the field counts bytes, that of the view counts letters. For "abcd" with the caret
// at 2 and "xy" unfinished, `composedFrom` is 2 and the view's caret is 4.
void TextField::reshape() {
    Impl& body = *impl_;
    TextFieldView& view = body.view;
    view.size = size();
    view.letters.clear();
    body.append(std::string_view(body.text).substr(0, body.caret));
    view.composedFrom = view.letters.size();
    body.append(body.unfinished);
    view.caret = view.letters.size();
    body.append(std::string_view(body.text).substr(body.caret));
    // Set anew each time, because the placeholder below changes the view's copy.
    view.style = body.style;
    if (view.letters.empty()) {
        view.style.color = body.placeholderColor;
        view.style.outlineWidth = 0;
        if (body.placeholderSize > 0) view.style.size = body.placeholderSize;
        view.letters = Fonts::glyphs(body.placeholder, view.style);
    }
    view.place(isEditing());
    body.caretMovedTick = Clock::ticks();
    // Repeated at each change, so that the keyboard knows where the line with the caret is now.
    if (isEditing()) ::Keyboard::open(toWorld().boundsOf({0, view.caretBottom().y, width(), view.lineHeight()}));
}

// --- Editing

void TextField::notify(Event event) {
    // The handler may drop the last reference to this field.
    Ref<Node> keepAlive = this;
    // Calls a copy, since the handler may replace itself through onEvent() while it runs.
    if (auto handler = impl_->handler) guarded("text field", [&] { handler(event); });
}

void TextField::startEditing() {
    if (isEditing() || impl_->readOnly || !isInScene()) return;
    if (activeField) activeField->stopEditing();
    if (activeField || !isInScene()) return;  // the handler of the other field has decided otherwise
    // Must come before reshape(), which opens the keyboard and scrolls to the caret only for the
    // field being edited.
    activeField = this;
    impl_->caret = impl_->text.size();
    reshape();
    notify(Event::began);
}

void TextField::stopEditing(bool byReturn) {
    if (!isEditing()) return;
    // Needed besides the reference in notify(), because the field is still used after that call
    // returns.
    Ref<Node> keepAlive = this;
    // Reset first, so that reshape() doesn't open the keyboard again, a nested call returns at
    // once and the handler can start another field.
    activeField = nullptr;
    ::Keyboard::close();
    impl_->unfinished.clear();
    reshape();
    notify(Event::ended);
    if (byReturn && isValid()) notify(Event::returned);
}

// Repeats the steps of stopEditing() rather than calling it, because that would notify the
// handler.
void TextField::onExit() {
    if (!isEditing()) return;
    activeField = nullptr;
    ::Keyboard::close();
    impl_->unfinished.clear();
    reshape();
}

void TextField::handleTouch(TouchPhase phase, const Touch& touch) {
    if (phase != TouchPhase::ended) return;
    startEditing();
    // Asks again, as the field may be read-only or its handler may have ended the editing. During
    // a composition the letters include the unfinished ones, and in an empty field they are the
    // placeholder, so their indexes wouldn't fit the text.
    if (isEditing() && impl_->unfinished.empty() && !impl_->text.empty()) {
        moveCaret(bytesOf(impl_->text, impl_->view.letterNear(localPoint(touch.point))));
    }
}

void TextField::enterText(const std::string& committed) {
    impl_->unfinished.clear();
    std::string accepted = impl_->accepted(committed);
    // Called even if nothing was accepted, since its reshape() removes the unfinished letters from
    // the view.
    change(impl_->caret, impl_->caret, accepted);
}

// The length limit isn't applied here but in enterText(), when the text is committed.
void TextField::setComposition(const std::string& unfinished) {
    impl_->unfinished = Utf8::sanitized(unfinished);
    reshape();
}

// Replaces the bytes from `from` to `to`, which must lie within the text and not split a
// character.
void TextField::change(size_t from, size_t to, const std::string& replacement) {
    impl_->text.replace(from, to - from, replacement);
    moveCaret(from + replacement.size());
    // Deleting at either end of the text changes nothing and raises no event.
    if (from != to || !replacement.empty()) notify(Event::changed);
}

void TextField::moveCaret(size_t to) {
    impl_->caret = to;
    reshape();
}

void TextField::keyPressed(int key) {
    Impl& body = *impl_;
    if (!body.unfinished.empty()) return;  // the input method handles the key
    auto moveLine = [&](int down) {
        // Aims near the middle of the neighbouring line, starting from the lower end of the caret:
        // half a line lower for down, one and a half higher for up. Beyond the first or last line,
        // letterNear() stays on that line.
        Vec2 at = body.view.caretBottom() + Vec2{0, body.view.lineHeight() * (0.5 - down)};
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
            if (!body.text.empty()) moveLine(-1);
            return;
        case keyDown:
            if (!body.text.empty()) moveLine(1);
            return;
        case keyHome:
            return moveCaret(0);
        case keyEnd:
            return moveCaret(body.text.size());
        case keyReturn:
            if (body.view.multiline) enterText("\n");
            else stopEditing(true);
            return;
        default:
            return;
    }
}

void TextField::draw(Canvas& canvas) {
    // Shown for ticks 0 to 29 after the last move, hidden for 30 to 59, then shown again.
    bool caretShown = (Clock::ticks() - impl_->caretMovedTick) / kBlinkTicks % 2 == 0;
    impl_->view.draw(canvas, isEditing() && caretShown);
}

Ref<Node> TextField::newInstance() const { return make<TextField>(); }

void TextField::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const Impl& other = *static_cast<const TextField&>(from).impl_;
    // Picked before the whole Impl is copied and set afterwards, as that copy would bring the
    // handler along in any case. The unfinished text belongs to the editing of the other field and
    // is dropped.
    auto handler = handlers ? other.handler : nullptr;
    *impl_ = other;
    impl_->handler = std::move(handler);
    impl_->unfinished.clear();
    reshape();
}

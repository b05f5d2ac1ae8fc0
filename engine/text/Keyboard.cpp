/*
 * Tells SDL where text is being written, and starts or stops its text input. The field is
 * remembered in world points, because its place in window pixels must be worked out anew when the
 * window changes.
 */
#include "engine/text/Keyboard.h"

#include <SDL.h>

#include "engine/draw/Display.h"

namespace {
Rect fieldArea;
}

void Keyboard::open(const Rect& field) {
    fieldArea = field;
    SDL_Window* window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GetKeyboardFocus() : nullptr;
    if (!window) return;
    const double scale = Display::pixelsPerPoint();
    auto inWindow = [&](double x, double y) {
        SDL_Point at{};
        // World y counts up and SDL's down: at height 600 and scale 2, y 100 becomes 1000.
        SDL_RenderLogicalToWindow(SDL_GetRenderer(window), float(x * scale),
                                  float((Display::size().height - y) * scale), &at.x, &at.y);
        return at;
    };
    const SDL_Point from = inWindow(field.x, field.top()), to = inWindow(field.right(), field.y);
    const SDL_Rect place{from.x, from.y, to.x - from.x, to.y - from.y};
    SDL_SetTextInputRect(&place);
    if (!SDL_IsTextInputActive()) SDL_StartTextInput();
}

void Keyboard::windowChanged() {
    if (SDL_IsTextInputActive()) open(fieldArea);
}

bool Keyboard::isOnScreen() { return SDL_HasScreenKeyboardSupport(); }

void Keyboard::close() {
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_StopTextInput();
}

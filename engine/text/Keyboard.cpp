#include "engine/text/Keyboard.h"

#include <SDL.h>

#include "engine/scene/Stage.h"

void Keyboard::open(const Rect& field) {
    SDL_Window* window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GetKeyboardFocus() : nullptr;
    if (!window) return;
    int width = 0, height = 0;
    SDL_GetWindowSize(window, &width, &height);
    Size points = Stage::size();
    double across = width / points.width, down = height / points.height;
    SDL_Rect place{int(field.x * across), int((points.height - field.top()) * down), int(field.width * across),
                   int(field.height * down)};
    SDL_SetTextInputRect(&place);
    if (!SDL_IsTextInputActive()) SDL_StartTextInput();
}

void Keyboard::close() {
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_StopTextInput();
}

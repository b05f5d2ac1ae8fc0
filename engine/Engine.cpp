#include "engine/Engine.h"

#include <malloc.h>
#include <SDL.h>
#include <SDL_image.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/FileOwner.h"
#include "engine/base/Log.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Redraw.h"
#include "engine/draw/Texture.h"
#include "engine/input/Touch.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"
#include "engine/io/Storage.h"
#include "engine/layout/Layouts.h"
#include "engine/Pace.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/text/Font.h"
#include "engine/text/Keyboard.h"
#include "engine/text/TextField.h"

#ifdef __SANITIZE_ADDRESS__  // libraries that keep a little memory: without a D-Bus session, and SDL 3 below SDL 2
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus\nleak:libSDL3"; }
#endif

namespace {
constexpr double kTick = 1.0 / Clock::kTicksPerSecond;
constexpr const char* kSettingsFile = "settings.json";
constexpr double kPictureWaitSeconds = 0.006;  // seconds that a frame waits for its pictures, twice
constexpr double kMaxFrameRate = Clock::kTicksPerSecond;
constexpr double kIdle = 1, kEarly = 0.008;  // seconds
constexpr double kSuspendSeconds = 10;       // seconds by which the clock has run ahead: the machine was asleep
constexpr double kShutdownSeconds = 1;       // seconds at most that a closed window's last words may take
constexpr double kSmallChange = 0.2;         // of the screen
constexpr const char* kIcon = "kit/app-icon";
constexpr const char* kLog = "game.log";
constexpr int kMmapThreshold = 1 << 20;   // bytes: what is larger goes back to the system as soon as it is freed
constexpr int kTrimThreshold = 32 << 20;  // so much of the small may stay
constexpr int kLeastWidth = 480, kLeastHeight = 270;  // of the window
constexpr int kTitleBar = 40, kEdges = 10;
constexpr Size kUsualScreen{1920, 1080};       // on a larger one, the window is larger
constexpr Size kMaxSoftwareSize{1920, 1200};   // pixels, without a graphics card: processors are slow
constexpr double kResizeSettleSeconds = 0.25;  // seconds after the window's last change of size

Engine* current = nullptr;

// The game hands over what it has not told yet.
void shutDownGame() {
    if (!Loop::closing()) Loop::close();
    Http::shutDown(kShutdownSeconds);
}

// Who logs out of the desktop takes the display away, in the middle of a frame. Its library would end the program as if
// that were done; but whatever is torn down now may ask the display once more.
void installDisplayLossHandler() {
    using Handler = int (*)(void*);
    using SetHandler = Handler (*)(Handler);
    void* library = SDL_LoadObject("libX11.so.6");
    auto set = library ? reinterpret_cast<SetHandler>(SDL_LoadFunction(library, "XSetIOErrorHandler")) : nullptr;
    if (!set) return;
    set([](void*) -> int {
        if (current) shutDownGame();
        std::_Exit(1);
    });
}

// SDL makes it, with all that leads there, and leaves it to root when root starts the game.
std::string userFolder() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    if (data && !*data) ::unsetenv("XDG_DATA_HOME"), data = nullptr;  // empty means unset
    if (::geteuid() == 0 && (data || home)) FileOwner::makeFolder(data ? data : std::string(home) + "/.local/share");
    char* made = SDL_GetPrefPath("", FileOwner::kDataFolder);
    if (!made) return {};
    const std::string folder = made;
    SDL_free(made);
    FileOwner::inheritFromFolder(folder.substr(0, folder.size() - 1));
    return folder;
}

Region wholeFrame() {
    Region all(Stage::frame());
    all.addAll();
    return all;
}

// From shares of the window, y down.
Vec2 stagePoint(double shareX, double shareY) {
    return {shareX * Stage::size().width, (1 - shareY) * Stage::size().height};
}

// Colours as files and windows want them: not multiplied by alpha.
SDL_Surface* surfaceOf(const Pixels& pixels, bool opaque) {
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, pixels.width, pixels.height, 32, SDL_PIXELFORMAT_ARGB8888);
    if (!surface) return nullptr;
    for (int y = 0; y < pixels.height; ++y) {
        auto* to = reinterpret_cast<uint32_t*>(static_cast<char*>(surface->pixels) + y * surface->pitch);
        for (int x = 0; x < pixels.width; ++x) {
            uint32_t pixel = pixels.row(y)[x], alpha = opaque ? 255 : pixel >> 24, plain = alpha << 24;
            for (int shift = 0; shift < 24 && alpha; shift += 8) {
                plain |= std::min(255u, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha) << shift;
            }
            to[x] = plain;
        }
    }
    return surface;
}

// In the middle of what the desktop's panels leave free, and no larger.
SDL_Rect placeOf(const EngineOptions& options) {
    SDL_Rect screen, room;
    if (SDL_GetDisplayBounds(0, &screen) != 0 || SDL_GetDisplayUsableBounds(0, &room) != 0)
        return {int(SDL_WINDOWPOS_CENTERED), int(SDL_WINDOWPOS_CENTERED), options.width, options.height};
    // The window's frame takes some, too, and the place is its corner's. Where nothing else is on the screen, there may be
    // no frame, and a size that was asked for is kept.
    if (options.scaleWithScreen || !SDL_RectEquals(&room, &screen)) room.w -= kEdges, room.h -= kTitleBar;
    auto fits = [&](double width, double height) { return std::min(room.w / width, room.h / height); };
    double scale = options.scaleWithScreen ? std::max(1.0, fits(kUsualScreen.width, kUsualScreen.height)) : 1;
    scale = std::min(scale, fits(options.width, options.height));
    const int width = int(options.width * scale), height = int(options.height * scale);
    return {room.x + (room.w - width) / 2, room.y + (room.h - height) / 2, width, height};
}

bool isSoftwareOpenGl() {
    using GetString = const unsigned char* (*)(unsigned);
    constexpr unsigned kRendererName = 0x1F01;
    auto get = SDL_GL_GetCurrentContext() ? reinterpret_cast<GetString>(SDL_GL_GetProcAddress("glGetString")) : nullptr;
    const unsigned char* given = get ? get(kRendererName) : nullptr;
    const std::string name = given ? reinterpret_cast<const char*>(given) : "";
    return name.find("llvmpipe") != name.npos || name.find("softpipe") != name.npos;
}

// The codes that the game knows; 0 for all others.
int keyFrom(SDL_Keycode code) {
    switch (code) {
        case SDLK_ESCAPE:
        case SDLK_AC_BACK:
            return keyBack;
        case SDLK_LEFT:
            return keyLeft;
        case SDLK_RIGHT:
            return keyRight;
        case SDLK_UP:
            return keyUp;
        case SDLK_DOWN:
            return keyDown;
        case SDLK_HOME:
            return keyHome;
        case SDLK_END:
            return keyEnd;
        case SDLK_KP_ENTER:
            return keyReturn;
        default:
            return code > 0 && code < 128 ? code : 0;
    }
}
}  // namespace

struct Engine::Body {
    bool video = false;  // that part of SDL was started
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    SDL_Texture* screenCopy = nullptr;  // how a painted frame gets into a window
    bool softwareRendering = true;      // in memory, not by a graphics card
    Canvas canvas;
    Pixels screen;
    Region changedParts{{1, 1}};  // what has changed since it was last shown
    uint64_t lastShown = 0, lastTouched = 0;
    double refreshRate = kMaxFrameRate;  // how often the display shows something new, a second
    std::string temporaryFolder;         // of this run alone
    std::vector<SDL_FingerID> fingers;
    bool quitting = false;
    int status = 0;
    uint64_t lastFrame = 0;
    double lastWallTime = 0;  // by the clock
    uint64_t resizedAt = 0;   // when the window was; 0: it is drawn for its size
    Pace pace;
    std::optional<SDL_Point> corner;  // where the window stood before it filled the screen

    Body() = default;
    ~Body();
    void openWindow(const EngineOptions& options);
    void fitToWindow();
    void applyResize();
    bool isFullScreen() const;
    void toggleFullScreen();
    void handle(const SDL_Event& event, Engine& engine);
    void touch(int finger, TouchPhase phase, double shareX, double shareY);
    int fingerNumber(SDL_FingerID id, bool gone);
    void recordFrame(bool complete);
    bool isFrameDue(uint64_t now);
    void drawAnew();
    void paint(const Region& parts);
    void show();
    void present();
    bool readBack(Pixels& to);
};

Engine::Body::~Body() {
    if (renderer) {
        Texture::dropCopies(renderer);
        SDL_DestroyRenderer(renderer);
    }
    if (window) SDL_DestroyWindow(window);
    if (video) SDL_QuitSubSystem(SDL_INIT_VIDEO | SDL_INIT_EVENTS);
    if (!temporaryFolder.empty()) Files::removeFolder(temporaryFolder);
}

void Engine::Body::openWindow(const EngineOptions& options) {
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // else a long text comes in pieces while it is composed
    // What the desktop's dock and the volume control call the game, on Wayland, too.
    SDL_SetHint(SDL_HINT_APP_NAME, options.title.c_str());
    ::setenv("SDL_VIDEO_X11_WMCLASS", options.title.c_str(), 0);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO | SDL_INIT_EVENTS) != 0)
        throw NoDisplay(std::string("no display: ") + SDL_GetError());
    video = true;
    // Without a display the library may still open a window that nobody sees.
    std::string driver = SDL_GetCurrentVideoDriver();
    if (!std::getenv("SDL_VIDEODRIVER") && (driver == "offscreen" || driver == "dummy")) throw NoDisplay("no display");
    if (driver == "x11") installDisplayLossHandler();
    // A painted window needs no graphics card, but Wayland's can't be painted in any other way.
    if (driver != "wayland") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    const SDL_Rect place = placeOf(options);
    SDL_SetHint(SDL_HINT_RENDER_SCALE_QUALITY, "linear");
    window = SDL_CreateWindow(options.title.c_str(), place.x, place.y, place.w, place.h,
                              SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_RESIZABLE);
    SDL_StopTextInput();  // until a text field wants it
    if (window) renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_PRESENTVSYNC);
    // Without a graphics card a driver may play one, with all processors busy. Painting what has
    // changed is much cheaper.
    if (renderer && isSoftwareOpenGl()) {
        SDL_DestroyRenderer(renderer);
        renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_SOFTWARE);
    }
    if (!renderer) throw NoDisplay(std::string("no window: ") + SDL_GetError());
    SDL_RendererInfo info;
    SDL_GetRendererInfo(renderer, &info);
    SDL_DisplayMode mode;
    if (SDL_GetWindowDisplayMode(window, &mode) == 0 && mode.refresh_rate > 0)
        refreshRate = std::min(kMaxFrameRate, double(mode.refresh_rate));
    softwareRendering = info.flags & SDL_RENDERER_SOFTWARE;
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer, &width, &height);
    Stage::setFrame(width, height);
    fitToWindow();
    SDL_SetWindowMinimumSize(window, kLeastWidth, kLeastHeight);
}

// What is on show keeps its shape, in as many pixels as the window has for it. SDL counts in them, too.
void Engine::Body::fitToWindow() {
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer, &width, &height);
    if (softwareRendering)
        width = std::min(width, int(kMaxSoftwareSize.width)), height = std::min(height, int(kMaxSoftwareSize.height));
    const double before = Stage::pixelsPerPoint();
    Stage::resizeFrame(width, height);
    SDL_RenderSetLogicalSize(renderer, int(Stage::frame().width), int(Stage::frame().height));
    if (screenCopy) SDL_DestroyTexture(std::exchange(screenCopy, nullptr));
    changedParts = wholeFrame();
    if (Stage::pixelsPerPoint() != before) Pictures::redraw();
    Keyboard::windowChanged();
}

// While somebody pulls at the window, what there is is enlarged.
void Engine::Body::applyResize() {
    const double since = double(SDL_GetPerformanceCounter() - resizedAt) / double(SDL_GetPerformanceFrequency());
    if (!resizedAt || since < kResizeSettleSeconds) return;
    resizedAt = 0;
    fitToWindow();
    if (!corner || isFullScreen()) return;
    int top = 0;
    SDL_GetWindowPosition(window, nullptr, &top);
    if (top > corner->y) SDL_SetWindowPosition(window, corner->x, corner->y);
    corner.reset();
}

// Also when the desktop's own key did it, or undid it, of which SDL's flags may tell nothing.
bool Engine::Body::isFullScreen() const {
    SDL_Rect screen{}, now{};
    SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &screen);
    SDL_GetWindowPosition(window, &now.x, &now.y);
    SDL_GetWindowSize(window, &now.w, &now.h);
    return SDL_RectEquals(&now, &screen);
}

// Some desktops give a window its frame back only after they have placed it: it would come down by its title bar each
// time. Once that has settled, it is put back.
void Engine::Body::toggleFullScreen() {
    const uint32_t flags = SDL_GetWindowFlags(window);
    if (!corner && !(flags & (SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED)) && !isFullScreen())
        corner.emplace(), SDL_GetWindowPosition(window, &corner->x, &corner->y);
    SDL_SetWindowFullscreen(window, flags & SDL_WINDOW_FULLSCREEN ? 0 : SDL_WINDOW_FULLSCREEN_DESKTOP);
    resizedAt = SDL_GetPerformanceCounter();
}

// A window goes on while pictures are still being drawn, and shows each as soon as it is whole; a headless run gives
// the same frames every time.
void Engine::Body::recordFrame(bool complete) {
    // Letters are first asked for while drawing, so once more then.
    for (int turn = 0; turn == 0 || (Atlas::hasPending() && (complete || turn == 1)); ++turn) {
        if (complete) Atlas::waitUntilDrawn();
        else Atlas::waitUntilDrawn(kPictureWaitSeconds);
        Pictures::applyRedrawn();
        Stage::draw(canvas);
    }
}

void Engine::Body::paint(const Region& parts) {
    screen.width = int(Stage::frame().width);
    screen.height = int(Stage::frame().height);
    screen.data.resize(size_t(screen.width) * size_t(screen.height));
    for (const Rect& part : parts.parts()) canvas.paint(screen, part);
}

// A frame is shown when something has changed, as often as the display can, and half as often while nobody plays and
// little moves.
bool Engine::Body::isFrameDue(uint64_t now) {
    canvas.addChanges(changedParts);
    if (changedParts.empty()) return false;
    auto since = [&](uint64_t then) { return double(now - then) / double(SDL_GetPerformanceFrequency()); };
    double pause = (changedParts.coverage() < kSmallChange && since(lastTouched) > kIdle ? 2 : 1) / refreshRate;
    if (since(lastShown) < pause - kEarly) return false;
    lastShown = now;
    return true;
}

void Engine::Body::show() {
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
    SDL_RenderClear(renderer);
    if (!softwareRendering) {
        if (canvas.present(renderer)) {
            present();
            changedParts.clear();
        } else {
            softwareRendering = true;  // from the next frame on
            resizedAt = SDL_GetPerformanceCounter();
            changedParts.addAll();
        }
        return;
    }
    paint(changedParts);
    if (!screenCopy) {  // in the window's own format: what SDL has to convert is enlarged ten times more slowly
        screenCopy = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGB888, SDL_TEXTUREACCESS_STREAMING, screen.width,
                                       screen.height);
        SDL_SetTextureBlendMode(screenCopy, SDL_BLENDMODE_NONE);
    }
    for (const Rect& part : changedParts.parts()) {
        const SDL_Rect area{int(part.x), int(part.y), int(part.width), int(part.height)};
        SDL_UpdateTexture(screenCopy, &area, screen.row(area.y) + area.x, screen.width * 4);
    }
    SDL_RenderCopy(renderer, screenCopy, nullptr, nullptr);
    present();
    changedParts.clear();
}

void Engine::Body::present() {
    const uint64_t began = SDL_GetPerformanceCounter();
    SDL_RenderPresent(renderer);
    pace.frameShown(double(SDL_GetPerformanceCounter() - began) / double(SDL_GetPerformanceFrequency()) / kTick);
}

// Drawn once more, beside the window: there, what has been shown is lost, and in the scale of whatever size it has now.
bool Engine::Body::readBack(Pixels& to) {
    SDL_Texture* beside =
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET, to.width, to.height);
    if (!beside) return false;
    bool done = SDL_SetRenderTarget(renderer, beside) == 0;
    if (done) {
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
        SDL_RenderClear(renderer);
        done = canvas.present(renderer) &&
               SDL_RenderReadPixels(renderer, nullptr, SDL_PIXELFORMAT_ARGB8888, to.data.data(), to.width * 4) == 0;
        SDL_SetRenderTarget(renderer, nullptr);
    }
    SDL_DestroyTexture(beside);
    return done;
}

// The renderer has lost its pictures.
void Engine::Body::drawAnew() {
    changedParts.addAll();
    Texture::dropCopies(renderer);
}

void Engine::Body::touch(int finger, TouchPhase phase, double shareX, double shareY) {
    lastTouched = SDL_GetPerformanceCounter();
    Input::touch(finger, phase, stagePoint(shareX, shareY));
}

// Fingers are counted from 0, as they come down.
int Engine::Body::fingerNumber(SDL_FingerID id, bool gone) {
    constexpr SDL_FingerID kNobody = -1;
    auto at = std::find(fingers.begin(), fingers.end(), id);
    if (at == fingers.end()) at = std::find(fingers.begin(), fingers.end(), kNobody);
    if (at == fingers.end()) at = fingers.insert(at, id);
    *at = gone ? kNobody : id;
    return int(at - fingers.begin());
}

void Engine::Body::handle(const SDL_Event& event, Engine& engine) {
    const Size frame = Stage::frame();
    auto mouse = [&](TouchPhase phase, int x, int y) {
        touch(0, phase, (x + 0.5) / frame.width, (y + 0.5) / frame.height);
    };
    auto finger = [&](TouchPhase phase, bool gone = false) {
        touch(fingerNumber(event.tfinger.fingerId, gone), phase, event.tfinger.x, event.tfinger.y);
    };
    switch (event.type) {
        case SDL_QUIT:
            return engine.quit();
        case SDL_MOUSEBUTTONDOWN:
            if (event.button.button == SDL_BUTTON_LEFT) mouse(TouchPhase::began, event.button.x, event.button.y);
            return;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button == SDL_BUTTON_LEFT) mouse(TouchPhase::ended, event.button.x, event.button.y);
            return;
        case SDL_MOUSEMOTION:
            Input::hover(stagePoint((event.motion.x + 0.5) / frame.width, (event.motion.y + 0.5) / frame.height));
            if (event.motion.state & SDL_BUTTON_LMASK) mouse(TouchPhase::moved, event.motion.x, event.motion.y);
            return;
        case SDL_MOUSEWHEEL: {  // the system has turned it already for who likes it the other way round
            lastTouched = SDL_GetPerformanceCounter();
            const double right = event.wheel.preciseX, down = -event.wheel.preciseY;
            return Input::wheel(SDL_GetModState() & KMOD_SHIFT ? Vec2{down, right} : Vec2{right, down});
        }
        case SDL_FINGERDOWN:
            Input::hover({});
            return finger(TouchPhase::began);
        case SDL_FINGERMOTION:
            return finger(TouchPhase::moved);
        case SDL_FINGERUP:
            return finger(TouchPhase::ended, true);
        case SDL_KEYDOWN:
            if (event.key.keysym.sym == SDLK_F11 && !event.key.repeat) return toggleFullScreen();
            if (event.key.keysym.sym == SDLK_v && (event.key.keysym.mod & (KMOD_CTRL | KMOD_GUI))) {
                char* pasted = SDL_GetClipboardText();
                if (pasted && *pasted) Input::text(pasted);
                SDL_free(pasted);
                return;
            }
            [[fallthrough]];
        case SDL_KEYUP:
            if (int key = keyFrom(event.key.keysym.sym)) {
                // Held, it ends one line, not the next one, too; a field of several lines gets more of them.
                const TextField* field = TextField::active();
                if (key == keyReturn && event.key.repeat && !(field && field->multiline())) return;
                Input::key(key, event.type == SDL_KEYDOWN);
            }
            return;
        case SDL_TEXTINPUT:
            return Input::text(event.text.text);
        case SDL_TEXTEDITING:
            return Input::setComposition(event.edit.text);
        case SDL_TEXTEDITING_EXT:
            Input::setComposition(event.editExt.text);
            return SDL_free(event.editExt.text);
        case SDL_APP_WILLENTERBACKGROUND:
            return Loop::enterBackground();
        case SDL_APP_DIDENTERFOREGROUND:
            return Loop::enterForeground();
        case SDL_RENDER_TARGETS_RESET:
        case SDL_RENDER_DEVICE_RESET:
            return drawAnew();
        case SDL_WINDOWEVENT:
            // On a desktop a window that is merely covered plays on: two players may sit side by side.
            if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) Loop::enterBackground(), SDL_EnableScreenSaver();
            if (event.window.event == SDL_WINDOWEVENT_RESTORED) {
                Loop::enterForeground();
                if (!SDL_GetHintBoolean(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, SDL_FALSE)) SDL_DisableScreenSaver();
            }
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) Input::cancelAll();
            if (event.window.event == SDL_WINDOWEVENT_EXPOSED || event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
                changedParts.addAll();
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED || event.window.event == SDL_WINDOWEVENT_RESTORED)
                resizedAt = SDL_GetPerformanceCounter();  // a restored one may still be flying to its place
            return;
        default:
            return;
    }
}

Engine::Engine(EngineOptions options) : options_(std::move(options)), body_(std::make_unique<Body>()) {
    if (current) throw std::logic_error("there is an engine already");
    // First the window, so that nothing else is left open when there can be none.
    if (!options_.headless) body_->openWindow(options_);
    else Stage::setFrame(options_.width, options_.height);
    mallopt(M_MMAP_THRESHOLD, kMmapThreshold);  // or pictures that have gone leave holes that nothing fills
    mallopt(M_TRIM_THRESHOLD, kTrimThreshold);
    Log::reset();
    Files::setSearchPaths(options_.searchPaths);
    if (!options_.writablePath.empty()) {
        Files::makeFolder(options_.writablePath);
    } else if (options_.headless || options_.usesTemporaryFolder) {
        std::string folder = (std::filesystem::temp_directory_path() / "snake-XXXXXX").string();
        if (mkdtemp(folder.data())) options_.writablePath = body_->temporaryFolder = folder;
    } else if (const std::string folder = userFolder(); !folder.empty()) {
        options_.writablePath = folder;
        if (!options_.player.empty()) options_.writablePath += "players/" + options_.player;
        Files::makeFolder(options_.writablePath);
    }
    Files::setWritablePath(options_.writablePath);
    Log::toFile(Files::writablePath() + kLog);
    Storage::open(Files::writablePath() + kSettingsFile);
    current = this;  // by now nothing can fail any more
    Atlas::setCaching(options_.headless);
    Sound::open(options_.silent || options_.headless);
    if (options_.headless) {
        Clock::useTicks(options_.startTime);
    } else {
        Clock::useDevice();
        if (FrameRef icon = Pictures::declared(kIcon) ? Pictures::find(kIcon) : nullptr) {
            SDL_Surface* surface = surfaceOf(icon->texture->read(icon->area), false);
            SDL_SetWindowIcon(body_->window, surface);
            SDL_FreeSurface(surface);
        }
    }
    Random::seed(options_.headless && options_.seed ? options_.seed : SDL_GetPerformanceCounter());
    body_->lastFrame = SDL_GetPerformanceCounter();
    body_->lastWallTime = Clock::now();
}

Engine::~Engine() {
    Loop::reset();
    Stage::setFrame(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
    Input::reset();
    Http::reset();
    Sound::close();
    Layouts::reset();
    Timelines::reset();
    Pictures::reset();
    Fonts::reset();
    Storage::reset();
    Files::reset();
    Log::toFile({});
    current = nullptr;
}

Engine* Engine::instance() { return current; }
SDL_Renderer* Engine::renderer() const { return body_->renderer; }
void Engine::quit(int status) { body_->quitting = true, body_->status = status; }
bool Engine::quitting() const { return body_->quitting; }

int Engine::run() {
    while (!quitting()) runFrame();
    if (body_->window) SDL_HideWindow(body_->window);  // who has closed it need not wait for the rest
    shutDownGame();
    return body_->status;
}

void Engine::runFrame() {
    if (options_.headless) return tick();
    // A laptop that is closed tells nobody.
    const double slept = Clock::now() - std::exchange(body_->lastWallTime, Clock::now());
    if (slept > kSuspendSeconds) {
        body_->drawAnew();  // some graphics cards forget their pictures meanwhile
        if (!Loop::inBackground()) {
            Loop::enterBackground(slept);
            Loop::enterForeground();
            body_->lastFrame = SDL_GetPerformanceCounter();  // that time is told, not played
        }
    }
    for (SDL_Event event; SDL_PollEvent(&event);) body_->handle(event, *this);
    constexpr uint32_t kNap = 50;  // milliseconds
    if (Loop::inBackground() && !Loop::isPageOpen()) {
        SDL_WaitEventTimeout(nullptr, kNap);
        body_->lastFrame = SDL_GetPerformanceCounter();
        return;
    }
    body_->applyResize();
    uint64_t now = SDL_GetPerformanceCounter();
    double passed = double(now - body_->lastFrame) / double(SDL_GetPerformanceFrequency()) / kTick;
    body_->lastFrame = now;
    for (int due = body_->pace.due(passed); due > 0 && !quitting(); --due) Loop::tick();
    frame();
    // Until the next tick, whatever the display is said to wait for: so each has a picture of its own.
    double spent = double(SDL_GetPerformanceCounter() - now) / double(SDL_GetPerformanceFrequency());
    double rest = body_->pace.ticksUntilNext() * kTick - spent;
    if (rest > 0) SDL_Delay(uint32_t(rest * 1000));
}

void Engine::tick(int count) {
    for (int i = 0; i < count; ++i) Loop::tick();
}

void Engine::frame() {
    const uint64_t now = SDL_GetPerformanceCounter();  // drawing takes longer at one time than at another
    body_->recordFrame(options_.headless);
    if (!body_->renderer) return body_->paint(wholeFrame());
    if (body_->isFrameDue(now)) body_->show();
}

FrameRef Engine::captureFrame() {
    if (!body_->renderer) return nullptr;
    Stage::draw(body_->canvas);
    Pixels shown(int(Stage::frame().width), int(Stage::frame().height));
    if (body_->softwareRendering) body_->canvas.paint(shown);
    else if (!body_->readBack(shown)) return nullptr;
    for (uint32_t& pixel : shown.data) pixel |= 0xFF000000;  // nothing shines through
    return Atlas::put(shown, Stage::size());
}

bool Engine::saveScreenshot(const std::string& pngFile) {
    body_->recordFrame(true);
    body_->paint(wholeFrame());
    SDL_Surface* surface = surfaceOf(body_->screen, true);
    std::filesystem::path folder = std::filesystem::path(pngFile).parent_path();
    if (!folder.empty()) Files::makeFolder(folder.string());
    bool written = surface && IMG_SavePNG(surface, pngFile.c_str()) == 0;
    SDL_FreeSurface(surface);
    return written;
}

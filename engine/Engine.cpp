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
constexpr double kPictureWaitSeconds = 0.006;  // time for pictures to be drawn; a frame may wait twice
constexpr double kMaxFrameRate = Clock::kTicksPerSecond;
constexpr double kIdleSeconds = 1;       // without a touch; then fewer frames are shown
constexpr double kEarlySeconds = 0.008;  // a frame may be shown this much too early
constexpr double kSuspendSeconds = 10;   // if more time passes between two frames, the computer was asleep
constexpr double kShutdownSeconds = 1;   // time for the last requests
constexpr double kSmallChange = 0.2;     // share of the screen that counts as little movement
constexpr const char* kIcon = "kit/app-icon";
constexpr const char* kLog = "game.log";
constexpr int kMmapThreshold = 1 << 20;               // bytes; larger objects return to the system when freed
constexpr int kTrimThreshold = 32 << 20;              // bytes of freed smaller objects to keep
constexpr int kLeastWidth = 480, kLeastHeight = 270;  // of the window
constexpr int kTitleBar = 40, kEdges = 10;            // pixels for the window's title bar and borders
constexpr Size kUsualScreen{1920, 1080};              // on a larger one, the window is larger
constexpr Size kMaxSoftwareSize{1920, 1200};          // pixels, without a graphics card
// After the last change of the window's size, before the game is drawn for it.
constexpr double kResizeSettleSeconds = 0.25;

Engine* current = nullptr;

// Lets the game send its last requests.
void shutDownGame() {
    if (!Loop::isClosing()) Loop::close();
    Http::shutDown(kShutdownSeconds);
}

// When the user logs out of the desktop, the display disappears in the middle of a frame. Xlib would then call exit(),
// whose clean-up may use the display again. This handler skips the clean-up.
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

// Returns the game's folder in the user's data folder. SDL creates it with its parents, and would leave them to root if
// root starts the game.
std::string userFolder() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    if (data && !*data) {  // an empty value counts as not set
        ::unsetenv("XDG_DATA_HOME");
        data = nullptr;
    }
    if (::geteuid() == 0 && (data || home)) FileOwner::makeFolder(data ? data : std::string(home) + "/.local/share");
    char* sdlPath = SDL_GetPrefPath("", FileOwner::kDataFolder);
    if (!sdlPath) return {};
    const std::string folder = sdlPath;
    SDL_free(sdlPath);
    FileOwner::inheritFromFolder(folder.substr(0, folder.size() - 1));
    return folder;
}

Region wholeFrame() {
    Region region(Stage::windowSize());
    region.addAll();
    return region;
}

// Converts shares of the window's size, from the top left, to the scene's coordinates.
Vec2 stagePoint(double shareX, double shareY) {
    return {shareX * Stage::size().width, (1 - shareY) * Stage::size().height};
}

// Converts a picture for a file or for the window's icon, where colours are not multiplied by alpha.
SDL_Surface* surfaceOf(const Pixels& pixels, bool opaque) {
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, pixels.width, pixels.height, 32, SDL_PIXELFORMAT_ARGB8888);
    if (!surface) return nullptr;
    for (int y = 0; y < pixels.height; ++y) {
        auto* row = reinterpret_cast<uint32_t*>(static_cast<char*>(surface->pixels) + y * surface->pitch);
        for (int x = 0; x < pixels.width; ++x) {
            uint32_t pixel = pixels.row(y)[x], alpha = opaque ? 255 : pixel >> 24, result = alpha << 24;
            for (int shift = 0; shift < 24 && alpha; shift += 8) {
                result |= std::min(255u, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha) << shift;
            }
            row[x] = result;
        }
    }
    return surface;
}

// Returns the position and size of the window. It is in the middle of the area that the desktop's panels leave free,
// and not larger than that area.
SDL_Rect placeOf(const EngineOptions& options) {
    SDL_Rect screen, usable;
    if (SDL_GetDisplayBounds(0, &screen) != 0 || SDL_GetDisplayUsableBounds(0, &usable) != 0)
        return {int(SDL_WINDOWPOS_CENTERED), int(SDL_WINDOWPOS_CENTERED), options.width, options.height};
    // The title bar and borders need space, too. A screen without panels may have no title bars: there, the window
    // gets exactly the requested size, unless it scales with the screen.
    if (options.scaleWithScreen || !SDL_RectEquals(&usable, &screen)) {
        usable.w -= kEdges;
        usable.h -= kTitleBar;
    }
    auto fits = [&](double width, double height) { return std::min(usable.w / width, usable.h / height); };
    double scale = options.scaleWithScreen ? std::max(1.0, fits(kUsualScreen.width, kUsualScreen.height)) : 1;
    scale = std::min(scale, fits(options.width, options.height));
    const int width = int(options.width * scale), height = int(options.height * scale);
    return {usable.x + (usable.w - width) / 2, usable.y + (usable.h - height) / 2, width, height};
}

bool isSoftwareOpenGl() {
    using GetString = const unsigned char* (*)(unsigned);
    constexpr unsigned kRendererName = 0x1F01;
    auto get = SDL_GL_GetCurrentContext() ? reinterpret_cast<GetString>(SDL_GL_GetProcAddress("glGetString")) : nullptr;
    const unsigned char* renderer = get ? get(kRendererName) : nullptr;
    const std::string name = renderer ? reinterpret_cast<const char*>(renderer) : "";
    return name.find("llvmpipe") != name.npos || name.find("softpipe") != name.npos;
}

// Returns the game's code of a key, or 0.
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

struct Engine::Impl {
    bool video = false;  // SDL's video part was started
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    SDL_Texture* screenCopy = nullptr;  // brings a painted frame into the window
    bool softwareRendering = true;      // paints in memory, without a graphics card
    Canvas canvas;
    Pixels screen;
    Region changedParts{{1, 1}};  // not shown yet
    uint64_t lastShown = 0, lastTouched = 0;
    double refreshRate = kMaxFrameRate;  // of the display, in frames per second
    std::string temporaryFolder;         // deleted at the end
    std::vector<SDL_FingerID> fingers;
    bool quitting = false;
    int status = 0;
    uint64_t lastFrame = 0;
    double lastWallTime = 0;  // seconds since 1970, at the last frame
    uint64_t resizedAt = 0;   // when the window's size last changed; 0 if the game is drawn for it
    Pace pace;
    std::optional<SDL_Point> corner;  // the window's position before full screen

    Impl() = default;
    ~Impl();
    void openWindow(const EngineOptions& options);
    void fitToWindow();
    void applyResize();
    bool isFullScreen() const;
    void toggleFullScreen();
    void handle(const SDL_Event& event, Engine& engine);
    void touch(int finger, TouchPhase phase, double shareX, double shareY);
    int fingerNumber(SDL_FingerID id, bool lifted);
    void recordFrame(bool complete);
    bool isFrameDue(uint64_t now);
    void drawAnew();
    void paint(const Region& parts);
    void show();
    void present();
    bool readBack(Pixels& pixels);
};

Engine::Impl::~Impl() {
    if (renderer) {
        Texture::dropCopies(renderer);
        SDL_DestroyRenderer(renderer);
    }
    if (window) SDL_DestroyWindow(window);
    if (video) SDL_QuitSubSystem(SDL_INIT_VIDEO | SDL_INIT_EVENTS);
    if (!temporaryFolder.empty()) Files::removeFolder(temporaryFolder);
}

void Engine::Impl::openWindow(const EngineOptions& options) {
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // otherwise, a long composition arrives in pieces
    // The name of the game in the desktop's dock and volume control, also on Wayland.
    SDL_SetHint(SDL_HINT_APP_NAME, options.title.c_str());
    ::setenv("SDL_VIDEO_X11_WMCLASS", options.title.c_str(), 0);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO | SDL_INIT_EVENTS) != 0)
        throw NoDisplay(std::string("no display: ") + SDL_GetError());
    video = true;
    // Without a display, SDL may open a window that nobody can see.
    std::string driver = SDL_GetCurrentVideoDriver();
    if (!std::getenv("SDL_VIDEODRIVER") && (driver == "offscreen" || driver == "dummy")) throw NoDisplay("no display");
    if (driver == "x11") installDisplayLossHandler();
    // Painting in memory needs no graphics card, but on Wayland, only a graphics card can fill a window.
    if (driver != "wayland") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    const SDL_Rect place = placeOf(options);
    SDL_SetHint(SDL_HINT_RENDER_SCALE_QUALITY, "linear");
    window = SDL_CreateWindow(options.title.c_str(), place.x, place.y, place.w, place.h,
                              SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_RESIZABLE);
    SDL_StopTextInput();  // until a text field is edited
    if (window) renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_PRESENTVSYNC);
    // Without a graphics card, the driver may simulate one with all processors. Painting only what has changed is much
    // cheaper.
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
    Stage::setWindowSize(width, height);
    fitToWindow();
    SDL_SetWindowMinimumSize(window, kLeastWidth, kLeastHeight);
}

// Fits the game into the window, without changing its shape. SDL reports the mouse in the same pixels.
void Engine::Impl::fitToWindow() {
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer, &width, &height);
    if (softwareRendering) {
        width = std::min(width, int(kMaxSoftwareSize.width));
        height = std::min(height, int(kMaxSoftwareSize.height));
    }
    const double before = Stage::pixelsPerPoint();
    Stage::resizeWindow(width, height);
    SDL_RenderSetLogicalSize(renderer, int(Stage::windowSize().width), int(Stage::windowSize().height));
    if (screenCopy) SDL_DestroyTexture(std::exchange(screenCopy, nullptr));
    changedParts = wholeFrame();
    if (Stage::pixelsPerPoint() != before) Pictures::redraw();
    Keyboard::windowChanged();
}

// Draws the game for the window's new size after the last change. Until then, SDL scales the picture.
void Engine::Impl::applyResize() {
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

// SDL's flags may not change when the desktop's own key switches to full screen or back.
bool Engine::Impl::isFullScreen() const {
    SDL_Rect screen{}, now{};
    SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &screen);
    SDL_GetWindowPosition(window, &now.x, &now.y);
    SDL_GetWindowSize(window, &now.w, &now.h);
    return SDL_RectEquals(&now, &screen);
}

// Some desktops place the window before they give it its title bar back, which moves it down each time. So
// `applyResize` puts it back.
void Engine::Impl::toggleFullScreen() {
    const uint32_t flags = SDL_GetWindowFlags(window);
    if (!corner && !(flags & (SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED)) && !isFullScreen()) {
        corner.emplace();
        SDL_GetWindowPosition(window, &corner->x, &corner->y);
    }
    SDL_SetWindowFullscreen(window, flags & SDL_WINDOW_FULLSCREEN ? 0 : SDL_WINDOW_FULLSCREEN_DESKTOP);
    resizedAt = SDL_GetPerformanceCounter();
}

// Draws the scene into the canvas. A window shows each picture as soon as it is drawn. A headless run waits for all of
// them, so that its frames are always the same.
void Engine::Impl::recordFrame(bool complete) {
    // The first turn may request new glyphs, so there can be a second one.
    for (int turn = 0; turn == 0 || (Atlas::hasPending() && (complete || turn == 1)); ++turn) {
        if (complete) Atlas::waitUntilDrawn();
        else Atlas::waitUntilDrawn(kPictureWaitSeconds);
        Pictures::applyRedrawn();
        Stage::draw(canvas);
    }
}

void Engine::Impl::paint(const Region& parts) {
    screen.width = int(Stage::windowSize().width);
    screen.height = int(Stage::windowSize().height);
    screen.data.resize(size_t(screen.width) * size_t(screen.height));
    for (const Rect& part : parts.parts()) canvas.paint(screen, part);
}

// Returns true if a new frame should be shown. That is only if something has changed, and half as often if nobody has
// touched the game for a second and little moves.
bool Engine::Impl::isFrameDue(uint64_t now) {
    canvas.addChanges(changedParts);
    if (changedParts.empty()) return false;
    auto since = [&](uint64_t then) { return double(now - then) / double(SDL_GetPerformanceFrequency()); };
    double interval =
        (changedParts.coverage() < kSmallChange && since(lastTouched) > kIdleSeconds ? 2 : 1) / refreshRate;
    if (since(lastShown) < interval - kEarlySeconds) return false;
    lastShown = now;
    return true;
}

void Engine::Impl::show() {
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
    if (!screenCopy) {  // in the window's own format, which SDL scales ten times faster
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

void Engine::Impl::present() {
    const uint64_t began = SDL_GetPerformanceCounter();
    SDL_RenderPresent(renderer);
    pace.frameShown(double(SDL_GetPerformanceCounter() - began) / double(SDL_GetPerformanceFrequency()) / kTick);
}

// Draws the scene again, into a texture, because the window's content can't be read after it was shown.
bool Engine::Impl::readBack(Pixels& pixels) {
    SDL_Texture* texture =
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET, pixels.width, pixels.height);
    if (!texture) return false;
    bool isRead = SDL_SetRenderTarget(renderer, texture) == 0;
    if (isRead) {
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
        SDL_RenderClear(renderer);
        isRead = canvas.present(renderer) && SDL_RenderReadPixels(renderer, nullptr, SDL_PIXELFORMAT_ARGB8888,
                                                                  pixels.data.data(), pixels.width * 4) == 0;
        SDL_SetRenderTarget(renderer, nullptr);
    }
    SDL_DestroyTexture(texture);
    return isRead;
}

// Call this when the renderer has lost its pictures.
void Engine::Impl::drawAnew() {
    changedParts.addAll();
    Texture::dropCopies(renderer);
}

void Engine::Impl::touch(int finger, TouchPhase phase, double shareX, double shareY) {
    lastTouched = SDL_GetPerformanceCounter();
    Input::touch(finger, phase, stagePoint(shareX, shareY));
}

// Fingers have numbers from 0. The next finger gets the number of one that was lifted.
int Engine::Impl::fingerNumber(SDL_FingerID id, bool lifted) {
    constexpr SDL_FingerID kFree = -1;
    auto at = std::find(fingers.begin(), fingers.end(), id);
    if (at == fingers.end()) at = std::find(fingers.begin(), fingers.end(), kFree);
    if (at == fingers.end()) at = fingers.insert(at, id);
    *at = lifted ? kFree : id;
    return int(at - fingers.begin());
}

void Engine::Impl::handle(const SDL_Event& event, Engine& engine) {
    const Size frame = Stage::windowSize();
    auto mouse = [&](TouchPhase phase, int x, int y) {
        touch(0, phase, (x + 0.5) / frame.width, (y + 0.5) / frame.height);
    };
    auto finger = [&](TouchPhase phase, bool lifted = false) {
        touch(fingerNumber(event.tfinger.fingerId, lifted), phase, event.tfinger.x, event.tfinger.y);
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
        case SDL_MOUSEWHEEL: {  // SDL has already applied the player's scroll direction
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
                // Enter counts only once while it is held, except in a text field with several lines.
                const TextField* field = TextField::focused();
                if (key == keyReturn && event.key.repeat && !(field && field->isMultiline())) return;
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
            // On a desktop, the game continues in a covered window: two players may use two windows side by side.
            if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) {
                Loop::enterBackground();
                SDL_EnableScreenSaver();
            }
            if (event.window.event == SDL_WINDOWEVENT_RESTORED) {
                Loop::enterForeground();
                if (!SDL_GetHintBoolean(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, SDL_FALSE)) SDL_DisableScreenSaver();
            }
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) Input::cancelAll();
            if (event.window.event == SDL_WINDOWEVENT_EXPOSED || event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
                changedParts.addAll();
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED || event.window.event == SDL_WINDOWEVENT_RESTORED)
                resizedAt = SDL_GetPerformanceCounter();  // a restored window may still be moving to its place
            return;
        default:
            return;
    }
}

Engine::Engine(EngineOptions options) : options_(std::move(options)), impl_(std::make_unique<Impl>()) {
    if (current) throw std::logic_error("there is an engine already");
    // Open the window first: if that fails, nothing else has to be closed.
    if (!options_.headless) impl_->openWindow(options_);
    else Stage::setWindowSize(options_.width, options_.height);
    mallopt(M_MMAP_THRESHOLD, kMmapThreshold);  // otherwise, deleted pictures leave gaps in memory
    mallopt(M_TRIM_THRESHOLD, kTrimThreshold);
    Log::reset();
    Files::setSearchPaths(options_.searchPaths);
    if (!options_.writablePath.empty()) {
        Files::makeFolder(options_.writablePath);
    } else if (options_.headless || options_.usesTemporaryFolder) {
        std::string folder = (std::filesystem::temp_directory_path() / "snake-XXXXXX").string();
        if (mkdtemp(folder.data())) options_.writablePath = impl_->temporaryFolder = folder;
    } else if (const std::string folder = userFolder(); !folder.empty()) {
        options_.writablePath = folder;
        if (!options_.player.empty()) options_.writablePath += "players/" + options_.player;
        Files::makeFolder(options_.writablePath);
    }
    Files::setWritablePath(options_.writablePath);
    Log::toFile(Files::writablePath() + kLog);
    Storage::open(Files::writablePath() + kSettingsFile);
    current = this;  // nothing can fail from here on
    Atlas::setCaching(options_.headless);
    Sound::open(options_.silent || options_.headless);
    if (options_.headless) {
        Clock::useTicks(options_.startTime);
    } else {
        Clock::useDevice();
        if (FrameRef icon = Pictures::isDeclared(kIcon) ? Pictures::find(kIcon) : nullptr) {
            SDL_Surface* surface = surfaceOf(icon->texture->read(icon->area), false);
            SDL_SetWindowIcon(impl_->window, surface);
            SDL_FreeSurface(surface);
        }
    }
    Random::seed(options_.headless && options_.seed ? options_.seed : SDL_GetPerformanceCounter());
    impl_->lastFrame = SDL_GetPerformanceCounter();
    impl_->lastWallTime = Clock::now();
}

Engine::~Engine() {
    Loop::reset();
    Stage::setWindowSize(int(Stage::kDesignSize.width), int(Stage::kDesignSize.height));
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
SDL_Renderer* Engine::renderer() const { return impl_->renderer; }
void Engine::quit(int status) {
    impl_->quitting = true;
    impl_->status = status;
}
bool Engine::isQuitting() const { return impl_->quitting; }

int Engine::run() {
    while (!isQuitting()) runFrame();
    if (impl_->window) SDL_HideWindow(impl_->window);  // the player doesn't have to wait
    shutDownGame();
    return impl_->status;
}

void Engine::runFrame() {
    if (options_.headless) return tick();
    // No event tells the game that the computer was asleep.
    const double wallTime = Clock::now();
    const double asleepSeconds = wallTime - impl_->lastWallTime;
    impl_->lastWallTime = wallTime;
    if (asleepSeconds > kSuspendSeconds) {
        impl_->drawAnew();  // some graphics cards have lost their pictures
        if (!Loop::isInBackground()) {
            Loop::enterBackground(asleepSeconds);
            Loop::enterForeground();
            // Skip that time: `enterBackground` has reported it.
            impl_->lastFrame = SDL_GetPerformanceCounter();
        }
    }
    for (SDL_Event event; SDL_PollEvent(&event);) impl_->handle(event, *this);
    constexpr uint32_t kPollMillis = 50;
    if (Loop::isInBackground() && !Loop::isPageOpen()) {
        SDL_WaitEventTimeout(nullptr, kPollMillis);
        impl_->lastFrame = SDL_GetPerformanceCounter();
        return;
    }
    impl_->applyResize();
    uint64_t now = SDL_GetPerformanceCounter();
    double passed = double(now - impl_->lastFrame) / double(SDL_GetPerformanceFrequency()) / kTick;
    impl_->lastFrame = now;
    for (int due = impl_->pace.ticksDue(passed); due > 0 && !isQuitting(); --due) Loop::tick();
    drawFrame();
    // Wait for the next tick, even if the display should do that. So each tick gets its own frame.
    double spent = double(SDL_GetPerformanceCounter() - now) / double(SDL_GetPerformanceFrequency());
    double rest = impl_->pace.ticksUntilNext() * kTick - spent;
    if (rest > 0) SDL_Delay(uint32_t(rest * 1000));
}

void Engine::tick(int count) {
    for (int i = 0; i < count; ++i) Loop::tick();
}

void Engine::drawFrame() {
    const uint64_t now = SDL_GetPerformanceCounter();  // before drawing, whose time varies
    impl_->recordFrame(options_.headless);
    if (!impl_->renderer) return impl_->paint(wholeFrame());
    if (impl_->isFrameDue(now)) impl_->show();
}

FrameRef Engine::captureFrame() {
    if (!impl_->renderer) return nullptr;
    Stage::draw(impl_->canvas);
    Pixels shown(int(Stage::windowSize().width), int(Stage::windowSize().height));
    if (impl_->softwareRendering) impl_->canvas.paint(shown);
    else if (!impl_->readBack(shown)) return nullptr;
    for (uint32_t& pixel : shown.data) pixel |= 0xFF000000;  // opaque
    return Atlas::put(shown, Stage::size());
}

bool Engine::saveScreenshot(const std::string& pngFile) {
    impl_->recordFrame(true);
    impl_->paint(wholeFrame());
    SDL_Surface* surface = surfaceOf(impl_->screen, true);
    std::filesystem::path folder = std::filesystem::path(pngFile).parent_path();
    if (!folder.empty()) Files::makeFolder(folder.string());
    bool written = surface && IMG_SavePNG(surface, pngFile.c_str()) == 0;
    SDL_FreeSurface(surface);
    return written;
}

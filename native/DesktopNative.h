#pragma once
// The native layer of the desktop program. It keeps the three server connections and does what else the game leaves to
// it: pack downloads, the file log, the text filter, sound and vibration switches. The match itself is an Arena that it
// only hands commands to.

#include <functional>
#include <memory>
#include <string>

#include "native/Arena.h"
#include "native/NativeLayer.h"
#include "native/Wire.h"

class DesktopNative : public NativeLayer, public ArenaHost {
public:
    explicit DesktopNative(WireMaker wires = tcpWires());
    ~DesktopNative() override;

    void bind(NativeCallbacks callbacks) override;
    Json call(int id, const std::string& text) override;
    std::string reSaveJsonData(const std::string& reply) override;
    bool unzip(const std::string& zip, const std::string& folder) override;
    std::string getTime() override;

    void notify(int key, std::string value, std::function<bool()> wanted = {}) override;
    int64_t askNumber(int key, const std::string& value = {}) override;
    std::string askText(int key, const std::string& value = {}) override;
    bool vibrationOn() const override;
    void send(int messageId, const std::string& body) override;

    void useArena(Arena* arena);  // null: match commands are ignored

    // Hears of all that the game hands over, one a line: "native 12010 sound/click_but.mp3", "chat 3002 {"id":1}".
    // Secrets are masked. Questions ("is the socket connected?") are left out.
    std::function<void(std::string line)> observer;

private:
    struct Body;
    std::shared_ptr<Body> body_;
};

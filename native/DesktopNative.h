#pragma once
// The native layer on a desktop computer. It has the three connections to the servers, downloads resource packs,
// filters texts, writes the file log, and switches sound and vibration. It passes the commands for a match to an
// `Arena`.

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
    bool isVibrationOn() const override;
    void send(int messageId, const std::string& body) override;

    void useArena(Arena* arena);  // null: commands for a match are ignored

    // Receives a line for each command and message of the game. Secrets are masked. Questions such as "is the socket
    // connected?" are left out. Examples:
    //     native 12010 sound/click_but.mp3
    //     chat 3002 {"id":1}
    std::function<void(std::string line)> observer;

private:
    struct Impl;
    std::shared_ptr<Impl> impl_;
};

#pragma once
// Frames on the sockets: length (4 bytes, of all that follows), message id (4), kind (1), body; big-endian.

#include <string>
#include <string_view>

struct SocketFrame {
    int id = 0, kind = 0;
    std::string body;
};

std::string writeFrame(int id, int kind, std::string_view body);

// Takes a stream in pieces of any size.
class FrameReader {
public:
    enum class Result { complete, incomplete, invalid };  // after `invalid` nothing more can be read

    explicit FrameReader(uint32_t largest = 1 << 20) : largest_(largest) {}
    void add(std::string_view bytes) { waiting_.append(bytes); }
    Result next(SocketFrame& frame);

private:
    uint32_t largest_;  // in bytes
    std::string waiting_;
    size_t read_ = 0;  // of `waiting_`
};

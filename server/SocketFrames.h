#pragma once
// Encodes and decodes the frames on the sockets. A frame has a length (4 bytes, counts all that follows), a message id
// (4 bytes), a kind (1 byte) and a body. Numbers are big-endian.

#include <string>
#include <string_view>

struct SocketFrame {
    int id = 0, kind = 0;
    std::string body;
};

std::string writeFrame(int id, int kind, std::string_view body);

// Cuts a stream into frames. The bytes may arrive in pieces of any size.
class FrameReader {
public:
    enum class Result { complete, incomplete, invalid };  // after `invalid`, nothing more can be read

    explicit FrameReader(uint32_t largest = 1 << 20) : largest_(largest) {}
    void add(std::string_view bytes) { waiting_.append(bytes); }
    Result next(SocketFrame& frame);

private:
    uint32_t largest_;  // longest accepted frame in bytes
    std::string waiting_;
    size_t read_ = 0;  // bytes of `waiting_` that have been read
};

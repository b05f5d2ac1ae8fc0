/*
 * Writes frames and cuts them out of a stream again, where `FrameReader` gathers bytes with `add`,
 * and `next` gives one frame per call until it returns `incomplete`.
 */
#include "server/SocketFrames.h"

#include <cstdint>

namespace {
constexpr size_t kLength = 4, kHead = 5;  // bytes of the length itself, and of id and kind

void append(std::string& out, uint32_t value) {
    for (int shift : {24, 16, 8, 0}) out += char(value >> shift);
}

uint32_t numberAt(std::string_view bytes, size_t at) {
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i) value = value << 8 | uint8_t(bytes[at + i]);
    return value;
}
}  // namespace

std::string writeFrame(int id, int kind, std::string_view body) {
    std::string out;
    out.reserve(kLength + kHead + body.size());
    // A body of 3 bytes gives the length 8, and the whole frame takes 12.
    append(out, uint32_t(kHead + body.size()));
    append(out, uint32_t(id));
    out += char(kind);
    return out.append(body);
}

FrameReader::Result FrameReader::next(SocketFrame& frame) {
    std::string_view rest = std::string_view(waiting_).substr(read_);
    uint32_t length = rest.size() < kLength ? 0 : numberAt(rest, 0);
    // Checked before the body has arrived, so that nobody waits for a huge one. A length below
    // `kHead` would wrap around in `length - kHead`.
    if (rest.size() >= kLength && (length < kHead || length > largest_)) return Result::invalid;
    if (rest.size() < kLength || rest.size() < kLength + length) {
        // Frames already read are dropped only here, so several in a row cost one move of the
        // rest.
        waiting_.erase(0, read_);
        read_ = 0;
        return Result::incomplete;
    }
    frame.id = int(numberAt(rest, kLength));
    frame.kind = uint8_t(rest[kLength + 4]);
    frame.body.assign(rest.substr(kLength + kHead, length - kHead));
    read_ += kLength + length;
    return Result::complete;
}

#include "engine/io/PictureHeader.h"

#include <fstream>

namespace {
class Bytes {
public:
    explicit Bytes(std::string_view bytes) : bytes_(bytes) {}
    bool matches(size_t at, std::string_view expected) const {
        return at <= bytes_.size() && bytes_.substr(at).starts_with(expected);
    }
    // Reads a number with the highest byte first. Bytes beyond the end count as 0.
    int bigEndian(size_t at, int count) const {
        int value = 0;
        for (int i = 0; i < count; ++i) value = value << 8 | byteAt(at + size_t(i));
        return value;
    }
    int littleEndian(size_t at, int count) const {
        int value = 0;
        for (int i = count; i-- > 0;) value = value << 8 | byteAt(at + size_t(i));
        return value;
    }
    size_t size() const { return bytes_.size(); }

private:
    int byteAt(size_t at) const { return at < bytes_.size() ? static_cast<unsigned char>(bytes_[at]) : 0; }
    std::string_view bytes_;
};

using Kind = PictureHeader::Kind;

// Skips all segments before the one with the size. Fails if a marker without a length comes before it: if that were
// skipped like a segment, the size could be missed.
PictureHeader jpeg(const Bytes& b) {
    for (size_t at = 2; at + 9 < b.size();) {
        int kind = b.bigEndian(at + 1, 1);
        if (b.bigEndian(at, 1) != 0xFF || kind <= 0x01 || (kind >= 0xD0 && kind <= 0xD9)) return {};
        if (kind == 0xFF) {
            ++at;  // a fill byte
        } else if (kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC) {
            return {Kind::jpeg, b.bigEndian(at + 7, 2), b.bigEndian(at + 5, 2)};
        } else {
            at += 2 + size_t(b.bigEndian(at + 2, 2));
        }
    }
    return {};
}

PictureHeader webp(const Bytes& b) {
    if (b.matches(12, "VP8X")) return {Kind::webp, b.littleEndian(24, 3) + 1, b.littleEndian(27, 3) + 1};
    if (b.matches(12, "VP8 ")) return {Kind::webp, b.littleEndian(26, 2) & 0x3FFF, b.littleEndian(28, 2) & 0x3FFF};
    if (b.matches(12, "VP8L"))
        return {Kind::webp, (b.littleEndian(21, 4) & 0x3FFF) + 1, (b.littleEndian(21, 4) >> 14 & 0x3FFF) + 1};
    return {};
}
}  // namespace

PictureHeader PictureHeader::read(std::string_view bytes) {
    Bytes b(bytes);
    PictureHeader head;
    if (b.matches(0, "\x89PNG") && b.matches(12, "IHDR")) head = {Kind::png, b.bigEndian(16, 4), b.bigEndian(20, 4)};
    else if (b.matches(0, "\xFF\xD8")) head = jpeg(b);
    else if (b.matches(0, "RIFF") && b.matches(8, "WEBP")) head = webp(b);
    return head.width > 0 && head.height > 0 ? head : PictureHeader{};
}

PictureHeader PictureHeader::ofFile(const std::string& file) {
    constexpr size_t kMaxHeaderBytes = 1 << 18;  // bytes; cameras store a preview picture before the size
    std::string bytes(kMaxHeaderBytes, '\0');
    std::ifstream in(file, std::ios::binary);
    in.read(bytes.data(), std::streamsize(bytes.size()));
    return read(std::string_view(bytes).substr(0, size_t(in.gcount())));
}

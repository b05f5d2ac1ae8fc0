#include "server/features/Paces.h"

#include <algorithm>

#include "server/Residents.h"

namespace {
struct Paces {
    explicit Paces(LocalServer&) {}
    struct Span {
        int64_t until = 0;
        int count = 0;
    };
    std::map<std::string, Span> spans = {};  // by what and who
};
}  // namespace

bool inPace(Call& call, const std::string& what, int times, int64_t milliseconds) {
    constexpr size_t kMany = 10'000;
    if (Resident::byId(call.accid)) return true;
    const int64_t now = call.server.steady();
    auto& spans = call.server.running<Paces>().spans;
    if (spans.size() > kMany) std::erase_if(spans, [now](const auto& one) { return one.second.until <= now; });
    Paces::Span& span = spans[what + " " + call.accid];
    if (span.until <= now) span = {now + milliseconds, 0};
    return ++span.count <= times;
}

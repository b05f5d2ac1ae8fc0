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
    size_t many = 0;                         // from so many on it is worth looking which are over
};
}  // namespace

bool inPace(Call& call, const std::string& what, int times, int64_t milliseconds) {
    return Resident::byId(call.accid) || inPace(call.server, what + " " + call.accid, times, milliseconds);
}

bool inPace(LocalServer& server, const std::string& what, int times, int64_t milliseconds) {
    constexpr size_t kMany = 10'000;
    const int64_t now = server.steady();
    auto& [spans, many] = server.running<Paces>();
    if (spans.size() > std::max(kMany, many)) {
        std::erase_if(spans, [now](const auto& one) { return one.second.until <= now; });
        many = 2 * spans.size();  // else very many who come anew cost each call a look at all of them
    }
    Paces::Span& span = spans[what];
    if (span.until <= now) span = {now + milliseconds, 0};
    return ++span.count <= times;
}

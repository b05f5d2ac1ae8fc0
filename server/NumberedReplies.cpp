#include "server/NumberedReplies.h"

#include <algorithm>

namespace {
constexpr const char* kAnswers = "answers";  // field of an account with the replies to its last numbered requests
// An account keeps the replies to its last `kMaxReplies` requests. Only `kMaxFullReplies` of them may have data, and
// fewer if all together have more than `kMaxReplyBytes`.
constexpr size_t kMaxReplies = 60, kMaxFullReplies = 20, kMaxReplyBytes = 40'000;
constexpr size_t kLongestRequestId = 64;

std::string nameOf(const Call& call) { return call.messageId ? "#" + std::to_string(call.messageId) : call.link; }
}  // namespace

Json numberedReply(const Call& call, const std::string& requestId) {
    for (const Json& stored : call.account[kAnswers])
        if (!requestId.empty() && stored["number"] == requestId && stored["link"] == nameOf(call))
            return (stored.has("reply") ? Json(stored["reply"]) : ok()).set("repeated", true);
    return {};
}

void storeNumberedReply(Call& call, const std::string& requestId, const Json& reply) {
    if (requestId.empty() || requestId.size() > kLongestRequestId || reply["code"].integer(-1) != 0) return;
    Json& answers = call.account.ensure(kAnswers);
    Json stored{{"number", requestId}, {"link", nameOf(call)}};
    if (!(reply == ok())) stored.set("reply", reply);  // most reports get an empty reply, which needs no copy
    answers.push(std::move(stored));
    const auto hasReply = [](const Json& entry) { return entry.has("reply"); };
    for (;;) {  // the last reply stays, whatever its size
        const size_t fullReplies = size_t(std::count_if(answers.begin(), answers.end(), hasReply));
        if (fullReplies <= 1 || (fullReplies <= kMaxFullReplies && answers.dump().size() <= kMaxReplyBytes)) break;
        answers.erase(&*std::find_if(answers.begin(), answers.end(), hasReply));
    }
    if (answers.size() > kMaxReplies) answers.erase(0);
}

/*
 * Collects what the features contribute to three kinds of reply: fields of userInfo, fields of
 * refresh_hall, and answers chosen by `biz`. The constructors of the parts fill one map each, and
 * the functions that answer a request read it. A reply contains what is registered at that moment,
 * so a part must exist before the first request that needs it.
 */
#include "server/features/UserInfo.h"

namespace {
using Parts = std::map<std::string, std::function<Json(Call&)>>;
// A static local is created at the first call, so global parts in other source files can register
// in whatever order they are initialized.
Parts& userParts() {
    static Parts all;
    return all;
}
Parts& hallParts() {
    static Parts all;
    return all;
}
std::map<std::string, Json (*)(Call&, const Json&)>& businessParts() {
    static std::map<std::string, Json (*)(Call&, const Json&)> all;
    return all;
}
// Registers the field like a feature, so that the server reports at its start if two features want the same field.
void registerPart(Parts& parts, const std::string& reply, const char* field, std::function<Json(Call&)> value) {
    Feature((reply + "." + field).c_str(), [](Handlers&) {});
    parts[field] = std::move(value);
}
void addParts(const Parts& parts, Call& call, Json& to) {
    // Runs the functions in the alphabetical order of their fields, not in the order of
    // registration.
    for (const auto& [field, value] : parts) to.set(field, value(call));
}
}  // namespace

UserInfoPart::UserInfoPart(const char* field, std::function<Json(Call&)> value) {
    registerPart(userParts(), "userInfo", field, std::move(value));
}
void addUserInfoParts(Call& call, Json& userInfo) { addParts(userParts(), call, userInfo); }
bool isLogin(const Call& call) { return !call.params["afresh"].flag(); }

HallPart::HallPart(const char* field, std::function<Json(Call&)> value) {
    registerPart(hallParts(), "refresh_hall", field, std::move(value));
}
void addHallParts(Call& call, Json& data) { addParts(hallParts(), call, data); }

BusinessPart::BusinessPart(const char* biz, Json (*answer)(Call&, const Json&)) {
    Feature((std::string("business.") + biz).c_str(), [](Handlers&) {});
    businessParts()[biz] = answer;
}
Json answerBusiness(Call& call, const std::string& biz, const Json& request) {
    auto found = businessParts().find(biz);
    return found == businessParts().end() ? Json::object() : found->second(call, request);
}

/*
 * Requests the mail list, at login and on demand, and replaces the stored one with the `list` of
 * the reply.
 */
#include "src/app/Player/Mail.h"

#include "src/app/Player/Login.h"
#include "src/app/Player/User.h"

namespace {
PD::Topic topic([] { PD::mailList = {}; });
PD::LoginPart part("mail_index", [](const Json&) { AM::reqMailList(); });
}  // namespace

void AM::reqMailList(Loaded callback) {
    loadData(
        "mail_index", {}, [](const Json& data) { PD::mailList = data["list"]; }, std::move(callback));
}

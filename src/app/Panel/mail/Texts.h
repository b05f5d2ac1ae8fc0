#pragma once
// LG: what the mail window says.

#include "src/app/Tools/Languages.h"

namespace LG::mail {
inline constexpr Words cannotDelMail = "附件还没有领取，不能删除哦~";
}  // namespace LG::mail

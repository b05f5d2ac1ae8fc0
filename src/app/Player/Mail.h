#pragma once
// PD: the player's mail.

#include "src/app/Tools/AM/Loading.h"

namespace PD {
inline Json mailList;  // absent until loaded
}
namespace AM {
void reqMailList(Loaded callback = {});
}

#pragma once
// GPD: what analytics dots are made of. A page or button id is a number of seven digits, sent as text: GPD::ID(1000010)
// is the hall.

#include <string>

namespace GPD {
inline const std::string TYPE_SHOW = "show", TYPE_CLICK = "click", TYPE_CLOSE = "close";
inline const std::string ENTRYTYPE_PAGE = "page";
inline const std::string ACTID_MORVANE = "morvane";
inline std::string ID(int pageOrButton) { return std::to_string(pageOrButton); }
}  // namespace GPD

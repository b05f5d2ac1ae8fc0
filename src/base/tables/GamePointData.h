#pragma once
// GPD: constants for analytics. Pages and buttons have numbers, which are sent as texts. For example, GPD::ID(1000010)
// is the hall.

#include <string>

namespace GPD {
inline const std::string TYPE_SHOW = "show", TYPE_CLICK = "click", TYPE_CLOSE = "close";
inline const std::string ENTRYTYPE_PAGE = "page";
inline const std::string ACTID_MORVANE = "morvane";
inline std::string ID(int pageOrButton) { return std::to_string(pageOrButton); }
}  // namespace GPD

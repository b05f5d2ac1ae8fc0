#pragma once
// What the arena writes.

namespace arena::texts {
inline constexpr const char* kMe = "我";
inline constexpr const char* kHitBorder = "你撞到了边界";
inline constexpr const char* kAbsorbed = "击杀吸收";
}  // namespace arena::texts

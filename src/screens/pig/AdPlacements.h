#pragma once
// TM: the placements of the farm's ads. res/tables/ads.json has a row for each.

namespace TM {
inline constexpr const char* AD_VIDJS = "vidjs";          // faster income
inline constexpr const char* AD_VIDYJHC = "vidyjhc";      // automatic merging
inline constexpr const char* AD_VIDLXSY = "vidlxsy";      // doubles the gold that was earned while the player was away
inline constexpr const char* AD_VIDMSLQ = "vidmslq";      // free food value
inline constexpr const char* AD_VIDGGJMS = "vidggjms";    // a better dish instead of a merged or bought one
inline constexpr const char* AD_VIDGMGJMS = "vidgmgjms";  // a dish in the shop
inline constexpr const char* AD_VIDVIDMSDB = "vidvidmsdb";  // doubles food value
inline constexpr const char* AD_VIDSHLB = "vidshlb";        // several small boxes instead of a high box
inline constexpr const char* AD_VIDCJSH = "vidcjsh";        // a super food box
inline constexpr const char* AD_VIDTJJL = "vidtjjl";        // doubles the reward of a handbook stage
}  // namespace TM

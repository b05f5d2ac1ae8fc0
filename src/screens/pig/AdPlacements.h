#pragma once
// TM: the farm's adverts, by where they stand. res/tables/ads.json has a line for each.

namespace TM {
inline constexpr const char* AD_VIDJS = "vidjs";            // more gold for a while
inline constexpr const char* AD_VIDYJHC = "vidyjhc";        // merging by itself
inline constexpr const char* AD_VIDLXSY = "vidlxsy";        // the gold of an absence once more
inline constexpr const char* AD_VIDMSLQ = "vidmslq";        // free food value
inline constexpr const char* AD_VIDGGJMS = "vidggjms";      // a better dish in place of a merged or bought one
inline constexpr const char* AD_VIDGMGJMS = "vidgmgjms";    // a dish of the shop
inline constexpr const char* AD_VIDVIDMSDB = "vidvidmsdb";  // food value twice
inline constexpr const char* AD_VIDSHLB = "vidshlb";        // a high box as several small ones
inline constexpr const char* AD_VIDCJSH = "vidcjsh";        // a super food box
inline constexpr const char* AD_VIDTJJL = "vidtjjl";        // a stage of the handbook twice
}  // namespace TM

#pragma once
// Share: the two codes that each screen sends with the link "share".

namespace Share {
struct Codes {
    const char *f, *q;
};
inline constexpr Codes FRIEND{"1001", "yq_hyxt"};             // the friends screen
inline constexpr Codes WJFINISH{"1002", "yq_wjms"};           // endless results
inline constexpr Codes DLD_FINISH{"1003", "yq_dld"};          // melee results
inline constexpr Codes BAPING_FINISH{"1004", "yq_baping"};    // screen-domination results
inline constexpr Codes SURVIVE_FINISH{"1005", "yq_Survive"};  // survival results
inline constexpr Codes INVITE{"1003", "yq_svip"};  // rewarded invitations; `f` is the same as for melee results
}  // namespace Share

/*
 * Fills one row of a member list from a FamilyMemberVO and opens the confirmation dialog that
 * family actions share.
 */
#include "src/screens/family/Members.h"

#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/DialogPanel.h"

void showMember(const ByName& row, const FamilyMemberVO& member, bool canDismiss) {
    AM::PlayerCard card;
    card.accid = member.accid;
    card.nickname = member.nickname;
    card.headUrl = member.portrait;
    card.picFrameId = member.avatarFrame;
    card.dressLv = member.dressLv;
    card.showFamilyBtn = canDismiss;
    AM::showPlayer(row, card);
    AM::showBoardRank(ByName(row.node("place")), member.rankId);
    row.setText("dailyText", std::to_string(member.activationDaily));
    row.setText("weeklyText", std::to_string(member.activationWeekly));
    constexpr const char* kPositionColors[] = {"blue", "brown", "purple", "green", "blue"};
    // Positions 1 to 4 pick their own picture, so 2 gives family/post-purple. Zero, a negative
    // number or 5 falls back to index 0, blue, instead of reading outside the array.
    const bool known = member.position > 0 && member.position < int(std::size(kPositionColors));
    row.setPicture("post", std::string("family/post-") + kPositionColors[known ? member.position : 0]);
    row.setText("position", member.positionName());
}

void confirmFamilyAction(const std::string& markup, std::function<void()> onConfirm) {
    // The callback moves into the dialog and runs after this call, so what it captures must still
    // be valid then.
    DialogMg::showDialog(
        markup,
        {.showType = DialogMg::custom, .func = std::move(onConfirm), .cancelText = "我再想想", .showClose = true});
}

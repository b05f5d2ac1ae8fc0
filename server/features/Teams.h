#pragma once
// Teams, as far as other features must know of them.

struct Call;

void leaveTeam(Call& call);  // the caller's own, if there is one; its members are told

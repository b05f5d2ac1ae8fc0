/*
 * Overwrites parts of an account with fixed values, so every account treated this way gets the
 * same progress. Sections reached through `ensure` are changed field by field, while the bag,
 * titles and locks are replaced as a whole.
 */
#include "server/Veterans.h"

void makeVeteran(Json& account) {
    account.ensure("user").set("dress_lv", 12).set("dress_val", 1200).set("charm_value", 60);
    account.ensure("wallet").set("gold", 20000).set("diamonds", 600);
    // Maps item ids, as text keys, to amounts. An entry may be present with the amount 0, as for
    // 44103.
    account.set("bag", {{"45001", 5},
                        {"45002", 3},
                        {"45011", 3},
                        {"45023", 10},
                        {"45024", 2},
                        {"44001", 3},
                        {"44017", 2},
                        {"44101", 2},
                        {"44102", 1},
                        {"44103", 0},
                        {"1003", 6},
                        {"2505", 12},
                        {"40001", 5},
                        {"40006", 1}});
    account.ensure("skins").set("owned", Json::list({1, 2, 3, 5, 8}));
    // Each title in `shown` also has an entry in `until`; keep the two in step. The ids are text
    // keys there but numbers in the list.
    account.set("titles",
                {{"until", {{"42001", 0}, {"42005", 0}, {"42007", 0}, {"42009", 0}, {"42010", 0}, {"49001", 0}}},
                 {"shown", Json::list({42007, 42005, 42009})}});
    account.ensure("honours").set("team",
                                  {{"played", 64},
                                   {"mvp", 9},
                                   {"kills", 310},
                                   {"longest", 2860},
                                   {"mostKills", 14},
                                   {"titles", {{"1", 9}, {"2", 6}, {"3", 4}, {"5", 2}}},
                                   {"seasons", Json::list({{{"id", 30102}, {"star", 2}, {"stage", 2}, {"rank", 0}},
                                                           {{"id", 30101}, {"star", 3}, {"stage", 1}, {"rank", 0}}})}});
    account.ensure("farm")
        .set("level", 8)
        .set("gold", 862'400)
        .set("foodValue", 1'280)
        .set("step", 15)
        .set("guided", true);
    // Adds to the same farm section as above, so the level and gold set there remain.
    account.ensure("farm").set("site", Json::list({1, 2, 2, 3, -2, 4, 5, 4, -1, 0, 7, 8})).set("jars", 1);
    // The empty object discards any locks that were set before.
    account.set("locks", Json::object());
    account.set("veteran", true);
}

#include "server/Veterans.h"

void makeVeteran(Json& account) {
    account.put("user").set("dress_lv", 12).set("dress_val", 1200).set("charm_value", 60);
    account.put("wallet").set("gold", 20000).set("diamonds", 600);
    account.set("bag", {{"45001", 5},
                        {"45002", 3},
                        {"45011", 3},
                        {"45023", 10},
                        {"45024", 2},
                        {"44001", 3},
                        {"44017", 2},
                        {"44101", 2},
                        {"44102", 1},
                        {"1003", 6},
                        {"2505", 12},
                        {"40001", 5},
                        {"40006", 1}});
    account.put("skins").set("owned", Json::list({1, 2, 3, 5, 8}));
    account.set("locks", Json::object());
    account.set("veteran", true);
}

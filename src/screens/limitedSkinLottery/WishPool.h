#pragma once
// The wish pool as the server tells it, and its eight bubbles, which the window and its poster fill alike.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Node;

struct WishPool {
    enum Site { skins = 1, special = 5 };  // the bubbles of the great prizes
    struct Milestone {
        int64_t id;
        int times;  // wishes after which it is won
        Site site;
    };
    explicit WishPool(const Json& data);

    std::vector<std::string> texts;
    int64_t endTime;  // a moment of the server's clock
    double cost;
    int wishes;
    std::vector<Milestone> milestones;
    std::vector<int64_t> props;
};

// The prize in a bubble; 0: an empty one. `scale`: of its icon.
void showWishPrize(Node* bubble, int64_t id, double scale);

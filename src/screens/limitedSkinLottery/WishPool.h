#pragma once
// The server's data of the wish pool, and its eight bubbles. The pool's window and its poster fill them in the same
// way.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class Node;

struct WishPool {
    enum Site { skins = 1, special = 5 };  // the bubbles with the great prizes
    struct Milestone {
        int64_t id;
        int times;  // the wishes after which it is won
        Site site;
    };
    explicit WishPool(const Json& data);

    std::vector<std::string> texts;
    int64_t endTime;  // in seconds of the server's clock
    double cost;
    int wishes;
    std::vector<Milestone> milestones;
    std::vector<int64_t> props;
};

// Shows a prize in a bubble, or nothing if `id` is 0. `scale` is the scale of its icon.
void showWishPrize(Node* bubble, int64_t id, double scale);

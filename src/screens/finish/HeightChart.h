#pragma once
// The results' ruler: the player's snake climbs it while the number counts up, and puts on a crown where it passes the
// best length so far. Whatever scale suits the length is written on the ruler.

#include <cstdint>
#include <functional>
#include <string>

class Node;
class SnakeLine;

double scaleFor(double length);  // a round number between the marks, the smallest that has room for the length

struct Height {
    double length = 0, best = 0;  // 0: none yet
    int64_t skinID = 0, pendantID = 0;
    std::function<std::string(double length)> formatLength;
};
// `chart`: a node with the parts that finish2.csb has; null when some are missing. Called again, a snake begins anew.
SnakeLine* climbChart(Node* chart, const Height& height);

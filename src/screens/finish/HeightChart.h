#pragma once
// The ruler on the results screen of the endless mode. The player's snake climbs it while its length counts up. At the
// end, it gets a crown if the length is a new record. The ruler's scale fits the length.

#include <cstdint>
#include <functional>
#include <string>

class Node;
class SnakeLine;

// Returns by how much the length grows from one mark to the next: the smallest round number with which the ruler has
// room for `length`.
double rulerScaleFor(double length);

struct ClimbPara {
    double length = 0, best = 0;  // `best` is the record, or 0 if there is none
    int64_t skinID = 0, pendantID = 0;
    std::function<std::string(double length)> formatLength;
};
// `chart` is a node with the parts of finish2.csb. Returns null if some of them are missing. Another call starts the
// climb again.
SnakeLine* startClimb(Node* chart, const ClimbPara& para);

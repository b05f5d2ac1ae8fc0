#pragma once
// How content moves along one axis when a finger pulls it past an end, and when nobody holds it any more.

struct ScrollRange {
    double low = 0, high = 0;
    double maxOverscroll = 0;  // how far the content can go past an end; 0: not at all
};

namespace ScrollPhysics {
// Where the content stands when the finger wants it at `wanted`: the same within the range, ever more resistance past
// its ends.
double pulled(const ScrollRange& range, double wanted);
double wantedAt(const ScrollRange& range, double pulled);  // and back

// One step without a finger: it glides with friction, and past an end it is drawn back softly.
// False once it is at rest.
bool step(const ScrollRange& range, double seconds, double& at, double& speed);
}  // namespace ScrollPhysics

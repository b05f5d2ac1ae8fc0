#pragma once
// The farm's guide: fifteen steps from the first dish to the exchange. Each is told to the server, which leads back to it.
// The board shows most of them; the level-up, food value and exchange windows show their own.

namespace PigGuideManager {
void checkGuide(bool isFirst = false);  // goes on to the next step. `isFirst`: the board has just opened
void setGuideStep(int step);
void trackStep();                   // that the guide of this step is shown
int resumeStepFor(int reported);    // where a guide goes on that was left at that step
void placeDishes(int resumedStep);  // what it needs on the table then
}  // namespace PigGuideManager

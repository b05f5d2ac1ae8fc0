#pragma once
// The farm's guide: fifteen steps from the first dish to the exchange of food value. The server stores the last step,
// so that the guide can resume. The board shows most steps; the pop-ups for a new level, food value and the exchange
// show theirs.

namespace PigGuideManager {
void checkGuide(bool isFirst = false);  // starts the next step. `isFirst`: the board has just opened
void setGuideStep(int step);
void trackStep();                   // reports to the analytics that the current step is shown
int resumeStepFor(int reported);    // where the guide resumes if `reported` was its last step
void placeDishes(int resumedStep);  // puts the dishes on the table that the guide then needs
}  // namespace PigGuideManager

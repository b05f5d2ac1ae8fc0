#pragma once
// Disables buttons together with everything on them: texts turn white with a grey outline, pictures turn grey.

class Button;

namespace ButtonEx {
// Enabled texts look as they did at the first call for this button.
void setEnabledEx(Button* button, bool enable);
void saveTextOldState(Button* button);  // from now on, enabled texts look as they do now
}  // namespace ButtonEx

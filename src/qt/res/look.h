// The look of every window: the compiled-in resources, the widget style, colours and fonts.
#pragma once

// Gives the application the look. Call it once, after the application object exists and before any
// widget does. The style sheet is the application's, so no window needs to set it.
void ApplyLook();

#pragma once

#include <QString>

// The AppleScript that makes Growl, under the given name of its application, show a notification.
// No text can end its string. An empty iconFile leaves the picture out.
QString GrowlScript(const QString& growl, const QString& programName, const QString& title,
                    const QString& text, const QString& iconFile);

#include "qt/platform/growl.h"

namespace
{
QString Escaped(QString text)
{
    return text.replace('\\', "\\\\").replace('"', "\\\"");
}
}  // namespace

QString GrowlScript(const QString& growl, const QString& programName, const QString& title,
                    const QString& text, const QString& iconFile)
{
    const QString icon =
        iconFile.isEmpty() ? "" : " image from location \"file://" + Escaped(iconFile) + '"';
    // Filled in one pass: a "%4" in the title is no place.
    return QString(
               "tell application \"%5\"\n"
               "  set the allNotificationsList to {\"Notification\"}\n"
               "  set the enabledNotificationsList to {\"Notification\"}\n"
               "  register as application \"%1\" all notifications allNotificationsList default "
               "notifications enabledNotificationsList\n"
               "  notify with name \"Notification\" title \"%2\" description \"%3\" application "
               "name \"%1\"%4\n"
               "end tell")
        .arg(programName.isEmpty() ? QString("Application") : Escaped(programName), Escaped(title),
             Escaped(text), icon, growl);
}

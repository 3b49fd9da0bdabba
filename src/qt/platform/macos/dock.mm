#include "qt/platform/desktop.h"
#include "qt/platform/native.h"

#include <QBuffer>
#include <QMenu>
#include <QPixmap>

#import <AppKit/AppKit.h>
#include <objc/runtime.h>

namespace
{
// NO: the system is to do nothing of its own about the click.
BOOL HandleReopen(id, SEL, ...)
{
    MacDockIconHandler::handleClick();
    return NO;
}

NSImage* ImageOf(const QIcon& icon)
{
    QBuffer png;
    if (icon.isNull() || !png.open(QIODevice::WriteOnly) || !icon.pixmap(128).save(&png, "PNG")) {
        return nil;
    }
    return [[[NSImage alloc] initWithData:png.data().toNSData()] autorelease];
}
}  // namespace

namespace native
{
void AttachDock(QMenu* menu)
{
    @autoreleasepool {
        if (id delegate = [[NSApplication sharedApplication] delegate]) {
            // Adds the method where there is none to replace.
            class_replaceMethod([delegate class],
                                @selector(applicationShouldHandleReopen:hasVisibleWindows:),
                                reinterpret_cast<IMP>(HandleReopen), "B@:");
        }
        menu->setAsDockMenu();
    }
}

void SetDockIcon(const QIcon& icon)
{
    @autoreleasepool {
        NSImage* const image = ImageOf(icon);
        [NSApp setApplicationIconImage:image ? image : [NSImage imageNamed:@"NSApplicationIcon"]];
    }
}
}  // namespace native

#include "qt/platform/native.h"

#import <CoreServices/CoreServices.h>
#import <Foundation/Foundation.h>
#include <objc/runtime.h>

// The notification centre serves only programs with an identifier, also outside a bundle.
@implementation NSBundle (returnCorrectIdentifier)
- (NSString*)__bundleIdentifier
{
    // Once the two are exchanged, this name calls the system's implementation.
    return self == [NSBundle mainBundle] ? @"org.kova.Kova-Qt" : [self __bundleIdentifier];
}
@end

namespace
{
class MacNotificationHandler
{
public:
    static MacNotificationHandler* instance()
    {
        static MacNotificationHandler handler;
        return &handler;
    }

    bool hasUserNotificationCenterSupport() const
    {
        return NSClassFromString(@"NSUserNotificationCenter") != nil;
    }

private:
    MacNotificationHandler()
    {
        if (Class bundle = objc_getClass("NSBundle")) {
            method_exchangeImplementations(
                class_getInstanceMethod(bundle, @selector(bundleIdentifier)),
                class_getInstanceMethod(bundle, @selector(__bundleIdentifier)));
        }
    }
};

Notificator::Mode FindGrowl()
{
    CFURLRef location = nullptr;
    if (LSGetApplicationForInfo(kLSUnknownType, kLSUnknownCreator, CFSTR("growlTicket"),
                                kLSRolesAll, nullptr, &location) != noErr) {
        return Notificator::Mode::None;
    }
    Notificator::Mode mode = Notificator::Mode::None;
    if (const CFBundleRef bundle = CFBundleCreate(nullptr, location)) {
        const CFStringRef identifier = CFBundleGetIdentifier(bundle);
        if (identifier && CFStringCompare(identifier, CFSTR("com.Growl.GrowlHelperApp"),
                                          kCFCompareCaseInsensitive) == kCFCompareEqualTo) {
            mode = CFStringHasSuffix(CFURLGetString(location), CFSTR("/Growl.app/"))
                       ? Notificator::Mode::NewerGrowl
                       : Notificator::Mode::OlderGrowl;
        }
        CFRelease(bundle);
    }
    CFRelease(location);
    return mode;
}
}  // namespace

namespace native
{
Notificator::Mode NotificationMode()
{
    return MacNotificationHandler::instance()->hasUserNotificationCenterSupport()
               ? Notificator::Mode::NotificationCenter
               : FindGrowl();
}

void ShowNotification(const QString& title, const QString& text)
{
    @autoreleasepool {
        id notification = [[[NSClassFromString(@"NSUserNotification") alloc] init] autorelease];
        [notification setTitle:title.toNSString()];
        [notification setInformativeText:text.toNSString()];
        [[NSClassFromString(@"NSUserNotificationCenter") defaultUserNotificationCenter]
            deliverNotification:notification];
    }
}

void SendAppleScript(const QString& script)
{
    @autoreleasepool {
        [[[[NSAppleScript alloc] initWithSource:script.toNSString()] autorelease]
            executeAndReturnError:nil];
    }
}
}  // namespace native

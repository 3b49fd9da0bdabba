// The login item is the application's bundle in the user's list of them.
#include "qt/platform/desktop.h"

#import <CoreServices/CoreServices.h>

namespace
{
class LoginItems
{
public:
    LoginItems()
        : bundle(CFBundleCopyBundleURL(CFBundleGetMainBundle())),
          list(LSSharedFileListCreate(nullptr, kLSSharedFileListSessionLoginItems, nullptr)),
          snapshot(list ? LSSharedFileListCopySnapshot(list, nullptr) : nullptr)
    {
    }
    ~LoginItems()
    {
        if (snapshot) CFRelease(snapshot);
        if (list) CFRelease(list);
        if (bundle) CFRelease(bundle);
    }

    // Null when the bundle is not in the list.
    LSSharedFileListItemRef find() const
    {
        for (CFIndex i = 0; bundle && snapshot && i < CFArrayGetCount(snapshot); ++i) {
            const auto item = (LSSharedFileListItemRef)CFArrayGetValueAtIndex(snapshot, i);
            const CFURLRef url = LSSharedFileListItemCopyResolvedURL(
                item, kLSSharedFileListNoUserInteraction | kLSSharedFileListDoNotMountVolumes,
                nullptr);
            if (!url) continue;
            const bool own = CFEqual(url, bundle);
            CFRelease(url);
            if (own) return item;
        }
        return nullptr;
    }

    void set(bool start)
    {
        const LSSharedFileListItemRef found = find();
        if (!start && found) LSSharedFileListItemRemove(list, found);
        if (!start || found || !list || !bundle) return;
        if (const LSSharedFileListItemRef added = LSSharedFileListInsertItemURL(
                list, kLSSharedFileListItemBeforeFirst, nullptr, nullptr, bundle, nullptr, nullptr)) {
            CFRelease(added);
        }
    }

private:
    const CFURLRef bundle;
    const LSSharedFileListRef list;
    const CFArrayRef snapshot;
};
}  // namespace

namespace GUIUtil
{
bool GetStartOnSystemStartup()
{
    return LoginItems().find() != nullptr;
}

bool SetStartOnSystemStartup(bool start)
{
    LoginItems().set(start);
    return true;
}
}  // namespace GUIUtil

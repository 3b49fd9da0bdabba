#include "node/failurewatch.h"

#include "util/shutdown.h"
#include "util/ui_interface.h"

FailureWatch::FailureWatch()
{
    const auto note = [this](const std::string&, const std::string&, unsigned int style) {
        if ((style & CClientUIInterface::ICON_ERROR) && ShutdownRequested()) failed = true;
        return false;
    };
    // The last handler gives the answer.
    listener = uiInterface.ThreadSafeMessageBox.connect(note, boost::signals2::at_front);
}

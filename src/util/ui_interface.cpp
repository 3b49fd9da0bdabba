#include "util/ui_interface.h"

#include "util/log.h"

CClientUIInterface uiInterface;
CTranslationInterface translationInterface;

void QueueMessageBox(const std::string& message, const std::string& caption, unsigned int style)
{
    try {
        uiInterface.ThreadSafeMessageBox(message, caption,
                                         style | CClientUIInterface::STYLE_QUEUED);
    } catch (const boost::signals2::no_slots_error&) {
        if (!(style & CClientUIInterface::STYLE_SECURE)) LogPrintMessage("%s\n", message);
    }
}

std::string _(const char* text)
{
    return translationInterface.Translate(text).value_or(text);
}

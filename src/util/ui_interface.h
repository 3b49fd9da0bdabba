// How the node tells the interface what happens, without knowing it.
#pragma once

#include "util/translation.h"

#include <boost/signals2/last_value.hpp>
#include <boost/signals2/signal.hpp>

#include <string>
#include <vector>

class CBlockIndex;
class CWallet;
class uint256;

// What happened to the entry of a list that a signal reports.
enum ChangeType { CHANGE_NEW, CHANGE_UPDATED, CHANGE_DELETED };

// The hub of signals, one process-wide object. Any thread may connect, disconnect and emit.
//
// Handlers run on the emitting thread, in the order of their connection, while the emitter may hold
// locks: they hand their work on and never wait for anything. A boolean signal gives the answer of
// the last handler; emitting one that nobody handles throws boost::signals2::no_slots_error.
class CClientUIInterface
{
public:
    template <typename Signature>
    using Signal = boost::signals2::signal<Signature>;
    template <typename Signature>
    using Question = boost::signals2::signal<Signature, boost::signals2::last_value<bool>>;

    // The style of a message box. The button bits are those of the window toolkit.
    enum MessageBoxFlags : unsigned int {
        ICON_INFORMATION = 0,
        ICON_WARNING = 0x1,
        ICON_ERROR = 0x2,
        ICON_MASK = 0x3,

        BUTTON_OK = 0x400,
        BUTTON_YES = 0x4000,
        BUTTON_NO = 0x10000,
        BUTTON_ABORT = 0x40000,
        BUTTON_RETRY = 0x80000,
        BUTTON_IGNORE = 0x100000,
        BUTTON_CLOSE = 0x200000,
        BUTTON_CANCEL = 0x400000,
        BUTTON_DISCARD = 0x800000,
        BUTTON_HELP = 0x1000000,
        BUTTON_APPLY = 0x2000000,
        BUTTON_RESET = 0x4000000,
        BUTTON_MASK = 0x7FD4400,

        // A message box, not just a desktop notification. The emitter waits for the answer ...
        STYLE_MODAL = 0x10000000,
        // ... unless this is set as well: the box is queued and the answer is false.
        STYLE_QUEUED = 0x20000000,
        // The text must not reach the log.
        STYLE_SECURE = 0x40000000,

        STYLE_INFORMATION = ICON_INFORMATION,
        STYLE_WARNING = ICON_WARNING | BUTTON_OK | STYLE_MODAL,
        STYLE_ERROR = ICON_ERROR | BUTTON_OK | STYLE_MODAL,
    };

    // Message, caption, style. Never emitted while a lock is held; see QueueMessageBox.
    Question<bool(const std::string&, const std::string&, unsigned int)> ThreadSafeMessageBox;
    // Message, message for programs without a user, caption, style. Never under a lock either.
    Question<bool(const std::string&, const std::string&, const std::string&, unsigned int)>
        ThreadSafeQuestion;
    // A step of the initialisation.
    Signal<void(const std::string&)> InitMessage;
    Signal<void(int)> NotifyNumConnectionsChanged;
    Signal<void(bool)> NotifyNetworkActiveChanged;
    Signal<void(const uint256&, ChangeType)> NotifyAlertChanged;
    // The wallet file has been read.
    Signal<void(CWallet*)> LoadWallet;
    // Title and percentage of a long task: 0 opens the display, 100 closes it.
    Signal<void(const std::string&, int)> ShowProgress;
    // Whether the node is in its initial download, and the new tip or best header.
    Signal<void(bool, const CBlockIndex*)> NotifyBlockTip;
    Signal<void(bool, const CBlockIndex*)> NotifyHeaderTip;
    // From 0 to 1.
    Signal<void(double)> NotifyAdditionalDataSyncProgressChanged;
    Signal<void()> BannedListChanged;
    // The assets that a connected block issued.
    Signal<void(const std::vector<uint256>&)> NotifyAssetsFound;
    Signal<void()> NotifyGetCandyListChanged;
};

extern CClientUIInterface uiInterface;

// Shows a message box without waiting for the user: safe on every thread and under every lock.
// With nobody listening the message is only logged.
void QueueMessageBox(const std::string& message, const std::string& caption, unsigned int style);

// Gives the interface's translation of a text of the node.
class CTranslationInterface
{
public:
    boost::signals2::signal<std::string(const char*)> Translate;
};

extern CTranslationInterface translationInterface;

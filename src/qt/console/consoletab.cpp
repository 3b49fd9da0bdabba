#include "qt/console/consoletab.h"

#include "qt/console/commandline.h"
#include "qt/console/executor.h"
#include "qt/console/transcript.h"
#include "qt/util/forms.h"
#include "qt/widgets/buttons.h"
#include "rpc/server.h"
#include "util/shutdown.h"
#include "validation/globals.h"

#include <QAbstractItemView>
#include <QBoxLayout>
#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSettings>
#include <QToolButton>

#include <algorithm>
#include <limits>
#include <mutex>

using namespace GUIUtil;

namespace
{
constexpr int HISTORY_SIZE = 50;
constexpr int SMALLEST_FONT = 4;
constexpr int DEFAULT_FONT = 10;
constexpr int LARGEST_FONT = 40;
// A stored size is used as it is, as far as it can be drawn.
constexpr int LARGEST_STORED_FONT = 1000;
constexpr char FONT_SIZE_KEY[] = "consoleFontSize";

void PassOn(const QKeyEvent& key, QWidget* receiver)
{
    QCoreApplication::postEvent(receiver, new QKeyEvent(key));
}

bool IsReturn(const QKeyEvent& key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
}
}  // namespace

ConsoleTab::ConsoleTab()
    : messagesWidget(named<Transcript>("messagesWidget")),
      lineEdit(named<QLineEdit>("lineEdit")),
      fontSize(std::clamp(QSettings().value(FONT_SIZE_KEY, DEFAULT_FONT).toInt(), 1,
                          LARGEST_STORED_FONT))
{
    layOut();
    // Otherwise a long transaction would be cut off without a word.
    lineEdit->setMaxLength(std::numeric_limits<int>::max());
    setFocusProxy(lineEdit);
    lineEdit->installEventFilter(this);
    messagesWidget->installEventFilter(this);
    connect(lineEdit, &QLineEdit::returnPressed, this, &ConsoleTab::enterLine);
    messagesWidget->setFontSize(fontSize);
    clear();
}

ConsoleTab::~ConsoleTab() = default;

void ConsoleTab::layOut()
{
    auto* const smaller = iconButton("fontSmallerButton", "fontsmaller", tr("Decrease font size"));
    auto* const bigger = iconButton("fontBiggerButton", "fontbigger", tr("Increase font size"));
    auto* const clearButton = iconButton("clearButton", "remove", tr("Clear console"));
    clearButton->setShortcut(QKeySequence("Ctrl+L"));
    connect(smaller, &QToolButton::clicked, this, [this] { setFontSize(fontSize - 1); });
    connect(bigger, &QToolButton::clicked, this, [this] { setFontSize(fontSize + 1); });
    connect(clearButton, &QToolButton::clicked, this, &ConsoleTab::clear);
    auto* const buttons = new QHBoxLayout;
    buttons->setSpacing(6);
    buttons->addStretch();
    for (QToolButton* button : {smaller, bigger, clearButton}) buttons->addWidget(button);

    QIcon chevron(":/icons/prompticon");
    chevron.addFile(":/icons/prompticon", {}, QIcon::Disabled);
    auto* const prompt = named<QToolButton>("promptIcon");
    prompt->setIcon(chevron);
    prompt->setEnabled(false);
    auto* const input = new QHBoxLayout;
    input->setSpacing(4);
    input->addWidget(prompt);
    input->addWidget(lineEdit);

    auto* const column = new QVBoxLayout(this);
    column->setSpacing(10);
    column->addLayout(buttons);
    column->addWidget(messagesWidget);
    column->addLayout(input);
}

void ConsoleTab::startExecutor()
{
    QStringList names;
    for (const std::string& name : tableRPC.listCommands()) names << QString::fromStdString(name);
    auto* const completer = new QCompleter(names, this);
    lineEdit->setCompleter(completer);
    completer->popup()->installEventFilter(this);

    executor = std::make_unique<RPCExecutor>();
    connect(executor.get(), &RPCExecutor::reply, messagesWidget, &Transcript::addRow);
}

void ConsoleTab::stopExecutor()
{
    if (!executor) return;
    StartShutdown();
    InterruptRPC();
    {
        // A command may be waiting for the next block.
        const std::lock_guard lock(csBestBlock);
        cvBlockChange.notify_all();
    }
    executor.reset();
}

void ConsoleTab::concealSecrets()
{
    messagesWidget->concealSecrets();
}

void ConsoleTab::enterLine()
{
    const QString line = lineEdit->text();
    resetLine();
    if (line.isEmpty()) return;

    const auto concealed = ConcealedCommand(line.toStdString());
    const QString shown = concealed ? QString::fromStdString(*concealed) : line;
    messagesWidget->addRow({ConsoleCategory::Request, shown});
    if (executor) executor->request(line);
    remember(shown);
    messagesWidget->scrollToEnd();
}

void ConsoleTab::remember(const QString& line)
{
    history.removeOne(line);
    history.append(line);
    if (history.size() > HISTORY_SIZE) history.removeFirst();
    historyPosition = history.size();
}

void ConsoleTab::browseHistory(int offset)
{
    historyPosition = std::clamp(historyPosition + offset, 0, history.size());
    lineEdit->setText(history.value(historyPosition));
}

bool ConsoleTab::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::KeyPress) return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    if (watched == lineEdit) return keyInLine(key);
    if (watched == messagesWidget) return keyInTranscript(key);

    // In the list of completions, Return runs the line at once.
    if (!IsReturn(key)) return false;
    lineEdit->completer()->popup()->hide();
    PassOn(key, lineEdit);
    return true;
}

bool ConsoleTab::keyInLine(const QKeyEvent& key)
{
    switch (key.key()) {
        case Qt::Key_Up:
            browseHistory(-1);
            return true;
        case Qt::Key_Down:
            browseHistory(1);
            return true;
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            PassOn(key, messagesWidget);
            return true;
        default:
            return false;
    }
}

// Typing and pasting belong to the line.
bool ConsoleTab::keyInTranscript(const QKeyEvent& key)
{
    const Qt::KeyboardModifiers held = key.modifiers();
    const bool types = !held && !key.text().isEmpty() && key.key() != Qt::Key_Tab && !IsReturn(key);
    const bool pastes = (held.testFlag(Qt::ControlModifier) && key.key() == Qt::Key_V) ||
                        (held.testFlag(Qt::ShiftModifier) && key.key() == Qt::Key_Insert);
    if (!types && !pastes) return false;
    lineEdit->setFocus();
    PassOn(key, lineEdit);
    return true;
}

void ConsoleTab::clear()
{
    history.clear();
    historyPosition = 0;
    resetLine();
    messagesWidget->startOver(
        tr("Welcome to the Kova Core RPC console.") + "<br>" +
        tr("Use up and down arrows to navigate history, and <b>Ctrl-L</b> to clear screen.") +
        "<br>" + tr("Type <b>help</b> for an overview of available commands."));
}

void ConsoleTab::resetLine()
{
    // After clear(), Ctrl+Z would bring a passphrase back.
    lineEdit->setText({});
    lineEdit->setFocus();
}

void ConsoleTab::setFontSize(int size)
{
    if (size < SMALLEST_FONT || size > LARGEST_FONT) return;
    fontSize = size;
    QSettings().setValue(FONT_SIZE_KEY, size);
    resetLine();
    messagesWidget->setFontSize(size);
}

#pragma once

#include <QCoreApplication>
#include <QStringList>
#include <QWidget>

#include <memory>

class QKeyEvent;
class QLineEdit;
class RPCExecutor;
class Transcript;

// The tab in which commands are typed. Passphrases and keys enter neither transcript nor history.
class ConsoleTab : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    ConsoleTab();
    ~ConsoleTab() override;

    // Once, when the node runs. Lines entered before get no reply.
    void startExecutor();
    // For the end of the program: tells a running command to give up, and waits for it.
    void stopExecutor();

    // When the wallet is locked, its keys and words are no longer shown.
    void concealSecrets();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void layOut();
    void enterLine();
    void remember(const QString& line);
    void browseHistory(int offset);
    // Both tell whether they have used the key.
    bool keyInLine(const QKeyEvent& key);
    bool keyInTranscript(const QKeyEvent& key);
    void clear();
    void resetLine();
    void setFontSize(int size);

    Transcript* const messagesWidget;
    QLineEdit* const lineEdit;
    QStringList history;
    int historyPosition = 0;  // the history's size stands for the empty line
    int fontSize;
    std::unique_ptr<RPCExecutor> executor;
};

#pragma once

#include "qt/app/freespacechecker.h"
#include "qt/util/backgroundjob.h"

#include <QDialog>

class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

// The dialog in which the user chooses the data directory.
class Intro : public QDialog
{
    Q_OBJECT

public:
    // Asks only when it has to, creates and remembers the directory, and hands it to the node.
    // Before the configuration file is read. False when the user cancels. A directory that cannot
    // be found stays on offer: it is asked about again when it is back.
    static bool pickDataDirectory();

    explicit Intro(QWidget* parent = nullptr);

    QString getDataDirectory() const;
    void setDataDirectory(const QString& path);
    void setStatus(const FreespaceChecker::Verdict& verdict);

private:
    QLayout* buildWelcome();
    QLayout* buildPathRows();
    void allowCustomPath(bool allow);
    void browse();
    void requestCheck();
    bool runUntilCreated();

    const quint64 requiredGigabytes;
    QRadioButton* dataDirDefault;
    QRadioButton* dataDirCustom;
    QLineEdit* dataDirectory;
    QPushButton* ellipsisButton;
    QLabel* freeSpace;
    QLabel* errorMessage;
    QPushButton* okButton;
    BackgroundJob checker;
};

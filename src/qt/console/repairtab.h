#pragma once

#include <QCoreApplication>
#include <QStringList>
#include <QWidget>

#include <functional>

// The arguments with that repair option at their end, in place of any earlier one.
QStringList WithRepairOption(QStringList arguments, const QString& option);

// Buttons that, after a question, start the program again with an option that repairs wallet or
// chain.
class RepairTab : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    // Is given the arguments of the next process, without the program's name.
    explicit RepairTab(const std::function<void(const QStringList&)>& restart);
};

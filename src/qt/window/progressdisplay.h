#pragma once

#include <memory>

class QProgressBar;
class QProgressDialog;
class QString;

// The modal dialog for one long task of the node or the wallet at a time.
class ProgressDisplay
{
public:
    ProgressDisplay();
    ~ProgressDisplay();

    // 0 opens a dialog, in place of one that is open; 100 closes it; the others move its bar.
    void show(const QString& title, int percent);

private:
    std::unique_ptr<QProgressDialog> dialog;
    QProgressBar* bar = nullptr;
};

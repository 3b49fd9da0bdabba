#include "qt/window/progressdisplay.h"

#include <QProgressBar>
#include <QProgressDialog>

ProgressDisplay::ProgressDisplay() = default;
ProgressDisplay::~ProgressDisplay() = default;

void ProgressDisplay::show(const QString& title, int percent)
{
    if (percent == 100) dialog.reset();
    if (percent == 0) {
        dialog = std::make_unique<QProgressDialog>(title, QString(), 0, 100);
        dialog->setWindowTitle(QObject::tr("Kova Core"));
        dialog->setWindowModality(Qt::ApplicationModal);
        dialog->setMinimumWidth(380);
        bar = new QProgressBar(dialog.get());
        dialog->setBar(bar);
        dialog->show();
    }
    // Not through the dialog, which would handle events and with them the next report.
    if (dialog) bar->setValue(percent);
}

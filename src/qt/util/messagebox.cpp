#include "qt/util/messagebox.h"

#include "qt/util/questionbox.h"
#include "util/shutdown.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QPushButton>
#include <QTimer>

namespace
{
// On the heap: the parent may be deleted while the box waits, and takes the box with it.
QPointer<QMessageBox> NewBox(QWidget* parent, QMessageBox::Icon icon, const QString& title,
                             const QString& text, Qt::TextFormat format)
{
    auto* const box = new QMessageBox(icon, title, {}, QMessageBox::NoButton, parent);
    box->setTextFormat(format);
    box->setText(text);
    return box;
}
}  // namespace

namespace GUIUtil
{
void showMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text,
                 const QString& buttonText, Qt::TextFormat format)
{
    const QPointer<QMessageBox> box = NewBox(parent, icon, title, text, format);
    box->setDefaultButton(buttonText.isEmpty() ? box->addButton(QMessageBox::Ok)
                                               : box->addButton(buttonText, QMessageBox::YesRole));
    keepOnScreen(*box);
    box->exec();
    delete box;
}

void showLastMessage(const QString& title, const QString& text)
{
    QMessageBox box(QMessageBox::Critical, title, {}, QMessageBox::Ok);
    box.setTextFormat(Qt::PlainText);
    box.setText(text);
    keepOnScreen(box);
    awaitReader(box);
}

void awaitReader(QMessageBox& box)
{
    constexpr qint64 PATIENCE_MILLIS = 60'000;
    constexpr int POLL_MILLIS = 100;
    const QDeadlineTimer patience(PATIENCE_MILLIS);
    QTimer poll;
    QObject::connect(&poll, &QTimer::timeout, &box, [&] {
        if (fEndedBySignal || patience.hasExpired()) box.reject();
    });
    poll.start(POLL_MILLIS);
    box.exec();
}

bool askQuestion(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text,
                 const QString& yesText, const QString& noText, Qt::TextFormat format)
{
    return isAgreedTo(NewBox(parent, icon, title, text, format), yesText, noText);
}
}  // namespace GUIUtil

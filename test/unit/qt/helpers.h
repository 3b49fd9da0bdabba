// What the tests of the windows share.
#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QMessageBox>
#include <QTest>
#include <QTimer>

#include <functional>
#include <ostream>

inline void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

// Runs the event loop until the condition holds. False when it never does.
inline bool Eventually(const std::function<bool()>& condition)
{
    return QTest::qWaitFor(condition, 120000);
}

// While it lives, every modal dialog of that class is handed to the function, which closes it.
template <typename Dialog>
class Answering
{
public:
    explicit Answering(std::function<void(Dialog&)> answer)
    {
        QObject::connect(&timer, &QTimer::timeout, [answer] {
            if (auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget())) {
                answer(*dialog);
            }
        });
        timer.start(5);
    }

private:
    QTimer timer;
};

inline void Press(QMessageBox& box, const QString& buttonText)
{
    for (QAbstractButton* button : box.buttons()) {
        if (button->text() == buttonText) return button->click();
    }
    ADD_FAILURE() << "no button " << buttonText.toStdString();
    box.reject();
}

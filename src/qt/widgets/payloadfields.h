// Layout code that the pages of assets, candy and applications share.
#pragma once

#include <QCoreApplication>
#include <QString>

class CustomSlider;
class QGridLayout;
class QLabel;
class QLineEdit;
class QPushButton;
class QTabWidget;
class QWidget;

class PayloadFields
{
    Q_DECLARE_TR_FUNCTIONS(PayloadFields)

public:
    // Fills the page with "tabWidget".
    static QTabWidget* tabs(QWidget* page);
    // A tab with the form in a frame at its top, centred and no wider than given. It scrolls when
    // the window is too low.
    static QWidget* formTab(const QString& tabName, const QString& frameName, QWidget* form,
                            int maxWidth);
    // Gives the form a grid.
    static QGridLayout* grid(QWidget* form);
    // Centred below the grid. To be called once that is filled: Tab goes the way in which widgets
    // are added.
    static void addButton(QWidget* form, QPushButton* button);

    // Takes that many characters, and says so. With a pattern, only what can still match it.
    static QLineEdit* textEdit(const QString& name, size_t maxLength, const QString& pattern = {});
    // A letter or an ideograph, followed by those, digits and perhaps blanks.
    static QString namePattern(size_t maxLength, bool withBlanks);
    // "expireLineEdit": the months for which candy can be claimed.
    static QLineEdit* monthsEdit();
    // The slider between the captions of its ends, and the amount that it makes.
    static QWidget* ratioRow(CustomSlider* slider, QLabel* amount);
};

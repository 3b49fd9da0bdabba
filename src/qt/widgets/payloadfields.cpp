#include "qt/widgets/payloadfields.h"

#include "payload/limits.h"
#include "qt/util/forms.h"
#include "qt/widgets/customslider.h"
#include "qt/widgets/typednumber.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegExpValidator>
#include <QScrollArea>
#include <QTabWidget>

using GUIUtil::named;
using GUIUtil::withRole;

QTabWidget* PayloadFields::tabs(QWidget* page)
{
    auto* tabWidget = named<QTabWidget>("tabWidget");
    auto* layout = new QVBoxLayout(page);
    layout->setContentsMargins(24, 4, 24, 14);
    layout->addWidget(tabWidget);
    return tabWidget;
}

QWidget* PayloadFields::formTab(const QString& tabName, const QString& frameName, QWidget* form,
                                int maxWidth)
{
    auto* frame = withRole("card", named<QFrame>(frameName));
    frame->setMaximumWidth(maxWidth);
    auto* inside = new QVBoxLayout(frame);
    inside->setContentsMargins(20, 16, 20, 14);
    inside->addWidget(form);

    auto* sheet = named<QWidget>("formSheet");
    auto* around = new QGridLayout(sheet);
    around->setContentsMargins(0, 16, 0, 0);
    around->setSpacing(0);
    around->addWidget(frame, 0, 1);
    // The sides get only the room that the frame cannot take.
    around->setColumnStretch(0, 1);
    around->setColumnStretch(1, 1000);
    around->setColumnStretch(2, 1);
    around->setRowStretch(1, 1);

    auto* tab = named<QScrollArea>(tabName);
    tab->setWidgetResizable(true);
    tab->setFocusPolicy(Qt::NoFocus);
    tab->setWidget(sheet);
    return tab;
}

QGridLayout* PayloadFields::grid(QWidget* form)
{
    auto* rows = new QGridLayout;
    rows->setHorizontalSpacing(10);
    rows->setVerticalSpacing(8);
    rows->setColumnStretch(1, 1);

    auto* layout = new QVBoxLayout(form);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(12);
    layout->addLayout(rows);
    return rows;
}

void PayloadFields::addButton(QWidget* form, QPushButton* button)
{
    static_cast<QVBoxLayout*>(form->layout())
        ->addWidget(withRole("primary", button), 0, Qt::AlignHCenter);
}

QLineEdit* PayloadFields::textEdit(const QString& name, size_t maxLength, const QString& pattern)
{
    auto* edit = named<QLineEdit>(name);
    edit->setMaxLength(static_cast<int>(maxLength));
    edit->setPlaceholderText(tr("Maximum %1 characters").arg(maxLength));
    if (!pattern.isEmpty()) edit->setValidator(new QRegExpValidator(QRegExp(pattern), edit));
    return edit;
}

QString PayloadFields::namePattern(size_t maxLength, bool withBlanks)
{
    return QString("[a-zA-Z\u4e00-\u9fa5][a-zA-Z0-9\u4e00-\u9fa5%1]{1,%2}")
        .arg(withBlanks ? " " : "")
        .arg(maxLength);
}

QLineEdit* PayloadFields::monthsEdit()
{
    auto* edit = named<QLineEdit>("expireLineEdit");
    TypedNumber::expectCount(edit, 1, MAX_CANDY_MONTHS);
    edit->setPlaceholderText(
        tr("The minimum %1 month, the maximum %2 months").arg(1).arg(MAX_CANDY_MONTHS));
    return edit;
}

QWidget* PayloadFields::ratioRow(CustomSlider* slider, QLabel* amount)
{
    const auto caption = [](const char* name, const QString& text) {
        return withRole("caption", named<QLabel>(name, text));
    };
    auto* row = named<QWidget>("ratioRow");
    auto* layout = new QGridLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setHorizontalSpacing(14);
    layout->setVerticalSpacing(0);
    layout->addWidget(slider, 0, 0, 1, 2);
    layout->addWidget(withRole("amount", amount), 0, 2, Qt::AlignTop);
    layout->addWidget(caption("ratioMinLabel", tr("Assets Total 1‰ ")), 1, 0);
    layout->addWidget(caption("ratioMaxLabel", tr("Assets Total 10%")), 1, 1, Qt::AlignRight);
    layout->setColumnStretch(2, 1);
    return row;
}

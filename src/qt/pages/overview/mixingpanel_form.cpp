// The widgets of the mixing panel.
#include "connections/role.h"
#include "qt/pages/overview/mixingpanel.h"
#include "qt/util/forms.h"
#include "qt/widgets/buttons.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QProgressBar>
#include <QPushButton>

using namespace GUIUtil;

namespace
{
QLabel* Caption(const QString& name, const QString& text)
{
    return withRole("caption", named<QLabel>(name, text));
}

// The value takes all spare width, so the caption stays just wide enough for its text. The pair
// has no owner until the caller adds it to another layout.
QLayout* Pair(QLabel* caption, QLabel* value)
{
    auto* pair = new QHBoxLayout;
    pair->setSpacing(8);
    pair->addWidget(caption);
    pair->addWidget(value, 1);
    return pair;
}
}  // namespace

// Has to run before anything else in the constructor, because the widget pointers have no value
// until this method and its helpers have set them.
void MixingPanel::createForm()
{
    withRole("card", this);

    progressBar = named<QProgressBar>("mixwellProgress");
    // A new bar has no value at all, which is not the same as 0, and would show no percentage.
    progressBar->setValue(0);

    details = named<QFrame>("frameMixwell");
    // A layout hands its widgets to the widget it lies on. So all that is added here becomes part
    // of details, and hiding or disabling details covers the bar, the figures and the two lower
    // buttons at once.
    auto* detailRows = new QVBoxLayout(details);
    detailRows->setContentsMargins(16, 12, 16, 12);
    detailRows->setSpacing(10);
    detailRows->addWidget(progressBar);
    detailRows->addLayout(createStatus());
    detailRows->addLayout(createButtons());

    auto* rows = new QVBoxLayout(this);
    // Heading and details bring their own margins of 16 and 12, so the outer layout adds none.
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(createHeading());
    rows->addWidget(details);
    // Hidden until updateAdvancedMWUI() shows it, which does not happen in lite mode.
    details->hide();
}

QWidget* MixingPanel::createHeading()
{
    syncStatus =
        withRole("warning", named<QLabel>("labelMixwellSyncStatus", "(" + tr("out of sync") + ")"));
    syncStatus->setToolTip(
        tr("The displayed information may be out of date. Your wallet automatically synchronizes "
           "with the Kova network after a connection is established, but this process has not "
           "completed yet."));
    // The text is a placeholder: the constructor replaces it by the real state or by the disabled
    // text, except in lite mode.
    toggleButton = withRole("primary", pushButton("toggleMixwell", tr("Start/Stop Mixing")));

    auto* frame = named<QFrame>("frameMix");
    auto* row = new QHBoxLayout(frame);
    row->setContentsMargins(16, 12, 16, 12);
    row->setSpacing(10);
    row->addWidget(withRole("heading", named<QLabel>("labelMixing", tr("Mixing"))));
    row->addWidget(syncStatus);
    // Pushes the switch to the far end of the row, away from the heading and the sync label.
    row->addStretch();
    row->addWidget(toggleButton);
    return frame;
}

QLayout* MixingPanel::createStatus()
{
    status = named<QLabel>("labelMixwellEnabled");
    anonymized = withRole("amount", named<QLabel>("labelAnonymized"));
    amountAndRounds = named<QLabel>("labelAmountRounds");
    submittedCaption = Caption("labelSubmittedDenomText", tr("Submitted Denom:"));
    submitted = named<QLabel>("labelSubmittedDenom", tr("n/a"));
    submitted->setToolTip(
        tr("The denominations you submitted to the Masternode.<br>To mix, other users must submit "
           "the exact same denominations."));
    lastMessage = plainLabel("labelMixwellLastMessage");
    // A long message wraps within its two columns instead of forcing the window wider.
    lastMessage->setWordWrap(true);

    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(24);
    grid->setVerticalSpacing(8);
    grid->addLayout(Pair(Caption("labelMixwellEnabledText", tr("Status:")), status), 0, 0);
    grid->addLayout(Pair(Caption("labelAnonymizedText", tr("Mixwell Balance:")), anonymized), 0, 1);
    grid->addLayout(
        Pair(Caption("labelAmountAndRoundsText", tr("Amount and Rounds:")), amountAndRounds), 0, 2);
    grid->addLayout(Pair(submittedCaption, submitted), 1, 0);
    // Row 1, column 1, one row high and two columns wide: it fills what the submitted
    // denominations leave free.
    grid->addWidget(lastMessage, 1, 1, 1, 2);
    // Equal shares keep the three columns steady while their texts change in length.
    for (int column = 0; column < 3; ++column) grid->setColumnStretch(column, 1);
    return grid;
}

QLayout* MixingPanel::createButtons()
{
    tryButton =
        pushButton("mixwellAuto", tr("Try Mix"), tr("Try to manually submit a Mixwell request."));
    resetButton =
        pushButton("mixwellReset", tr("Reset"),
                   tr("Reset the current status of Mixwell (can interrupt Mixwell if it's "
                      "in the process of Mixing, which can cost you money!)"));

    // The stretches on both sides keep the buttons in the middle. Neither button does anything
    // before setWalletModel() connects it.
    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    row->addStretch();
    for (QPushButton* button : {tryButton, resetButton}) row->addWidget(button);
    row->addStretch();
    return row;
}

void MixingPanel::updateAdvancedMWUI(bool show)
{
    // Stored ahead of the lite mode check, and read later by showStatus() and by the count.
    advanced = show;
    if (fLiteMode) return;
    // Has to come before the count at the end, which is skipped while details is not visible.
    details->show();
    // Status, mixed balance and the amount with its rounds are not in this list and stay visible
    // in both modes.
    for (QWidget* widget : QWidgetList{progressBar, submittedCaption, submitted, lastMessage,
                                       tryButton, resetButton}) {
        widget->setVisible(show);
    }
    // The percentages are counted in advanced mode only, so a bar that has just appeared needs a
    // new count.
    updateMixwellProgress();
}

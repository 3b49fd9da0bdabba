/*
 * Turns a fixed table of repairs into rows of a button and an explanation. The tab repairs nothing
 * itself: a click asks the user, stating the price of that repair, and on consent hands a list of
 * arguments to the restart function given to the constructor. That list is made from the arguments
 * of the running process, so its other options carry over. WithRepairOption takes out earlier
 * repair options first, so that one repair does not bring back the one before it.
 */
#include "qt/console/repairtab.h"

#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/buttons.h"
#include "util/options.h"
#include "util/paths.h"

#include <QBoxLayout>
#include <QDir>
#include <QPushButton>

using namespace GUIUtil;

namespace
{
// The option is both the argument handed on and the text by which an earlier one is found and
// removed. The title, explanation and price are stored untranslated and pass through tr() when
// they are used.
struct Repair {
    const char* option;
    const char* buttonName;
    const char* labelName;
    const char* title;
    const char* explanation;
    const char* price;  // what is lost, or how long it takes; null while it is not offered
};

// The order here is the order of the rows. The context named in each QT_TRANSLATE_NOOP must be the
// one the tab declares for tr(), or the translation is not found and the English text appears. An
// entry with a null price gets a disabled button and an extra sentence.
constexpr Repair REPAIRS[] = {
    {"-salvagewallet", "btn_salvagewallet", "label_repair_salvage",
     QT_TRANSLATE_NOOP("RPCConsole", "Salvage wallet"),
     QT_TRANSLATE_NOOP(
         "RPCConsole",
         "-salvagewallet: Attempt to recover private keys from a corrupt wallet.dat."),
     nullptr},
    {"-rescan", "btn_rescan", "label_repair_rescan",
     QT_TRANSLATE_NOOP("RPCConsole", "Rescan blockchain files"),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "-rescan: Rescan the block chain for missing wallet transactions."),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "The whole block chain is read again, which can take hours. Until then you "
                       "cannot pay. Nothing is lost.")},
    {"-zapwallettxes=1", "btn_zapwallettxes1", "label_repair_zap1",
     QT_TRANSLATE_NOOP("RPCConsole", "Recover transactions 1"),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "-zapwallettxes=1: Recover transactions from blockchain (keep meta-data, "
                       "e.g. account owner)."),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "All transactions are deleted from the wallet and read again from the block "
                       "chain, which can take hours. Those that no block holds yet are lost to the "
                       "wallet, although others may still confirm them.")},
    {"-zapwallettxes=2", "btn_zapwallettxes2", "label_repair_zap2",
     QT_TRANSLATE_NOOP("RPCConsole", "Recover transactions 2"),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "-zapwallettxes=2: Recover transactions from blockchain (drop meta-data)."),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "The comments of all payments and the requests of merchants are lost for "
                       "good. All transactions are deleted from the wallet and read again from the "
                       "block chain, which can take hours. Those that no block holds yet are lost "
                       "to the wallet, although others may still confirm them.")},
    {"-upgradewallet", "btn_upgradewallet", "label_repair_upgrade",
     QT_TRANSLATE_NOOP("RPCConsole", "Upgrade wallet format"),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "-upgradewallet: Upgrade wallet to latest format on startup. (Note: this is "
                       "NOT an update of the wallet itself!)"),
     QT_TRANSLATE_NOOP(
         "RPCConsole",
         "Older versions of the program can then no longer open the wallet, and there "
         "is no way back but an older backup.")},
    {"-reindex", "btn_reindex", "label_repair_reindex",
     QT_TRANSLATE_NOOP("RPCConsole", "Rebuild index"),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "-reindex: Rebuild block chain index from current blk000??.dat files."),
     QT_TRANSLATE_NOOP("RPCConsole",
                       "All blocks are checked again, which can take many hours. Until then the "
                       "balances are wrong and you cannot pay. Nothing is lost.")},
};

QLabel* Paragraph(const QString& name, const QString& text)
{
    QLabel* const label = plainLabel(name);
    label->setText(text);
    label->setWordWrap(true);
    return label;
}

// Joins the data directory and the value of -wallet: "/data" and "wallet.dat" give
// "/data/wallet.dat" where the separator is a slash. Whether such a file exists is not tested.
QString WalletPath()
{
    return boostPathToQString(GetDataDir()) + QDir::separator() +
           QString::fromStdString(GetTextOption("-wallet"));
}
}  // namespace

QStringList WithRepairOption(QStringList arguments, const QString& option)
{
    // The list is a copy, so the caller's stays unchanged. Whole arguments are compared: "-rescan
    // -server" with the option "-reindex" becomes "-server -reindex". Both forms of -zapwallettxes
    // are in the table, so choosing one removes the other.
    for (const Repair& repair : REPAIRS) arguments.removeAll(repair.option);
    return arguments << option;
}

RepairTab::RepairTab(const std::function<void(const QStringList&)>& restart)
{
    auto* const grid = new QGridLayout;
    grid->setSpacing(16);
    grid->setColumnMinimumWidth(0, 200);
    grid->setColumnStretch(1, 1);
    for (int row = 0; const Repair& repair : REPAIRS) {
        QPushButton* const button = pushButton(repair.buttonName, tr(repair.title));
        // A null price disables the button. The click handler relies on this, as it puts the price
        // into its question without testing it.
        button->setEnabled(repair.price);
        // The restart function is copied, since the constructor's parameter may be gone by the
        // time of a click. The entry can be held by reference because the table lasts as long as
        // the program.
        connect(button, &QPushButton::clicked, this, [this, restart, &repair] {
            const QString question = tr("The program restarts for this repair.") + "\n\n" +
                                     tr(repair.price) + "\n\n" + tr("Do you want to proceed?");
            if (askQuestion(this, QMessageBox::Warning, tr(repair.title), question, tr("Yes"),
                            tr("Cancel"))) {
                // The first argument is the program's own name, which mid(1) leaves out. After
                // "Cancel" nothing has changed, as the list is only built here.
                restart(WithRepairOption(QCoreApplication::arguments().mid(1), repair.option));
            }
        });
        grid->addWidget(button, row, 0);
        QString explanation = tr(repair.explanation);
        if (!repair.price) {
            explanation += "\n" + tr("Needs no button: the program does this by itself when it "
                                     "starts with a damaged wallet.");
        }
        // The row number advances only here, after the button has been placed in the same row.
        grid->addWidget(Paragraph(repair.labelName, explanation), row++, 1);
    }

    // Shows which wallet file the repairs concern; the text can be selected with the mouse for
    // copying.
    QLabel* const path = withRole("caption", Paragraph("wallet_path", WalletPath()));
    path->setTextInteractionFlags(Qt::TextSelectableByMouse);

    auto* const column = new QVBoxLayout(this);
    column->setSpacing(8);
    column->addWidget(
        withRole("heading", Paragraph("label_repair_header", tr("Wallet repair options."))));
    column->addWidget(Paragraph(
        "label_repair_helptext",
        tr("The buttons below will restart the wallet with command-line options to repair the "
           "wallet, fix issues with corrupt blockhain files or missing/obsolete transactions.")));
    column->addWidget(path);
    column->addSpacing(10);
    column->addLayout(grid);
    column->addStretch();
}

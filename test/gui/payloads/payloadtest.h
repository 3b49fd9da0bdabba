#pragma once

#include "gui/fixture.h"

#include "wallet/wallettx.h"

#include <QString>

#include <string>
#include <utility>
#include <vector>

// The pages of assets, candy and applications on the real application.
class PayloadPages : public GuiTest
{
protected:
    using Fields = std::vector<std::pair<QString, QString>>;
    struct Refused {
        Fields changed;
        QString box;     // empty for none
        QString marked;  // empty for none
    };

    // Makes that tab of the page the one that the other functions work on.
    void open(const QString& name, int tab = 0);
    // Types into the fields of these names.
    void fill(const Fields& fields);
    void choose(const QString& comboBox, int index);
    QString textOf(const QString& name) const;
    // Waits until the dialogs that are expected have been there.
    void press(const QString& button);
    // Each case starts from the sound fields, and must send nothing.
    void expectRefusals(const QString& button, const Fields& sound,
                        const std::vector<Refused>& cases);
    // While this question is open the node must connect a block and answer commands.
    void expectQuestion(const QString& textPart, const QString& button = "Yes");

    void encryptWallet();
    void expectPassphrase();

    // The one transaction that waits in the pool.
    CWalletTx waitingTransaction();
    // Takes it back, has the command send its own, and compares what the two pay but for change.
    void expectSameAsCommand(const std::string& method, const std::vector<std::string>& words);
    // A confirmed asset of 100,000 units with 4 decimals, 80,000 of them issued, whose
    // administrator has coins. It may have texts that no form takes. Gives its id.
    std::string issue(const std::string& name, const std::string& unit);
    // Gives the administrator of the confirmed asset a coin, in a new block.
    void fundAdmin(const std::string& assetId);

    static constexpr char PASSPHRASE[] = "open sesame";
    // What the box after "Yes" says.
    static constexpr char SENT[] = "The transaction leaves once a peer takes it";
    QWidget* page = nullptr;
};

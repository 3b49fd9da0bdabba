#pragma once

#include "util/uint256.h"

#include <QComboBox>
#include <QMap>

#include <string>

// Chooses what a page sends or asks for: the coin, which is the first item, or an asset.
//
// The user may type into it, so its text can name something else than the currency for which the
// page's amounts were entered. A page therefore calls confirmChoice() before it acts on them.
class AssetSelector : public QComboBox
{
    Q_OBJECT

public:
    struct Currency {
        std::string name;  // exactly as the chain has it, which a QString may not be
        bool isAsset = false;

        bool operator==(const Currency&) const = default;
    };

    enum class Completion { WithCoin, AssetsOnly };

    explicit AssetSelector(Completion completion, QWidget* parent = nullptr);

    static Currency coin();
    const Currency& currency() const { return chosen; }
    // For the user: an asset is told from the coin, and a listed one from every other asset.
    QString nameOf(const Currency& currency) const;

    // Appends those that are not listed yet, by name. None is ever removed, but a name can pass to
    // another asset until the chain has settled it.
    void addAssets(const QMap<std::string, uint256>& assets);
    // Shows a currency, listed or not, and announces it when it is another one.
    void choose(const Currency& currency);

    // True when the text names currency(). A text that names another item makes that the currency;
    // any other text is refused in a warning box with this title.
    bool confirmChoice(const QString& warningTitle);

Q_SIGNALS:
    void currencyChanged();

private:
    Currency currencyAt(int row) const;
    // The item that reads like the text, else the currency of that name, else the one of the
    // trimmed text; -1 for none.
    int rowForText(const QString& text) const;
    void adopt(const Currency& currency);

    Currency chosen;
    QMap<std::string, int> assetRows;
};

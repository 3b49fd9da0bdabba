// Amounts as the windows write and read them.
#pragma once

#include "primitives/amount.h"

#include <QAbstractListModel>
#include <QList>
#include <QString>

// The coin's display units, and the list of them for choosers.
//
// With isAsset set, `unit` is no display unit but the asset's number of decimals. Any thread may
// call the static functions.
class QuenaryUnits : public QAbstractListModel
{
    Q_OBJECT

public:
    enum Unit { Coin, MilliCoin, MicroCoin, Vund };
    // When thin spaces part the whole digits into groups of three.
    enum SeparatorStyle { GroupNever, GroupAboveFourDigits, GroupAlways };
    enum Role { UnitIdRole = Qt::UserRole };

    static constexpr QChar THIN_SPACE{0x2009};

    explicit QuenaryUnits(QObject* parent = nullptr);

    static QList<Unit> availableUnits();
    // Both differ off the main network; "???" for a number that is no unit.
    static QString name(int unit, bool isAsset = false, const QString& assetUnit = {});
    static QString description(int unit);
    // Base units in one display unit.
    static qint64 factor(int unit, bool isAsset = false);
    static int decimals(int unit, bool isAsset = false);

    // Empty for a number that is no unit.
    static QString format(int unit, CAmount amount, bool plusSign = false,
                          SeparatorStyle separators = GroupAboveFourDigits, bool isAsset = false);
    // Plain text: an asset's unit may hold anything.
    static QString formatWithUnit(int unit, CAmount amount, bool plusSign = false,
                                  SeparatorStyle separators = GroupAboveFourDigits,
                                  bool isAsset = false, const QString& assetUnit = {});
    // Markup that never wraps. The asset's unit is escaped here.
    static QString formatHtmlWithUnit(int unit, CAmount amount, bool plusSign = false,
                                      SeparatorStyle separators = GroupAboveFourDigits,
                                      bool isAsset = false, const QString& assetUnit = {});
    // A coin amount cut to as many decimals as the user wants to see.
    static QString floorWithUnit(int unit, CAmount amount, bool plusSign = false,
                                 SeparatorStyle separators = GroupAboveFourDigits);

    // Takes negative amounts and those above the limits; for an asset also the empty text, as 0.
    static bool parse(int unit, const QString& value, CAmount* amount, bool isAsset = false);

    static QString getAmountColumnTitle(int unit);
    static constexpr CAmount maxMoney() { return MAX_MONEY; }
    static constexpr CAmount maxAssets() { return MAX_ASSETS; }

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
};

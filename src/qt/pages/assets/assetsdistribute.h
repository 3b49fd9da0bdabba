#pragma once

#include "qt/dialogs/payloadform.h"

#include <QWidget>

#include <string>

class AssetNameBox;
class CustomSlider;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;

// The form that issues a new asset or, in its second mode, adds to one.
//
// Owned by its page; window thread only.
class AssetsDistribute : public QWidget
{
    Q_OBJECT

public:
    // The page is the parent of the form's boxes.
    explicit AssetsDistribute(QWidget* page);

    void setWalletModel(WalletModel* model) { form.setModel(model); }
    // Names of assets that this wallet issued.
    void updateAssetsInfo(const QByteArrayList& names);

    // Base units from a text in whole units. Throws a Refusal that names the field; or the field of
    // the decimals, if there is one and the text has more of them.
    static CAmount amountFromString(const std::string& text, int decimals, QWidget* field = nullptr,
                                    QWidget* decimalsField = nullptr);

private:
    // What the fewest decimals allow.
    static constexpr qint64 MOST_UNITS = 200'000'000'000'000;

    // --- assetsdistribute.cpp: the widgets ---

    void createFields();
    void layOut();
    void connectFields();
    bool isFirstIssue() const;
    void showMode();
    void enableCandy(bool enabled);
    void updateCandyValue();
    void updateTotalAssetsEdit();
    void clearDisplay();
    // Marks the first required field that is empty.
    bool invalidInput();
    void detectExist();
    void distribute();

    // --- issue.cpp: the checks, which throw a Refusal ---

    // Neither reserved nor too long; a refusal names the field, if there is one.
    static void checkName(const std::string& name, QWidget* field = nullptr);
    // As amountFromString.
    static CAmount readAmount(QLineEdit* field, int decimals, QWidget* decimalsField = nullptr);
    void readTexts(CAssetData& asset) const;
    void readAmounts(CAssetData& asset) const;
    void readCandy(CAssetData& asset) const;
    std::string readRemarks() const;
    Proposal proposeIssue(const CWallet& wallet) const;
    CAmount readAddedAmount(const uint256& id, const CAssetData& asset) const;
    Proposal proposeAddition(const CWallet& wallet) const;

    PayloadForm form;

    QComboBox* distributeComboBox;
    QLineEdit* assetsNameEdit;
    QPushButton* detectExistButton;
    AssetNameBox* assetsNameComboBox;
    QLineEdit* assetsShortNameEdit;
    QLineEdit* assetsUnitEdit;
    QLabel* totalAssetsLabel;
    QLineEdit* totalAssetsEdit;
    QLineEdit* firstAssetsEdit;
    QLineEdit* decimalEdit;
    QLineEdit* assetsDescEdit;
    QLineEdit* commentsEdit;
    QCheckBox* destroyedCheckBox;
    QCheckBox* distributeCheckBox;
    QLineEdit* expireLineEdit;
    CustomSlider* assetsCandyRatioSlider;
    QLabel* candyTotalValueLabel;
    QPushButton* distributeButton;
    // What only one of the modes shows.
    QWidgetList firstIssueWidgets;
    QWidgetList additionWidgets;
};

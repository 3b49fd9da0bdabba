#pragma once

#include <QFrame>

class OptionsModel;
class QBoxLayout;
class QButtonGroup;
class QCheckBox;
class QLabel;
class QPushButton;
class QRadioButton;
class QSlider;
class QuenaryAmountField;

// The part of the send page in which the user chooses how transactions are priced.
//
// It computes no fee: from setOptionsModel on it writes the wallet's fee settings and the least
// total fee of the coin control. Its choices are stored when it is destroyed.
class FeeSection : public QFrame
{
    Q_OBJECT

public:
    explicit FeeSection(QWidget* parent = nullptr);
    ~FeeSection() override;

    void setOptionsModel(OptionsModel* optionsModel);

    // The field of the custom fee, marked, when that is chosen but there is none; else null.
    QWidget* findFault();
    // Mixed and locked payments always cost a fee.
    void allowFreeTransactions(bool allowed);
    // Enables what fits the choices; a total fee needs coins that the user has chosen.
    void updateFeeSectionControls();
    // Shows the rates as they are now.
    void updateLabels();

Q_SIGNALS:
    void feeSettingsChanged();

private:
    QBoxLayout* buildHeadline();
    QWidget* buildSmartFee();
    QBoxLayout* buildCustomFee();
    void buildSelection();
    void restoreSettings();

    int confirmTarget() const;
    QString formatRate(qint64 feePerKilobyte) const;
    void showFeeSectionMinimized(bool minimized);
    void setMinimumFee();
    void offerTotalFee(bool offered);
    bool setsTotalFee() const;
    void updateGlobalFeeVariables();
    void applyChoices();

    OptionsModel* optionsModel = nullptr;
    bool fFeeSectionMinimized = true;

    QLabel* labelFeeMinimized;
    QPushButton* buttonChooseFee;
    QPushButton* buttonMinimizeFee;
    QFrame* frameFeeSelection;

    QButtonGroup* groupFee;
    QRadioButton* radioCustomFee;
    QWidget* smartFeeControls;
    QSlider* sliderSmartFee;
    QLabel* labelSmartFee;
    QLabel* labelNoEstimate;
    QLabel* labelFeeEstimation;

    QButtonGroup* groupCustomFee;
    QRadioButton* radioCustomPerKilobyte;
    QRadioButton* radioCustomAtLeast;
    QLabel* labelPerKilobyte;  // in place of the two, where there is no choice
    QuenaryAmountField* customFee;
    QCheckBox* checkBoxMinimumFee;
    QLabel* labelMinFeeWarning;

    QCheckBox* checkBoxFreeTx;
    QLabel* labelFreeTx;
};

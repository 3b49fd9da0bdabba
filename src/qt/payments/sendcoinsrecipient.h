#pragma once

#include "primitives/amount.h"
#include "qt/payments/paymentrequestplus.h"

#include <QMetaType>
#include <QString>

#include <string>

class CDataStream;

// One target of a payment, or of a request for one. Its texts may come from strangers.
class SendCoinsRecipient
{
public:
    static constexpr int32_t CURRENT_VERSION = 2;

    SendCoinsRecipient() = default;
    SendCoinsRecipient(const QString& address, const QString& label, CAmount amount,
                       int lockedMonths, const QString& message, const QString& remarks,
                       bool isAsset, const std::string& assetName, int assetDecimals,
                       const QString& assetUnit);

    QString address;
    QString label;                // for the address book
    bool fLabelFilledIn = false;  // by the address book or a link, and the user left it alone
    bool fUseQuicklock = false;   // a payment request asks for it
    // Base units; of an asset at nAssetDecimals. Sending an asset reads assetAmount instead.
    CAmount amount = 0;
    QString assetAmount;    // as it was entered
    int nLockedMonths = 0;  // 0, or 1 to 120
    QString message;        // stays in the wallet
    QString remarks;        // go into the chain
    bool fIsAsset = false;
    int nAssetDecimals = 0;
    QString assetUnit;
    std::string assetName;              // exactly as the chain has it
    PaymentRequestPlus paymentRequest;  // when there is one, it names the outputs
    QString merchant;                   // who signed the request; empty when that is not proven
    QString requestSource;              // the URL or the file that it came from
    bool fSubtractFee = false;
    int32_t nVersion = CURRENT_VERSION;

    // Whether both come from one link or ask for one payment, as when the user opens a request
    // again.
    bool isSameRequest(const SendCoinsRecipient& other) const;

    // The form in the wallet file. It lacks assetAmount, remarks, fSubtractFee and
    // where label and request came from. Reading throws std::ios_base::failure.
    void write(CDataStream& stream) const;
    void read(CDataStream& stream);
};

Q_DECLARE_METATYPE(SendCoinsRecipient)

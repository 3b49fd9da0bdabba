// One transaction with payloads while CheckAppTransaction looks at it: what its outputs and inputs
// say, and the rules that several classes share. Only for txcheck.cpp and the rules_*.cpp, one for
// each family of classes.
//
// Every check returns false after it has filled the state with the reason of the refusal. A prefix
// is the kind of transaction that the reason begins with.
#pragma once

#include "assets/txcheck.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"

#include <optional>
#include <set>
#include <string>
#include <vector>

// An output whose payload holds a message; one of an asset class has its record.
struct PayloadOutput : Payload {
    uint32_t n;  // its place in the transaction
};

class PayloadCheck
{
public:
    // The references must outlive it.
    PayloadCheck(const CTransaction& tx, CValidationState& state, const CPayloadsSoFar& soFar,
                 int nHeight, bool fWithMempool)
        : tx(tx), state(state), soFar(soFar), nHeight(nHeight), fWithMempool(fWithMempool)
    {
    }

    const CTransaction& tx;
    CValidationState& state;
    const CPayloadsSoFar& soFar;
    const int nHeight;
    const bool fWithMempool;

    std::vector<PayloadOutput> outputs;
    std::vector<SpentOutput> spent;  // one for each input
    CAmount assetsIn = 0;
    CAmount assetsOut = 0;
    // The asset of all asset outputs, null when there are none, and its record in the chain.
    uint256 assetId;
    std::optional<CAssetId_AssetInfo_IndexValue> asset;
    // Those of the asset inputs; puts of candy apart.
    std::set<uint256> spentAssets;
    std::set<uint256> spentPuts;
    // What the transaction adds to `soFar` when it passes.
    CPayloadsSoFar added;

    bool Reject(int score, const std::string& reason) const;

    const CTxOut& OutputOf(const PayloadOutput& payload) const { return tx.vout[payload.n]; }
    // The text of an address that is known to be there.
    std::string AddressOf(const PayloadOutput& payload) const;
    // The first output of its class.
    bool IsFirstOfClass(const PayloadOutput& payload) const;

    bool CheckUnlocked(const std::string& prefix, const PayloadOutput& payload) const;
    bool CheckRemarks(const std::string& prefix, const std::string& remarks) const;
    // The output is the only one with a payload.
    bool CheckAlone(const std::string& prefix, const std::string& name,
                    const PayloadOutput& payload) const;
    // The inputs hold coins.
    bool CheckCoinInputs(const std::string& prefix) const;
    // They also belong to the address, which is `whose` in the reason.
    bool CheckCoinInputsOf(const std::string& prefix, const std::string& whose,
                           const std::string& address) const;
    // As many units come in as go out, all of the asset of the outputs.
    bool CheckAssetBalance(const std::string& prefix) const;
    bool CheckSameAsset(const std::string& prefix) const;

private:
    bool CheckCoinInput(const std::string& prefix, size_t n) const;
};

// The coins that a registration or an issue burns, in exactly one output of their own.
class BurnCheck
{
public:
    BurnCheck(const PayloadCheck& check, std::string prefix, const PayloadOutput& payload)
        : check(check), prefix(std::move(prefix)), payload(payload)
    {
    }

    // For every output without a payload.
    bool Add(const CTxOut& out);
    // After all outputs.
    bool Finish() const;

private:
    const PayloadCheck& check;
    const std::string prefix;
    const PayloadOutput& payload;
    std::optional<CAmount> burnt;
};

// rules_app.cpp
bool CheckRegisterApp(PayloadCheck& check, const PayloadOutput& payload);
bool CheckAuthority(const PayloadCheck& check, const PayloadOutput& payload);
bool CheckExtendData(const PayloadCheck& check, const PayloadOutput& payload);

// rules_asset.cpp
bool CheckIssue(PayloadCheck& check, const PayloadOutput& payload);
bool CheckAddIssue(PayloadCheck& check, const PayloadOutput& payload);
bool CheckTransfer(const PayloadCheck& check, const PayloadOutput& payload);
bool CheckDestroy(const PayloadCheck& check, const PayloadOutput& payload);
bool CheckAssetChange(const PayloadCheck& check, const PayloadOutput& payload);

// rules_candy.cpp
bool CheckPutCandy(PayloadCheck& check, const PayloadOutput& payload);
bool CheckGetCandy(PayloadCheck& check, const PayloadOutput& payload);

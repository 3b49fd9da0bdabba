#pragma once

#include "primitives/script.h"
#include "script/script_error.h"

#include <memory>
#include <utility>
#include <vector>

template <typename T>
class CCheckQueue;
class CCoins;
class CCoinsViewCache;
class CTransaction;
class CTxIn;
class CTxOut;
class CTxUndo;
class CValidationState;
class SignatureHasher;

// What a transaction does with the coins that it spends. Callers hold cs_main.

// The deferred verification of one input. The transaction must outlive it. The checks of a
// transaction with many inputs share a hasher.
class CScriptCheck
{
public:
    CScriptCheck() = default;
    CScriptCheck(const CCoins& from, const CTransaction& tx, unsigned int in, unsigned int flags,
                 bool cacheStore, std::shared_ptr<const SignatureHasher> hasher = nullptr);

    bool operator()() noexcept;
    void swap(CScriptCheck& other) noexcept { std::swap(*this, other); }
    ScriptError_t GetScriptError() const { return error; }

private:
    CScript scriptPubKey;
    const CTransaction* ptxTo = nullptr;
    unsigned int nIn = 0;
    unsigned int nFlags = 0;
    bool fCacheStore = false;
    ScriptError_t error = SCRIPT_ERR_UNKNOWN;
    std::shared_ptr<const SignatureHasher> hasher;
};

extern CCheckQueue<CScriptCheck> scriptCheckQueue;
// The body of a script-check thread.
void ThreadScriptCheck();

namespace Consensus
{
bool CheckTxInputs(const CTransaction& tx, CValidationState& state, const CCoinsViewCache& view,
                   int spendHeight);
}

// With checks given, the scripts are left to the caller instead of being run.
bool CheckInputs(const CTransaction& tx, CValidationState& state, const CCoinsViewCache& view,
                 bool runScripts, unsigned int flags, bool cacheStore,
                 std::vector<CScriptCheck>* checks = nullptr);
int GetSpendHeight(const CCoinsViewCache& view);

// Spends the inputs and adds the outputs.
void UpdateCoins(const CTransaction& tx, CCoinsViewCache& view, CTxUndo& undo, int height);
void UpdateCoins(const CTransaction& tx, CCoinsViewCache& view, int height);

unsigned int GetLegacySigOpCount(const CTransaction& tx);
unsigned int GetP2SHSigOpCount(const CTransaction& tx, const CCoinsViewCache& view);

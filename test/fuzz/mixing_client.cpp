// "ubq", "ubsu", "ubf" and "ubc" from a wallet's own masternode; see mixing_node.h. With the top
// bit of the choosing byte it signs an announcement first. When the session's time is up, no coin
// is frozen.
#include <cstdlib>

#include "keys/message_signer.h"
#include "mixing_node.h"
#include "mixwell/client.h"
#include "wallet/wallet.h"

namespace
{
const COutPoint MASTERNODE(uint256S("1"), 0);

struct Client : MixingFuzzNode {
    Client()
    {
        SetArg("-keypool", "2");
        bool fFirstRun;
        wallet.LoadWallet(fFirstRun);
        LOCK2(cs_main, wallet.cs_wallet);
        wallet.AddKeyPubKey(key, key.GetPubKey());
        CWalletTx wtx(&wallet, MakeCoins(0));
        wtx.hashBlock = chainActive.Tip()->GetBlockHash();
        wtx.nIndex = 1;
        wallet.AddToWallet(wtx, false, nullptr);
        pwalletMain = &wallet;
    }
    ~Client()
    {
        pwalletMain = nullptr;
        CWallet::Flush(true);
    }

    CDataStream Signed(CUmbrixQueue queue) const
    {
        queue.masternodeVin.prevout = MASTERNODE;
        CMessageSigner::SignMessage(queue.GetSignedText(), queue.vchSig, key);
        return Payload(queue);
    }

    CWallet wallet{"wallet.dat"};
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Client node;
    static const char* const commands[] = {NetMsgType::UBQUEUE, NetMsgType::UBSTATUSUPDATE,
                                           NetMsgType::UBFINALTX, NetMsgType::UBCOMPLETE};
    if (size == 0) return 0;
    node.ListMasternode(MASTERNODE);
    node.wallet.nKeysLeftSinceAutoBackup = 1000;
    int64_t millis = 0;
    CMixwellClient client;
    client.clock = [&] { return millis; };
    client.fEnableMixwell = client.fMixwellMultiSession = true;
    const auto receive = [&](const char* command, CDataStream payload) {
        client.ProcessMessage(node.peers[0].get(), command, payload, node.connman);
    };

    const int state = data[0] % 3;
    if (state >= POOL_STATE_QUEUE) client.DoAutomaticDenominating(node.connman);
    if (state == POOL_STATE_ACCEPTING_ENTRIES) {
        receive(NetMsgType::UBSTATUSUPDATE,
                node.Payload(MixingStatusUpdate{1, POOL_STATE_QUEUE, 0, STATUS_UPDATE_ACCEPTED,
                                                POOL_MSG_NO_ERROR}));
        receive(NetMsgType::UBQUEUE, node.Signed({SMALLEST_SET, MASTERNODE, GetTime(), true}));
    }
    if (client.GetSnapshot().nState != state) std::abort();

    node.ForEachMessage(data + 1, size - 1, [&](uint8_t choice, CDataStream payload) {
        if (choice % 4 == 0 && choice >= 0x80) {
            CUmbrixQueue queue;
            payload >> queue;
            payload = node.Signed(queue);
        }
        receive(commands[choice % 4], std::move(payload));
        client.GetStatus();
    });
    millis += 40000;
    client.CheckTimeout();
    if (!node.wallet.setFrozenCoins.empty()) std::abort();
    return 0;
}

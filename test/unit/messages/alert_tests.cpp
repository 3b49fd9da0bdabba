#include "messages/alert.h"

#include <gmock/gmock.h>

#include <boost/signals2/connection.hpp>
#include <fstream>

#include "ecc_environment.h"
#include "keys/address.h"
#include "keys/message_signer.h"
#include "log_capture.h"
#include "serialize/streams.h"
#include "support/testpeer.h"
#include "util/args.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/alerthooks.h"
#include "validation/warnings.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

namespace
{
// Signs with a key of its own, which -alertkey holds.
class AlertTest : public testing::Test
{
protected:
    AlertTest()
    {
        SelectParams("regtest");
        key.MakeNewKey(true);
        const CPubKey pubKey = key.GetPubKey();
        alertKey.assign(pubKey.begin(), pubKey.end());
        SetArg("-alertkey", CQuenarySecret(key).ToString());
        SetMockTime(1500000000);
        connection = uiInterface.NotifyAlertChanged.connect(
            [this](const uint256& hash, ChangeType change) { changes.emplace_back(hash, change); });
    }
    ~AlertTest() override
    {
        mapAlerts.clear();
        EraseArg("-alertkey");
        EraseArg("-alertnotify");
        SetMockTime(0);
        SelectParams("main");
    }

    // An alert that concerns all versions for an hour.
    template <typename Change>
    CAlert Make(int32_t id, Change change)
    {
        CAlert alert;
        alert.nID = id;
        alert.nExpiration = GetTime() + 3600;
        alert.nMaxVer = INT32_MAX;
        alert.nPriority = 100;
        alert.strStatusBar = "Alert " + std::to_string(id);
        change(alert);
        EXPECT_TRUE(alert.Sign());
        return alert;
    }
    CAlert Make(int32_t id)
    {
        return Make(id, [](CAlert&) {});
    }
    // As it comes from a peer: only the signed bytes.
    bool Process(const CAlert& alert)
    {
        CAlert received;
        received.vchMsg = alert.vchMsg;
        received.vchSig = alert.vchSig;
        return received.ProcessAlert(alertKey);
    }

    CKey key;
    std::vector<unsigned char> alertKey;
    boost::signals2::scoped_connection connection;
    std::vector<std::pair<uint256, ChangeType>> changes;
};
}  // namespace

TEST_F(AlertTest, KeepsWhatTheHolderOfTheKeySigned)
{
    const CAlert alert = Make(5);
    EXPECT_TRUE(Process(alert));
    EXPECT_THAT(changes, ElementsAre(Pair(alert.GetHash(), CHANGE_NEW)));
    EXPECT_EQ(CAlert::getAlertByHash(alert.GetHash()).strStatusBar, "Alert 5");
    EXPECT_TRUE(CAlert::getAlertByHash(uint256()).IsNull());

    CAlert forged = Make(6);
    forged.vchMsg.back() ^= 1;
    const std::string log = LogOf([&] { EXPECT_FALSE(Process(forged)); });
    EXPECT_THAT(log, HasSubstr("ERROR: CAlert::CheckSignature(): verify signature failed"));
    EXPECT_FALSE(Process(Make(6, [](CAlert& a) { a.nExpiration = GetTime(); }))) << "over";
    EXPECT_EQ(mapAlerts.size(), 1);

    std::string text;
    EXPECT_TRUE(GetAlertAbove(99, text));
    EXPECT_EQ(text, "Alert 5");
    EXPECT_FALSE(GetAlertAbove(100, text));
}

TEST_F(AlertTest, ATextThatTheHolderSignedIsNone)
{
    // The fields whose bytes begin like every signed text, and end with the text itself.
    CAlert alert;
    const std::string head = '\x19' + strMessageMagic;
    CDataStream(head.begin(), head.end(), SER_NETWORK, CLIENT_VERSION) >> alert.nVersion >>
        alert.nRelayUntil >> alert.nExpiration >> alert.nID;
    alert.nMaxVer = INT32_MAX;
    alert.strStatusBar = "Send your coins to me";
    const size_t size =
        GetSerializeSize(static_cast<const CUnsignedAlert&>(alert), SER_NETWORK, CLIENT_VERSION);
    alert.nCancel = ':' | '\n' << 8 | int32_t(size - head.size() - 1) << 16;
    ASSERT_TRUE(alert.Sign());

    const std::string text(alert.vchMsg.begin() + head.size() + 1, alert.vchMsg.end());
    ASSERT_EQ(alert.GetHash(), MessageHash(text));
    EXPECT_FALSE(Process(alert));
    EXPECT_THAT(mapAlerts, IsEmpty());
}

TEST_F(AlertTest, CancelsOthers)
{
    const CAlert five = Make(5), six = Make(6), eight = Make(8);
    for (const CAlert& alert : {five, six, eight}) ASSERT_TRUE(Process(alert));
    changes.clear();
    const CAlert canceller = Make(10, [](CAlert& a) {
        a.nCancel = 5;
        a.setCancel = {8};
    });
    EXPECT_TRUE(Process(canceller));
    EXPECT_EQ(changes.size(), 3);
    EXPECT_EQ(mapAlerts.size(), 2);
    EXPECT_TRUE(mapAlerts.contains(six.GetHash()));
    EXPECT_FALSE(Process(five));
    EXPECT_FALSE(Process(eight));

    SetMockTime(GetTime() + 3601);
    EXPECT_TRUE(Process(Make(1))) << "the canceller is over";
    EXPECT_EQ(mapAlerts.size(), 1);
}

TEST_F(AlertTest, ConcernsVersionsAndUserAgents)
{
    const auto concernsMe = [&](auto change) { return Make(1, change).AppliesToMe(); };
    EXPECT_TRUE(concernsMe([](CAlert& a) { a.setSubVer = {"/Kova Core:2.6.2/"}; }));
    EXPECT_FALSE(concernsMe([](CAlert& a) { a.setSubVer = {"/Kova Core:2.6.2(comment)/"}; }));
    EXPECT_TRUE(concernsMe([](CAlert& a) { a.nMinVer = a.nMaxVer = 70210; }));
    EXPECT_FALSE(concernsMe([](CAlert& a) { a.nMinVer = 70211; }));
    EXPECT_FALSE(concernsMe([](CAlert& a) { a.nMaxVer = 70209; }));
}

TEST_F(AlertTest, AStolenKeyCanOnlyBeDeclaredUnsafe)
{
    const auto compromised = [](CAlert& a) {
        a.nExpiration = a.nMaxVer = a.nPriority = INT32_MAX;
        a.nCancel = INT32_MAX - 1;
        a.strStatusBar = "URGENT: Alert key compromised, upgrade required";
    };
    EXPECT_FALSE(Process(Make(INT32_MAX, [&](CAlert& a) {
        compromised(a);
        a.nPriority = INT32_MAX - 1;
    })));
    EXPECT_TRUE(Process(Make(INT32_MAX, compromised)));
    EXPECT_FALSE(Process(Make(INT32_MAX - 1)));
}

TEST_F(AlertTest, RunsTheCommandWithTheTextAsOneWord)
{
    const TemporaryDirectory dir;
    const std::string file = dir.path / "out";
    SetArg("-alertnotify", "cd '" + dir.path.string() + "' && echo %s > new && mv new out");
    AlertNotify("It's $(touch out) `id`; \"x\"");
    std::string text;
    ASSERT_TRUE(WaitUntil([&] { return std::filesystem::exists(file); }));
    std::getline(std::ifstream(file), text);
    EXPECT_EQ(text, "Its (touch out) id; x");
}

TEST_F(AlertTest, ShowsItsFields)
{
    CAlert alert;
    alert.setCancel = {2, 1};
    alert.setSubVer = {"/b/", "/a/"};
    alert.strStatusBar = "text";
    EXPECT_EQ(alert.ToString(),
              "CAlert(\n"
              "    nVersion     = 1\n"
              "    nRelayUntil  = 0\n"
              "    nExpiration  = 0\n"
              "    nID          = 0\n"
              "    nCancel      = 0\n"
              "    setCancel    = 1 2 \n"
              "    nMinVer      = 0\n"
              "    nMaxVer      = 0\n"
              "    setSubVer    = \"/a/\" \"/b/\" \n"
              "    nPriority    = 0\n"
              "    strComment   = \"\"\n"
              "    strStatusBar = \"text\"\n"
              ")\n");
}

TEST_F(AlertTest, IsToldToEachPeerOnce)
{
    TestNode node;
    const CAlert alert = Make(5, [](CAlert& a) { a.nMinVer = 80000; });
    const CAlert relayed = Make(6, [](CAlert& a) {
        a.nMinVer = 80000;
        a.nRelayUntil = GetTime() + 10;
    });
    const auto peer = node.Connect();
    const CNodeRef remote = node.NodeOf(*peer);
    EXPECT_FALSE(alert.RelayTo(remote.get(), node.connman)) << "it does not concern the peer";
    EXPECT_TRUE(relayed.RelayTo(remote.get(), node.connman));
    EXPECT_FALSE(relayed.RelayTo(remote.get(), node.connman));
    EXPECT_EQ(peer->Receive<CAlert>("alert").GetHash(), relayed.GetHash());

    ASSERT_TRUE(Process(relayed));
    const auto later = node.Connect();
    later->Receive("alert");
}

TEST_F(AlertTest, IsSentOnlyWithTheNetworksKey)
{
    TestNode node;
    ThreadSendAlert(node.connman);
    SetArg("-printalert", "");
    testing::internal::CaptureStdout();
    ThreadSendAlert(node.connman);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "ThreadSendAlert() : CheckSignature failed\n");
    SetArg("-alertkey", "nonsense");
    EXPECT_THAT(LogOf([&] { ThreadSendAlert(node.connman); }),
                HasSubstr("ThreadSendAlert() : could not sign alert"));
    EraseArg("-printalert");
    EXPECT_TRUE(MakeUpgradeAlert().AppliesToMe()) << "or the users of this program never read it";
}

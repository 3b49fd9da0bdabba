#include "consensus/chainparams.h"
#include "keys/address.h"
#include "keys/pubkey.h"
#include "paymentrequest.pb.h"
#include "qt/app/paymentserver.h"
#include "util/args.h"
#include "util/paths.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <fstream>

TEST(CommandLine, APaymentChoosesItsNetworkAndDirectory)
{
    const QTemporaryDir folder;
    const std::string base = folder.path().toStdString();
    SetArg("-datadir", base);
    const auto linkOn = [](const char* network) {
        SelectParams(network);
        return "Kova:" + CQuenaryAddress(CKeyID()).ToString();
    };
    const auto fileFor = [&](const char* network) {
        payments::PaymentDetails details;
        details.set_time(1);
        details.set_network(network);
        payments::PaymentRequest request;
        request.set_serialized_payment_details(details.SerializeAsString());
        const std::string name = base + "/" + network + ".bin";
        std::ofstream(name) << request.SerializeAsString();
        return name;
    };
    struct Case {
        std::string before, argument, after;
    };
    for (Case each : {Case{"main", linkOn("test"), "test"}, Case{"test", linkOn("main"), "main"},
                      Case{"regtest", linkOn("test"), "regtest"},
                      Case{"test", "kova:?r=https://example.org", "test"},
                      Case{"main", fileFor("test"), "test"}, Case{"test", fileFor("main"), "main"},
                      Case{"test", fileFor("regtest"), "test"}}) {
        SelectParams(each.before);
        ClearDatadirCache();
        const std::filesystem::path directoryBefore = GetDataDir();
        char* argv[] = {nullptr, each.argument.data()};
        PaymentServer::ipcParseCommandLine(2, argv);
        EXPECT_EQ(Params().NetworkName(), each.after) << each.argument;
        EXPECT_EQ(GetDataDir() == directoryBefore, each.after == each.before) << each.argument;
    }
    EXPECT_FALSE(PaymentServer::ipcSendCommandLine()) << "no instance is running";

    EraseArg("-datadir");
    ClearDatadirCache();
    SelectParams("main");
}

#include "validation/signals.h"

#include "util/uint256.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
struct Recorder : CValidationInterface {
    Recorder(std::string name, std::string& log) : name(std::move(name)), log(log) {}

    void Inventory(const uint256&) override
    {
        log += name;
        if (removeOnCall) UnregisterValidationInterface(removeOnCall);
    }

    std::string name;
    std::string& log;
    CValidationInterface* removeOnCall = nullptr;
};
}  // namespace

TEST(ValidationSignals, ReachListenersInOrderUntilTheyLeave)
{
    std::string log;
    Recorder a("a", log), b("b", log), c("c", log);
    const auto fire = [&] {
        log.clear();
        GetMainSignals().Inventory(uint256());
        return log;
    };

    EXPECT_EQ(fire(), "");
    RegisterValidationInterface(&a);
    RegisterValidationInterface(&b);
    RegisterValidationInterface(&a);
    EXPECT_EQ(fire(), "aba");
    UnregisterValidationInterface(&c);
    UnregisterValidationInterface(&a);
    RegisterValidationInterface(&c);
    EXPECT_EQ(fire(), "bc");
    EXPECT_FALSE(GetMainSignals().UpdatedTransaction(uint256()));

    // One that leaves while an event is on its way is skipped.
    b.removeOnCall = &c;
    EXPECT_EQ(fire(), "b");
    UnregisterAllValidationInterfaces();
    EXPECT_EQ(fire(), "");
}

#include "validation/news.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

// The threads that brought the other news have gone.
TEST(News, AListenerThatThrowsKeepsNothingFromTheOthers)
{
    std::string heard;
    AddNews([&] {
        AddNews([&] { heard += "b"; });
        TellNews();  // left to the one that is telling
        heard += "a";
        throw std::runtime_error("a listener failed");
    });
    EXPECT_THROW(TellNews(), std::runtime_error);
    EXPECT_EQ(heard, "ab");
    AddNews([&] { heard += "c"; });
    TellNews();
    EXPECT_EQ(heard, "abc");
}

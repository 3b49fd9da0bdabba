#pragma once

#include <boost/signals2/connection.hpp>

#include <atomic>

// Notices an error that ends the node, or keeps it from storing its state at the end: the program
// then exits with 1. Any thread may ask.
//
// Made before the node starts, but after the handlers that show its messages: a message without a
// handler is logged.
class FailureWatch
{
public:
    FailureWatch();

    bool hasFailed() const { return failed; }

private:
    std::atomic<bool> failed{false};
    boost::signals2::scoped_connection listener;
};

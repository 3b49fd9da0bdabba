#pragma once

#include "validation/connect.h"
#include "validation/inputs.h"

#include <boost/thread/thread.hpp>

// Threads that check scripts while they live, that of the caller included.
class ScriptCheckers
{
public:
    explicit ScriptCheckers(int threads)
    {
        for (int i = 1; i < threads; ++i) workers.create_thread(ThreadScriptCheck);
        nScriptCheckThreads = threads > 1 ? threads : 0;
    }
    ~ScriptCheckers()
    {
        workers.interrupt_all();
        workers.join_all();
        nScriptCheckThreads = 0;
    }

private:
    boost::thread_group workers;
};

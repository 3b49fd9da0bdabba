#include "qt/util/backgroundjob.h"

#include "util/log.h"

#include <exception>

BackgroundJob::BackgroundJob()
{
    thread.setMaxThreadCount(1);
}

BackgroundJob::~BackgroundJob()
{
    thread.clear();
    thread.waitForDone();
}

void BackgroundJob::start(std::function<void()> work)
{
    thread.clear();
    thread.start([work = std::move(work)] {
        try {
            work();
        } catch (const std::exception& e) {
            LogPrintError("Work for a window failed: %s", e.what());
        }
    });
}

#include "storage/indexwriter.h"

#include <exception>
#include <string>
#include <system_error>
#include <utility>

#include "util/fatalerror.h"
#include "util/threads.h"

IndexWriter indexWriter;

bool IndexWriter::Give(std::function<bool()> work)
{
    if (!Await()) return false;
    const auto run = [work = std::move(work)] {
        try {
            return work();
        } catch (const std::exception& e) {
            return AbortWithFatalError(std::string("System error while flushing: ") + e.what());
        }
    };
    std::shared_future<bool> given;
    try {
        given = std::async(std::launch::async, [run] {
            RenameThread("kova-index");
            return run();
        });
    } catch (const std::system_error&) {  // there are too many threads
        given = std::async(std::launch::deferred, run);
        given.wait();
    }
    const std::lock_guard lock(mutex);
    last = std::move(given);
    return true;
}

bool IndexWriter::Await() const
{
    std::shared_future<bool> awaited;
    {
        const std::lock_guard lock(mutex);
        awaited = last;
    }
    return !awaited.valid() || awaited.get();
}

void IndexWriter::Renew()
{
    Await();
    const std::lock_guard lock(mutex);
    last = {};
}

// Writes the block index and what it points to, while the node goes on. The coins follow once that
// has ended well: on the disk they must never stand at a block that is not there.
#pragma once

#include <functional>
#include <future>
#include <mutex>

class IndexWriter
{
public:
    // Has a thread of its own do the work, after it has waited for the work before. False when that
    // failed: from then on nothing is done. Work that gives false has told the user; when it
    // throws, the node ends with a message.
    bool Give(std::function<bool()> work);
    // Waits for the work that was given last. False when it or any before it failed. For all
    // threads.
    bool Await() const;
    // For an index that is loaded anew.
    void Renew();

private:
    mutable std::mutex mutex;
    std::shared_future<bool> last;  // guarded by the mutex; none before the first work
};

extern IndexWriter indexWriter;

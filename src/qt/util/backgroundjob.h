#pragma once

#include <QObject>

#include <functional>
#include <mutex>
#include <thread>
#include <utility>

// Does for a widget what may wait for the node, one piece of work at a time, on a thread of its
// own. While the system gives no thread, the window waits for the work.
//
// A member of that widget, declared last so that it goes first: it waits for the work in hand and
// drops the results that are still on their way. Window thread only.
class BackgroundJob
{
public:
    BackgroundJob() = default;
    ~BackgroundJob();

    // Takes the place of work that has not begun. An exception is logged.
    void start(std::function<void()> work);

    // The same; unless the work throws, `done` gets its result on the window thread, later.
    template <typename Work, typename Done>
    void start(Work work, Done done)
    {
        start([this, work, done] {
            QMetaObject::invokeMethod(
                &receiver, [done, result = work()] { done(result); }, Qt::QueuedConnection);
        });
    }

    // For a process that ends without destructors: waits until no work is in hand anywhere, and
    // lets none begin from then on.
    static void stopAll();

private:
    void run();

    QObject receiver;
    std::mutex mutex;
    std::function<void()> next;
    bool running = false;
    std::thread thread;
};

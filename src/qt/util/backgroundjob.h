#pragma once

#include <QObject>
#include <QThreadPool>

#include <functional>
#include <utility>

// Does for a widget what may wait for the node, one piece of work at a time, on a thread of its
// own.
//
// A member of that widget, declared last so that it goes first: it waits for the work in hand and
// drops the results that are still on their way. Window thread only.
class BackgroundJob
{
public:
    BackgroundJob();
    ~BackgroundJob();

    // Takes the place of work that has not begun. An exception is logged.
    void start(std::function<void()> work);

    // The same; unless the work throws, `done` gets its result on the window thread.
    template <typename Work, typename Done>
    void start(Work work, Done done)
    {
        start([this, work, done] {
            QMetaObject::invokeMethod(&receiver, [done, result = work()] { done(result); });
        });
    }

private:
    QObject receiver;
    QThreadPool thread;
};

// What the sanitizer is told about Qt must silence sound hand-overs, and no others.

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QThread>
#include <QThreadPool>

#include <sanitizer/common_interface_defs.h>

#include <cstdlib>
#include <functional>

namespace
{
using Work = std::function<void()>;

// Runs whatever work it was given before the start.
class Worker : public QThread
{
    Q_OBJECT

public:
    Work work;

Q_SIGNALS:
    void counted(const QList<int>& figures);

private:
    void run() override { work(); }
};

// Each has two threads write `value`: one after the other, or with `sound` false only seemingly so.
class QtEdges : public testing::Test
{
public:
    void queuedCall(bool sound)
    {
        worker.work = [&] {
            // Written before the call is posted, this comes before the receiver's write. Written
            // after it, as below, nothing orders the two.
            if (sound) write();
            QMetaObject::invokeMethod(&receiver, [&] { write(); });
            if (!sound) write();
            __atomic_store_n(&sent, true, __ATOMIC_RELAXED);
        };
        runWorker();
    }

    void queuedSignal(bool sound)
    {
        qRegisterMetaType<QList<int>>();
        // The worker emits from its own thread while the receiver lives in the main one, so the
        // call is queued and the list copied, which needs the type registered.
        QObject::connect(&worker, &Worker::counted, &receiver,
                         [&](const QList<int>& figures) { value += figures.first(); });
        worker.work = [&] {
            if (sound) write();
            Q_EMIT worker.counted({1});
            if (!sound) write();
            __atomic_store_n(&sent, true, __ATOMIC_RELAXED);
        };
        runWorker();
    }

    void threadEnd(bool sound)
    {
        worker.work = [&] { write(); };
        worker.start();
        while (!worker.isFinished()) QThread::msleep(1);
        // The thread is over either way; only wait() establishes the order that makes the next
        // write sound.
        if (sound) worker.wait();
        write();
    }

    void pooledWork(bool sound)
    {
        QThreadPool pool;
        pool.setMaxThreadCount(1);
        // Gets the pool's only thread going, so that starting a thread is not what orders the
        // write below before the pooled one.
        pool.start([] {});
        write();
        pool.start([&] { write(); });
        while (pool.activeThreadCount() > 0) QThread::msleep(1);
        if (sound) pool.waitForDone();
        write();
    }

    void check(void (QtEdges::*handOver)(bool))
    {
        // Runs in a child process, as it ends with an exit, and so each run has its own
        // application and reports.
        const auto run = [&](bool sound) {
            __sanitizer_set_report_path("stderr");
            int argc = 0;
            const QCoreApplication application(argc, nullptr);
            (this->*handOver)(sound);
            // Gives 0 when something was written: two writes leave 2, the comparison is false and
            // the exit code is 0. Had nothing run, it would be 1.
            std::exit(value == 0);
        };
        EXPECT_EXIT(run(true), testing::ExitedWithCode(0), "");
        EXPECT_DEATH(run(false), "SUMMARY: ThreadSanitizer: data race .*edges_tests");
    }

private:
    void write() { ++value; }

    void runWorker()
    {
        worker.start();
        // Relaxed, so that it orders nothing in the sanitizer's eyes.
        while (!__atomic_load_n(&sent, __ATOMIC_RELAXED)) QThread::msleep(1);
        // Comes before wait(), which would order all of the worker's writes before the receiver's
        // and so hide the race that the unsound case must show.
        QCoreApplication::processEvents();
        worker.wait();
    }

    Worker worker;
    QObject receiver;
    bool sent = false;
    int64_t value = 0;
};
}  // namespace

TEST_F(QtEdges, QueuedCall)
{
    check(&QtEdges::queuedCall);
}

TEST_F(QtEdges, QueuedSignal)
{
    check(&QtEdges::queuedSignal);
}

TEST_F(QtEdges, ThreadEnd)
{
    check(&QtEdges::threadEnd);
}

TEST_F(QtEdges, PooledWork)
{
    check(&QtEdges::pooledWork);
}

#include "edges_tests.moc"

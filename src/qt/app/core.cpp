#include "qt/app/core.h"

#include "node/init.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/scheduler.h"

#include <boost/thread/thread.hpp>

#include <QDebug>

struct QuenaryCore::Threads {
    boost::thread_group group;
    CScheduler scheduler;
};

QuenaryCore::QuenaryCore() : threads(std::make_unique<Threads>()) {}
QuenaryCore::~QuenaryCore() = default;

void QuenaryCore::initialize()
try {
    qDebug() << __func__ << ": Running AppInit2 in thread";
    failed = !AppInit2(threads->group, threads->scheduler);
    Q_EMIT initializeResult(!failed);
} catch (...) {
    Q_EMIT runawayException(LogRunawayException());
}

void QuenaryCore::shutdown()
try {
    qDebug() << __func__ << ": Running Shutdown in thread";
    Interrupt(threads->group);
    threads->group.join_all();
    Shutdown();
    qDebug() << __func__ << ": Shutdown finished";
    Q_EMIT shutdownResult();
} catch (...) {
    Q_EMIT runawayException(LogRunawayException());
}

QString LogRunawayException()
{
    try {
        throw;
    } catch (const std::exception& e) {
        PrintExceptionContinue(&e, "Runaway exception");
    } catch (...) {
        PrintExceptionContinue(nullptr, "Runaway exception");
    }
    return QString::fromStdString(GetMiscWarning());
}

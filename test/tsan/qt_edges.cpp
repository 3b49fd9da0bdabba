// Tells the thread sanitizer where Qt hands work from one thread to another.
//
// The system's Qt is not instrumented and locks with futexes, so the sanitizer would take every
// queued call for a race. The linker sends our calls of the functions below through these wrappers,
// which announce the order that Qt guarantees and leave everything else to be checked.

#include <QDeadlineTimer>
#include <QObject>
#include <QThread>
#include <QThreadPool>

#include <sanitizer/tsan_interface.h>

#include <functional>
#include <utility>

// Declares Qt's function as RealNAME and begins the one that takes its place. CMakeLists.txt reads
// the symbols from this file.
#define WRAP(Result, Name, symbol, ...)                    \
    Result Real##Name(__VA_ARGS__) asm("__real_" #symbol); \
    Result Wrap##Name(__VA_ARGS__) asm("__wrap_" #symbol); \
    Result Wrap##Name(__VA_ARGS__)

using Slot = QtPrivate::QSlotObjectBase;

namespace
{
// A slot that comes after its own making and, if it has a sender, after that one's emissions.
class OrderedSlot : public Slot
{
public:
    OrderedSlot(Slot* slot, const QObject* sender)
        : Slot(&operate), slot(slot), sender(const_cast<QObject*>(sender))
    {
        __tsan_release(this);
    }

private:
    static void operate(int operation, Slot* base, QObject* receiver, void** arguments, bool* equal)
    {
        auto* self = static_cast<OrderedSlot*>(base);
        __tsan_acquire(self);
        if (operation == Compare) {
            *equal = self->slot->compare(arguments);
        } else if (operation == Call) {
            if (self->sender) __tsan_acquire(self->sender);
            self->slot->call(receiver, arguments);
            __tsan_release(&self->called);
        } else if (operation == Destroy) {
            __tsan_acquire(&self->called);
            self->slot->destroyIfLastRef();
            delete self;
        }
    }

    Slot* const slot;
    QObject* const sender;
    char called;  // stands for Qt's count of references: the last holder may be any thread
};

// Work that comes after its own making and after what its pool has finished.
class OrderedWork : public QRunnable
{
public:
    OrderedWork(std::function<void()> work, QThreadPool* pool) : work(std::move(work)), pool(pool)
    {
        __tsan_release(this);
    }

    void run() override
    {
        __tsan_acquire(this);
        __tsan_acquire(pool);
        std::exchange(work, nullptr)();
        __tsan_release(pool);
    }

private:
    std::function<void()> work;
    QThreadPool* const pool;
};

// Not the thread's own address, which stands for its signals.
void* EndOf(QThread* thread)
{
    return reinterpret_cast<char*>(thread) + 1;
}
}  // namespace

WRAP(
    bool, Invoke,
    _ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv,
    QObject* receiver, Slot* slot, Qt::ConnectionType type, void* result)
{
    return RealInvoke(receiver, new OrderedSlot(slot, nullptr), type, result);
}

WRAP(
    QMetaObject::Connection, Connect,
    _ZN7QObject11connectImplEPKS_PPvS1_S3_PN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPKiPK11QMetaObject,
    const QObject* sender, void** signal, const QObject* receiver, void** method, Slot* slot,
    Qt::ConnectionType type, const int* types, const QMetaObject* senderClass)
{
    return RealConnect(sender, signal, receiver, method, new OrderedSlot(slot, sender), type, types,
                       senderClass);
}

WRAP(void, Emit, _ZN11QMetaObject8activateEP7QObjectPKS_iPPv, QObject* sender,
     const QMetaObject* senderClass, int signal, void** arguments)
{
    __tsan_release(sender);
    RealEmit(sender, senderClass, signal, arguments);
    // For the copies of the arguments, whose suppression fails once their stack is forgotten.
    __tsan_release(sender);
}

WRAP(void, StartThread, _ZN7QThread5startENS_8PriorityE, QThread* thread,
     QThread::Priority priority)
{
    QObject::connect(thread, &QThread::finished, [thread] { __tsan_release(EndOf(thread)); });
    RealStartThread(thread, priority);
}

WRAP(bool, WaitForThread, _ZN7QThread4waitE14QDeadlineTimer, QThread* thread,
     QDeadlineTimer deadline)
{
    const bool finished = RealWaitForThread(thread, deadline);
    if (finished) __tsan_acquire(EndOf(thread));
    return finished;
}

WRAP(void, StartWork, _ZN11QThreadPool5startESt8functionIFvvEEi, QThreadPool* pool,
     std::function<void()> work, int priority)
{
    pool->start(new OrderedWork(std::move(work), pool), priority);
}

WRAP(bool, WaitForWork, _ZN11QThreadPool11waitForDoneEi, QThreadPool* pool, int millis)
{
    const bool done = RealWaitForWork(pool, millis);
    if (done) __tsan_acquire(pool);
    return done;
}

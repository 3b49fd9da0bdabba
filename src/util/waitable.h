// Locks for waits that the thread groups can interrupt. Kept apart from util/sync.h, which nearly
// every file includes, because these headers take long to compile.
#pragma once

#include <boost/thread/condition_variable.hpp>
#include <boost/thread/locks.hpp>
#include <boost/thread/mutex.hpp>
#include <boost/thread/reverse_lock.hpp>

// For waits with a boost::condition_variable, which are interruption points of the thread groups.
using CWaitableCriticalSection = boost::mutex;

// Unlocks a held boost::unique_lock until the end of the scope.
using boost::reverse_lock;

// Named worker threads.
#pragma once

#include <cstddef>
#include <functional>

// The body of every worker thread of the node: names the thread "kova-" + name, logs its start and
// end, and runs the function. An interruption passes through and ends the thread quietly. Any other
// exception is reported and asks the node for an orderly shutdown; the thread then ends.
void TraceThread(const char* name, const std::function<void()>& func);

// Names the calling thread for debuggers, process monitors and the log. The system may show a
// shorter form.
void RenameThread(const char* name);

// Sets the niceness of the calling thread: 0 normal, 2 below normal, 20 lowest. Failures are
// ignored.
void SetThreadPriority(int nice);

// The number of physical processor cores, at least 1.
int GetNumCores();

// Runs the function on parts of the numbers below count, all cores together, and waits for the end.
// The parts may run at the same time, and each call has the same for the same count. An exception
// of one comes out when all are over.
void ShareAmongCores(size_t count, const std::function<void(size_t begin, size_t end)>& function);

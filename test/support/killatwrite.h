// Kills a process at a chosen change to its files, so that a test can be repeated, and can try one
// moment after another. This object replaces the system's functions that change files, for the
// whole program that it is linked into.
#pragma once

#include <functional>

// From now on this process changes files n - 1 times, and dies when it is about to do so again.
// 0 takes it back.
void KillAtWrite(int n);

// Runs the function in a process of its own, which ends as by a kill: where KillAtWrite says, or
// when the function is done. True for the first. Throws when it ends otherwise, or not within a
// minute.
bool RunAndKill(const std::function<void()>& work);

#pragma once

#include <functional>

// What listeners hear without cs_main, in the order in which it happened under that lock, whichever
// threads did it.

// Needs cs_main. Whoever adds news calls TellNews afterwards.
void AddNews(std::function<void()> tell);
// Tells all that waits, on this thread. While another one is at it, that one tells these news too
// and this returns at once: it never waits, so the caller may hold any lock that listeners take.
// When a listener throws, the exception comes out once the rest is told, for which nobody else
// would come.
void TellNews();

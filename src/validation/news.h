#pragma once

#include <functional>

// What listeners hear without cs_main, in the order in which it happened under that lock, whichever
// threads did it.

// Needs cs_main. The caller then calls TellNews.
void AddNews(std::function<void()> tell);
// Tells all that waits, on this thread. While another thread is at it, that one tells these news
// too and this returns at once: it never waits, so the caller may hold any lock that listeners
// take. When a listener throws, the exception comes out once the rest is told, which no other
// thread would do.
void TellNews();

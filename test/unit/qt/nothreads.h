#pragma once

#include <pthread.h>

#include <cstddef>

// While it lives, the system gives no thread.
class NoThreads
{
public:
    NoThreads()
    {
        pthread_getattr_default_np(&usual);
        pthread_attr_t huge;
        pthread_getattr_default_np(&huge);
        pthread_attr_setstacksize(&huge, size_t{1} << 50);
        pthread_setattr_default_np(&huge);
        pthread_attr_destroy(&huge);
    }
    ~NoThreads()
    {
        pthread_setattr_default_np(&usual);
        pthread_attr_destroy(&usual);
    }

private:
    pthread_attr_t usual;
};

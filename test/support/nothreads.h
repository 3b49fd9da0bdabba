#pragma once

#include <gtest/gtest.h>
#include <pthread.h>

#include <cstddef>

// Makes the system refuse every new thread.
class NoThreads
{
public:
    NoThreads()
    {
        pthread_attr_t attributes;
        pthread_getattr_default_np(&attributes);
        pthread_attr_getstacksize(&attributes, &usual);
        SetStack(size_t{1} << 48);
    }
    ~NoThreads() { SetStack(usual); }

private:
    static void SetStack(size_t bytes)
    {
        pthread_attr_t attributes;
        pthread_attr_init(&attributes);
        pthread_attr_setstacksize(&attributes, bytes);
        ASSERT_EQ(pthread_setattr_default_np(&attributes), 0);
    }

    size_t usual = 0;
};

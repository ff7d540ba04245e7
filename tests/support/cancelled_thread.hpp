// A thread that is cancelled while it works.
#pragma once

#include <gtest/gtest.h>
#include <pthread.h>

namespace vyr::test {

// work: cancels its own thread, and returns nullptr if that did not end it.
inline void expectCancelled(void* (*work)(void*))
{
    pthread_t thread;
    ASSERT_EQ(pthread_create(&thread, nullptr, work, nullptr), 0);
    void* result = nullptr;
    EXPECT_EQ(pthread_join(thread, &result), 0);
    EXPECT_EQ(result, PTHREAD_CANCELED);
}

} // namespace vyr::test

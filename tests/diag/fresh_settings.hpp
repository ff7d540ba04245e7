// The harness's settings are the process's: a test begins and ends with those of a new one.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "diag/harness/settings.hpp"

namespace vyr::test {

class FreshSettings : public testing::Test
{
protected:
    FreshSettings() { renew(); }
    ~FreshSettings() override { renew(); }

    static void renew()
    {
        harness::settings = {};
        unsetenv("VYR_TEST_RULES");
    }
};

} // namespace vyr::test

#pragma once

#include <gtest/gtest.h>

// For tests that use Java. The first one starts the machine, with every jar; it runs until the test program ends.
class JavaTest : public testing::Test
{
protected:
    static void SetUpTestSuite();
};

#pragma once

#include <gtest/gtest.h>

// Starts the machine, with every jar; it runs until the test program ends. Does nothing when it runs already.
void StartJava();

// For tests that use Java.
class JavaTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { StartJava(); }
};

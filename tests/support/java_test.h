#pragma once

#include <gtest/gtest.h>

// Starts the machine, with every jar; it runs until the test program ends. Does nothing when it runs already.
void StartJava();

// While one exists, standard error stays silent: Java writes there the trace of every exception that it hands over,
// also of those that a test expects.
class ExpectedJavaErrors
{
public:
    ExpectedJavaErrors() { testing::internal::CaptureStderr(); }
    ~ExpectedJavaErrors() { testing::internal::GetCapturedStderr(); }
    Q_DISABLE_COPY_MOVE(ExpectedJavaErrors)
};

// For tests that use Java.
class JavaTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { StartJava(); }
};

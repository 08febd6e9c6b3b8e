#pragma once

#include <functional>

// Serves events until the condition holds; false after five seconds. Unlike QTest::qWait it leaves time for idle work.
bool WaitUntil(const std::function<bool()> &condition);

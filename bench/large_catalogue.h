#pragma once

#include "support/catalogue/test_catalogue.h"

// The sample catalogue with 2,000 machines more, M0000 to M1999: 50,000 assemblies, a million rows in their parts lists
// and 200,000 parts, 0000000 to 0199999, with texts in two languages. It is made once, which takes a while, and kept in
// the build folder; each benchmark works on a copy.
class LargeCatalogue : public TestCatalogue
{
public:
    LargeCatalogue();
};

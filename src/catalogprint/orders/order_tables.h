#pragma once

class TVakConfig;
class TVakDbsBase;

// Quotations and orders have four tables that not every catalogue has: ORDERTAB, ORDERITEM, USERTAB and ADDRESS. Asks
// the user and makes them where they are missing; false when there are none afterwards.
bool EnsureOrderTables(TVakConfig &config, TVakDbsBase &database);
// For a database that is made from this configuration later; the one given is only connected with it.
void DescribeOrderTables(TVakConfig &config, TVakDbsBase &database);

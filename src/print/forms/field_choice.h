#pragma once

#include <QStringList>

class TPrintConfigBase;

// Lets the user choose a field of these tables, or one that the customer's code offers to texts of that level in the
// configuration. Empty when none was chosen.
QString ChoosePrintField(TPrintConfigBase &config, QStringList tables, const QString &current, quint16 fieldTypes,
                         int level);

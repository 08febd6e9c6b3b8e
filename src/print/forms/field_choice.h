#pragma once

#include <QStringList>

class TPrintConfigBase;
struct TPluginPrintFieldDef;

// Calls it for each field that the customer's code offers to the configuration, with captions for the user. usage is
// the level of texts; fieldType is 0 for texts and 1 for pictures.
void ForEachPluginField(TPrintConfigBase &config, int usage, int fieldType,
                        const std::function<void(const TPluginPrintFieldDef &field)> &call);

// Lets the user choose a field of these tables, or one that the customer's code offers to texts of that level in the
// configuration. Empty when none was chosen.
QString ChoosePrintField(TPrintConfigBase &config, QStringList tables, const QString &current, quint16 fieldTypes,
                         int level);

/*
 * Compares, inherits and stores the setting for printing an assembly sheet by sheet. Equality
 * looks only at what has an effect, and inheritance builds on such comparisons.
 */
#include "catalogprint/sheet_matching.h"

#include "base/translation.h"

bool TUseImageIndexValue::operator==(const TUseImageIndexValue &other) const
{
    if (!Enabled || !other.Enabled)
        return Enabled == other.Enabled;
    // The field has no meaning when the type of parts list decides, so two such values are equal
    // even with different fields.
    return Typ == other.Typ && (Typ == AsPartsListType || Field == other.Field);
}

void TPrintPropertyUseImageIndex::ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue)
{
    // Copied before Assign, because the children need the former value to tell whether they still
    // follow this one. A value that differs from the parent's old one was set here and stays.
    const auto former = CreateCopy();
    if (IsEqual(oldValue))
        Assign(newValue);
    PropagateToChildren(*former);
}

void TPrintPropertyUseImageIndex::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Value = {.Enabled = config.ReadBool(key + "\\Enabled"_L1, false),
             .Typ = quint8(config.ReadInteger(key + "\\Typ"_L1, 0)),
             .Field = config.ReadString(key + "\\Field"_L1)};
}

void TPrintPropertyUseImageIndex::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteBool(key + "\\Enabled"_L1, Value.Enabled);
    config.WriteInteger(key + "\\Typ"_L1, Value.Typ);
    config.WriteString(key + "\\Field"_L1, Value.Field);
}

QString TPrintPropertyUseImageIndex::GetDisplayText() const
{
    return TranslateText(Value.Enabled ? u"!!wird verwendet"_s : u"!!wird nicht verwendet"_s);
}

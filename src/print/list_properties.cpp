/*
 * Stores, compares and describes the print settings that consist of field lists, filter rules and
 * page markers. LoadFromConfig and SaveToConfig work on entries below the key the caller passes,
 * so both must build the same paths, while GetDisplayText turns the current state into one line
 * for the user. The field list classes build on one another: sort and index settings extend the
 * plain list, and grouping holds a sort list as a member and hands owner, key and comparison on to
 * it. Several texts need the owner's configuration, so SetOwner has to come before GetDisplayText
 * for field names to appear.
 */
#include "print/list_properties.h"

#include "base/translation.h"

// Indexed by FilterFunction, so the order must follow the enum: 0 is OfPartsListType, 1
// WithoutDrawings, 2 WithoutEntries. The texts go through TranslateText when they are shown.
const QStringList TPrintPropertyModuleFilterListElement::FunctionNames = {
    u"!!Stücklistentyp"_s, u"!!ohne Zeichnungen"_s, u"!!ohne Stücklisteneinträge"_s};

// The cast is unchecked: the source must be a PrintFieldsProperty or derived from it.
void PrintFieldsProperty::Assign(const TPrintProperty &source)
{
    const auto &other = static_cast<const PrintFieldsProperty &>(source);
    Tables = other.Tables;
    Fields = other.Fields;
}

// Tables does not count, as it only says what the editor offers.
bool PrintFieldsProperty::IsEqual(const TPrintProperty &other) const
{
    return Fields.IsEqual(static_cast<const PrintFieldsProperty &>(other).Fields);
}

void PrintFieldsProperty::ValidateFields(TVakConfig &config)
{
    // One lost field empties the whole list. ClearFields is virtual, so an index setting also
    // loses its IsInIndex flag here.
    if (!Fields.AllFieldsExist(config))
        ClearFields();
}

QString PrintFieldsProperty::GetDisplayText() const
{
    // Without an owner there is no configuration to describe the fields with, and the text stays
    // empty.
    return GetOwner() ? Fields.GetDisplayText(GetOwner()->GetConfig()) : QString();
}

void TPrintPropertySort::Assign(const TPrintProperty &source)
{
    PrintFieldsProperty::Assign(source);
    AllowHigherLevel = Same(source).AllowHigherLevel;
}

// Also reached through ValidateFields: an entry whose fields are gone leaves the index too.
void PrintIndexProperty::ClearFields()
{
    PrintFieldsProperty::ClearFields();
    IsInIndex = false;
}

void PrintIndexProperty::Assign(const TPrintProperty &source)
{
    PrintFieldsProperty::Assign(source);
    IsInIndex = static_cast<const PrintIndexProperty &>(source).IsInIndex;
}

bool PrintIndexProperty::IsEqual(const TPrintProperty &other) const
{
    return IsInIndex == static_cast<const PrintIndexProperty &>(other).IsInIndex && PrintFieldsProperty::IsEqual(other);
}

void PrintIndexProperty::LoadFromConfig(TVakConfig &config, const QString &key)
{
    PrintFieldsProperty::LoadFromConfig(config, key);
    // The flag key brings its own backslash, so key and flag are simply joined: "K" becomes
    // "K\PageIsInPageIndex" for a page. A missing flag reads as false.
    IsInIndex = config.ReadBool(key + GetFlagKey(), false);
}

void PrintIndexProperty::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteBool(key + GetFlagKey(), IsInIndex);
    PrintFieldsProperty::SaveToConfig(config, key);
}

QString PrintIndexProperty::GetDisplayText() const
{
    // Fields may still be set while the flag is off; they are then not shown.
    return IsInIndex ? PrintFieldsProperty::GetDisplayText() : QString();
}

TPrintPropertyGrouping::TPrintPropertyGrouping()
{
    // The nested list gets its name and the wider choice of fields once, here; Reset leaves both
    // alone.
    Fields.Name = u"Fields"_s;
    Fields.AllowHigherLevel = true;
}

void TPrintPropertyGrouping::Reset()
{
    Value = {};
    Fields.ClearFields();
}

void TPrintPropertyGrouping::SetOwner(TPrintConfigBaseObject *owner)
{
    // The nested list needs the owner as well, otherwise its display text would stay empty.
    TPrintProperty::SetOwner(owner);
    Fields.SetOwner(owner);
}

void TPrintPropertyGrouping::Assign(const TPrintProperty &source)
{
    Value = Same(source).Value;
    Fields.Assign(Same(source).Fields);
}

// Compares what has an effect. Two disabled groupings are equal whatever their separators, and one
// enabled and one disabled differ. With the limit off on both sides, a MaxNumValues of 10 against
// 5 makes no difference.
bool TPrintPropertyGrouping::IsEqual(const TPrintProperty &other) const
{
    const Options &value = Same(other).Value;
    if (!Value.Enabled || !value.Enabled)
        return Value.Enabled == value.Enabled;
    return Fields.IsEqual(Same(other).Fields) && Value.Separator == value.Separator &&
           Value.LimitNumValues == value.LimitNumValues &&
           (!Value.LimitNumValues ||
            (Value.MaxNumValues == value.MaxNumValues && Value.PlaceHolder == value.PlaceHolder));
}

void TPrintPropertyGrouping::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // Must come first: the reads below pass the current members as defaults, so without it values
    // from an earlier load would fill in for missing entries.
    Reset();
    Value.Enabled = config.ReadBool(key + "\\Enabled"_L1, false);
    // In quotes, so that blanks at its ends stay.
    QString separator = config.ReadString(key + "\\Separator"_L1, u'"' + Value.Separator + u'"');
    // Takes one quote off each end: a stored "; " in quotes gives a semicolon and a blank, and two
    // quotes alone give an empty separator. A single character is kept as it is, even if it is a
    // quote.
    if (separator.size() > 1) {
        if (separator.startsWith(u'"'))
            separator.remove(0, 1);
        if (separator.endsWith(u'"'))
            separator.chop(1);
    }
    Value.Separator = separator;
    Value.LimitNumValues = config.ReadBool(key + "\\LimitNumValues"_L1, false);
    Value.MaxNumValues = config.ReadInteger(key + "\\MaxNumValues"_L1, Value.MaxNumValues);
    Value.PlaceHolder = config.ReadString(key + "\\PlaceHolder"_L1, Value.PlaceHolder);
    Fields.LoadFromConfig(config, key + "\\Fields"_L1);
}

// Writes all options even when grouping is disabled, so that they are still there when it is
// enabled again.
void TPrintPropertyGrouping::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteBool(key + "\\Enabled"_L1, Value.Enabled);
    config.WriteString(key + "\\Separator"_L1, u'"' + Value.Separator + u'"');
    config.WriteBool(key + "\\LimitNumValues"_L1, Value.LimitNumValues);
    config.WriteInteger(key + "\\MaxNumValues"_L1, Value.MaxNumValues);
    config.WriteString(key + "\\PlaceHolder"_L1, Value.PlaceHolder);
    Fields.SaveToConfig(config, key + "\\Fields"_L1);
}

QString TPrintPropertyGrouping::GetDisplayText() const
{
    return Value.Enabled ? TranslateText(u"!!Ja"_s) + u' ' + Fields.GetDisplayText() : TranslateText(u"!!Nein"_s);
}

QString TPrintPropertyModuleFilterListElement::GetDisplayText() const
{
    // A function number beyond the list gives an empty name instead of failing.
    QString text = TranslateText(FunctionNames.value(FilterFunction));
    if (FilterFunction == OfPartsListType)
        text += " ("_L1 + Value + u')';
    // One column for each flag, x for set and a blank for not set, in the order of the loop. A
    // rule with default flags ends in " | | |x|x", since UseSubModulesForPageNo and HideChilds
    // start as true.
    QStringList marks;
    for (const bool isSet :
         {HideModule, ShowInDirectory, ShowInDirectoryIfValidChilds, UseSubModulesForPageNo, HideChilds})
        marks << (isSet ? u"x"_s : u" "_s);
    return text + u' ' + marks.join(u'|');
}

void TPrintPropertyModuleFilterList::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Filters.clear();
    // The names of the subkeys carry no meaning; the rules take the order in which ReadSubKeys
    // returns them. The defaults repeat those of the struct and have to be changed together with
    // them.
    for (const QString &name : config.ReadSubKeys(key + "\\Typen"_L1)) {
        const QString rule = key + "\\Typen\\"_L1 + name;
        Filters.push_back(
            {.FilterFunction = quint8(config.ReadInteger(rule + "\\FilterFunction"_L1, 0)),
             .Value = config.ReadString(rule + "\\Value"_L1),
             .ShowInDirectory = config.ReadBool(rule + "\\ShowInDirectory"_L1, false),
             .ShowInDirectoryIfValidChilds = config.ReadBool(rule + "\\ShowInDirectoryIfValidChilds"_L1, false),
             .UseSubModulesForPageNo = config.ReadBool(rule + "\\UseSubModulesForPageNo"_L1, true),
             .HideModule = config.ReadBool(rule + "\\HideModule"_L1, false),
             .HideChilds = config.ReadBool(rule + "\\HideChilds"_L1, true)});
    }
}

void TPrintPropertyModuleFilterList::SaveToConfig(TVakConfig &config, const QString &key) const
{
    // Old rules go first. If three were stored and two remain, No2 would otherwise survive and
    // come back with the next load.
    config.DeleteSubKeys(key + "\\Typen"_L1);
    for (size_t i = 0; i < Filters.size(); ++i) {
        const TPrintPropertyModuleFilterListElement &filter = Filters[i];
        const QString rule = key + "\\Typen\\No"_L1 + QString::number(i);
        config.WriteInteger(rule + "\\FilterFunction"_L1, filter.FilterFunction);
        config.WriteString(rule + "\\Value"_L1, filter.Value);
        config.WriteBool(rule + "\\ShowInDirectory"_L1, filter.ShowInDirectory);
        config.WriteBool(rule + "\\ShowInDirectoryIfValidChilds"_L1, filter.ShowInDirectoryIfValidChilds);
        config.WriteBool(rule + "\\UseSubModulesForPageNo"_L1, filter.UseSubModulesForPageNo);
        config.WriteBool(rule + "\\HideModule"_L1, filter.HideModule);
        config.WriteBool(rule + "\\HideChilds"_L1, filter.HideChilds);
    }
}

QString TPrintPropertyModuleFilterList::GetDisplayText() const
{
    QStringList texts;
    for (const TPrintPropertyModuleFilterListElement &filter : Filters)
        texts << filter.GetDisplayText();
    return texts.join(u"; "_s);
}

void TPrintPropertyPageDataFlow::LoadFromConfig(TVakConfig &config, const QString &key)
{
    DataFlow.DoNotPrintCondition = config.ReadString(key + "\\PageDoNotPrintCondition"_L1);
    DataFlow.DoOnlyPrintCondition = config.ReadString(key + "\\PageDoOnlyPrintCondition"_L1);
}

void TPrintPropertyPageDataFlow::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\PageDoNotPrintCondition"_L1, DataFlow.DoNotPrintCondition);
    config.WriteString(key + "\\PageDoOnlyPrintCondition"_L1, DataFlow.DoOnlyPrintCondition);
}

QString TPrintPropertyPageDataFlow::GetDisplayText() const
{
    QStringList texts;
    const auto add = [&](const QString &text, const QString &marker) {
        // An empty marker means that there is no such condition, and it adds no text. Without an
        // owner to give a caption, the marker itself is shown.
        if (!marker.isEmpty())
            texts << TranslateText(text) + u' ' + (GetOwner() ? GetOwner()->GetPageMarkerCaption(marker) : marker);
    };
    add(u"!!Bei dieser Bedingung die Seite nicht drucken:"_s, DataFlow.DoNotPrintCondition);
    add(u"!!Nur bei dieser Bedingung die Seite drucken:"_s, DataFlow.DoOnlyPrintCondition);
    return texts.join(u' ');
}

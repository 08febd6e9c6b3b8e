#include "print/data_text.h"

#include "base/translation.h"
#include "db/field_types.h"
#include "imaging/mixed_text.h"

bool TPrintPropertyTextDataField::IsPageNumber() const
{
    return Kind == fkFunction && (Value == "Page"_L1 || Value == "AllPages"_L1);
}

QString TPrintPropertyTextDataField::GetText(const QString &language) const
{
    return IsSingleLanguage() ? Value : ValueMulti.GetText(language);
}

QString TPrintPropertyTextDataField::GetDisplayText(TVakConfig &config) const
{
    switch (Kind) {
    case fkDatabaseField:
    case fkPartProperty:
        return u'[' + Value + (Language.isEmpty() ? QString() : u" (%1)"_s.arg(Language)) + u']';
    case fkFunction:
        return u'{' + GetPrintFunctionCaption(Value) + u'}';
    case fkControlFile:
        return u'<' + Value + u'>';
    case fkFixedText:
        return u'\'' + GetText(config.GetViewerLanguage()) +
               (UserLanguage > 0 ? u" (%1)"_s.arg(UserLanguage) : QString()) + u'\'';
    }
    return {};
}

bool TPrintPropertyTextDataField::IsEqual(const TPrintPropertyTextDataField &other) const
{
    return Value == other.Value && ValueMulti.Equals(other.ValueMulti) && Kind == other.Kind &&
           Language == other.Language && HigherLevel == other.HigherLevel;
}

void TPrintPropertyTextDataField::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Value = config.ReadString(key + "\\Value"_L1);
    config.ReadMultiSprache(key + "\\ValueMulti"_L1, ValueMulti);
    Kind = quint8(config.ReadInteger(key + "\\ValueTyp"_L1, 0));
    Language = config.ReadString(key + "\\Sprache"_L1);
    UserLanguage = config.ReadInteger(key + "\\UserLanguage"_L1, 0);
    HigherLevel = {.Active = config.ReadBool(key + "\\AusRootKnoten"_L1, false)};
    if (!HigherLevel.Active)
        return;
    const QString level = key + "\\UseHigherLevel"_L1;
    HigherLevel.LevelType = quint8(config.ReadInteger(level + "\\Type"_L1, 0));
    HigherLevel.LevelCount = config.ReadInteger(level + "\\EbenenNo"_L1, 1);
    HigherLevel.TypeName = config.ReadString(level + "\\TypeName"_L1);
    HigherLevel.TypeCorrection = config.ReadInteger(level + "\\TypeCorrection"_L1, 0);
}

void TPrintPropertyTextDataField::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\Value"_L1, Value);
    config.WriteMultiSprache(key + "\\ValueMulti"_L1, ValueMulti);
    config.WriteInteger(key + "\\ValueTyp"_L1, Kind);
    config.WriteString(key + "\\Sprache"_L1, Language);
    config.WriteInteger(key + "\\UserLanguage"_L1, UserLanguage);
    config.WriteBool(key + "\\AusRootKnoten"_L1, HigherLevel.Active);
    if (!HigherLevel.Active)
        return;
    const QString level = key + "\\UseHigherLevel"_L1;
    config.WriteInteger(level + "\\Type"_L1, HigherLevel.LevelType);
    config.WriteInteger(level + "\\EbenenNo"_L1, HigherLevel.LevelCount);
    config.WriteString(level + "\\TypeName"_L1, HigherLevel.TypeName);
    config.WriteInteger(level + "\\TypeCorrection"_L1, HigherLevel.TypeCorrection);
}

int PrintFieldList::GetLanguageCount() const
{
    int count = 0;
    for (const TPrintPropertyTextDataField &field : m_fields)
        count = std::max({count, field.Language.toInt(), field.UserLanguage});
    return count;
}

std::vector<TPrintPropertyTextDataField *> PrintFieldList::GetFields()
{
    std::vector<TPrintPropertyTextDataField *> fields;
    for (TPrintPropertyTextDataField &field : m_fields)
        fields.push_back(&field);
    return fields;
}

bool PrintFieldList::IsEqual(const PrintFieldList &other) const
{
    return std::ranges::equal(m_fields, other.m_fields, &TPrintPropertyTextDataField::IsEqual);
}

bool PrintFieldList::UsesField(const QString &name) const
{
    return std::ranges::any_of(m_fields, [&](const TPrintPropertyTextDataField &field) {
        return field.Kind == fkDatabaseField && field.Value == name;
    });
}

bool PrintFieldList::AllFieldsExist(TVakConfig &config) const
{
    const TRefVakDataBaseDescription description = config.GetDataBaseDescription();
    return std::ranges::all_of(m_fields, [&](const TPrintPropertyTextDataField &field) {
        return field.Kind != fkDatabaseField || IsBracketedName(field.Value) ||
               description->FindFieldByFullName(field.Value);
    });
}

QString PrintFieldList::GetDisplayText(TVakConfig &config) const
{
    QStringList texts;
    for (const TPrintPropertyTextDataField &field : m_fields)
        texts << field.GetDisplayText(config);
    return texts.join(u", "_s);
}

void PrintFieldList::LoadFields(TVakConfig &config, const QString &key)
{
    m_fields.clear();
    const QString fields = key + "\\Fields"_L1;
    for (const QString &name : config.ReadSubKeys(fields))
        m_fields.emplace_back().LoadFromConfig(config, fields + u'\\' + name);
}

void PrintFieldList::SaveFields(TVakConfig &config, const QString &key) const
{
    for (int i = 0; i < GetFieldCount(); ++i)
        m_fields[i].SaveToConfig(config, key + "\\Fields\\No"_L1 + QString::number(i + 1));
}

void TPrintPropertyTextData::Clear()
{
    Fields.ClearFields();
    FormatString.clear();
    FormatStringMulti.Clear();
    UserLanguage = -1;
}

bool TPrintPropertyTextData::IsFormatEmpty() const
{
    return IsSingleLanguage() ? FormatString.isEmpty() : FormatStringMulti.AllTextsEmpty();
}

quint8 TPrintPropertyTextData::GetAllowedFieldKinds() const
{
    return GetOwner() ? GetOwner()->GetInheritedSetting(*this) : 0;
}

QString TPrintPropertyTextData::GetText(const QStringList &languages, const QString &language) const
{
    TPrintDataObjectBase *data = GetOwner() ? GetOwner()->GetDataObject() : nullptr;
    QStringList values;
    for (int i = 0; i < Fields.GetFieldCount(); ++i) {
        const TPrintPropertyTextDataField &field = Fields.GetField(i);
        if (data && field.Kind == fkDatabaseField) {
            const qsizetype point = field.DataValue.FieldName.indexOf(u'.');
            const QString table = field.DataValue.FieldName.left(point);
            const QString name = field.DataValue.FieldName.mid(point + 1);
            TVisObject &vis = data->GetVisObject();
            values << vis.GetPrintText(table, name, vis.WithDecimalSign(table, name, field.DataValue.Text),
                                       data->GetLanguageCode(field.Language));
        } else {
            values << EscapeMixedStringText(field.DataValue.Text);
        }
    }
    return FormatText(values, languages, language);
}

QString TPrintPropertyTextData::FormatText(const QStringList &values, const QStringList &languages,
                                           const QString &language) const
{
    const bool fromRun = UserLanguage > 0 && UserLanguage <= languages.size();
    const QString format =
        IsSingleLanguage() ? FormatString : FormatStringMulti.GetText(fromRun ? languages[UserLanguage - 1] : language);
    if (format.isEmpty())
        return values.join(u' ');
    const QString escaped = EscapeMixedStringText(format);
    QString text;
    for (qsizetype i = 0; i < escaped.size(); ++i) {
        // The largest number that has a value counts: "%12" is the twelfth, or the first and a "2".
        qsizetype end = i + 1;
        int number = 0;
        qsizetype numberEnd = 0;
        while (escaped[i] == u'%' && end < escaped.size() && escaped[end] >= u'0' && escaped[end] <= u'9' &&
               end - i < 6) {
            const int read = QStringView(escaped).sliced(i + 1, end - i).toInt();
            ++end;
            if (read >= 1 && read <= values.size() && escaped[i + 1] != u'0') {
                number = read;
                numberEnd = end;
            }
        }
        if (number == 0) {
            text += escaped[i];
            continue;
        }
        text += values[number - 1];
        i = numberEnd - 1;
    }
    return text;
}

void TPrintPropertyTextData::Assign(const TPrintProperty &source)
{
    const TPrintPropertyTextData &other = Same(source);
    Tables = other.Tables;
    Fields = other.Fields;
    FormatString = other.FormatString;
    FormatStringMulti.Assign(other.FormatStringMulti);
    UserLanguage = other.UserLanguage;
}

bool TPrintPropertyTextData::IsEqual(const TPrintProperty &other) const
{
    const TPrintPropertyTextData &same = Same(other);
    return FormatString == same.FormatString && UserLanguage == same.UserLanguage &&
           FormatStringMulti.Equals(same.FormatStringMulti) && Fields.IsEqual(same.Fields);
}

bool TPrintPropertyTextData::IsDefault() const
{
    return FormatString.isEmpty() && Fields.GetFieldCount() == 0 && UserLanguage == 0;
}

void TPrintPropertyTextData::ValidateFields(TVakConfig &config)
{
    if (!Fields.AllFieldsExist(config))
        Clear();
}

void TPrintPropertyTextData::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Clear();
    const int oldType = config.ReadInteger(key + "\\ValueTyp"_L1, -1);
    if (oldType < 0) {
        FormatString = config.ReadStringList(key + "\\FormatString"_L1).join(u"\r\n"_s);
        config.ReadMultiSprache(key + "\\FormatStringMulti"_L1, FormatStringMulti);
        UserLanguage = config.ReadInteger(key + "\\UserLanguage"_L1, 0);
        Fields.LoadFields(config, key);
        return;
    }
    // An older form with a single value.
    constexpr quint8 kinds[] = {fkFixedText, fkDatabaseField, fkFunction, fkControlFile, fkFixedText, fkPartProperty};
    const QString value = config.ReadStringList(key + "\\Value"_L1).join(u"\r\n"_s);
    UserLanguage = 0;
    if (oldType == 0 || oldType >= int(std::size(kinds))) {
        FormatString = value;
        return;
    }
    TPrintPropertyTextDataField field;
    field.Kind = kinds[oldType];
    field.Value = value;
    field.Language = config.ReadString(key + "\\Sprache"_L1);
    field.HigherLevel.Active = config.ReadBool(key + "\\AusRootKnoten"_L1, false);
    Fields.AddField(field);
}

void TPrintPropertyTextData::SaveToConfig(TVakConfig &config, const QString &key) const
{
    if (!FormatString.isEmpty())
        config.WriteStringList(key + "\\FormatString"_L1, FormatString.split(u"\r\n"_s));
    if (!FormatStringMulti.AllTextsEmpty())
        config.WriteMultiSprache(key + "\\FormatStringMulti"_L1, FormatStringMulti);
    config.WriteInteger(key + "\\UserLanguage"_L1, UserLanguage);
    Fields.SaveFields(config, key);
}

QString TPrintPropertyTextData::GetDisplayText() const
{
    if (!GetOwner())
        return FormatString;
    TVakConfig &config = GetOwner()->GetConfig();
    QStringList values;
    for (int i = 0; i < Fields.GetFieldCount(); ++i)
        values << Fields.GetField(i).GetDisplayText(config);
    QString text = MixedStringToPlainText(FormatText(values, {}, config.GetViewerLanguage()));
    text.replace(u"\r\n"_s, u" "_s).replace(u'\t', u' ');
    if (!text.isEmpty() && UserLanguage > 0)
        text += u" (%1)"_s.arg(UserLanguage);
    return text;
}

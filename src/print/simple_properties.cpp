#include "print/simple_properties.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "print/page_engine.h"

namespace
{
const QStringList YesNo = {u"!!Nein"_s, u"!!Ja"_s};

QStringList Translated(QStringList texts)
{
    for (QString &text : texts)
        text = TranslateText(text);
    return texts;
}

// "1", or a word of that meaning in the languages that programs have written.
bool IsStoredTrue(QStringView text)
{
    return !text.isEmpty() && QStringView(u"1JTWXYjtwxy").contains(text.front());
}
} // namespace

void TPrintPropertyBool::Assign(const TPrintProperty &source)
{
    const auto &other = static_cast<const TPrintPropertyBool &>(source);
    Value = other.Value;
    DefaultValue = other.DefaultValue;
}

QString TPrintPropertyBool::GetDisplayText() const
{
    return TranslateText(YesNo[Value]);
}

QStringList TPrintPropertyBool::FillChoices() const
{
    return Translated(YesNo);
}

void TPrintPropertyBool::SetChoice(int index)
{
    if (index == 0 || index == 1)
        Value = index == 1;
}

void TPrintPropertyBoolWithParent::TakeInheritedValue()
{
    if (const TPrintProperty *above = FindInheritedProperty())
        Value = Same(*above).Value;
}

void TPrintPropertyBoolWithParent::ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue)
{
    if (!IsEqual(oldValue))
        return;
    const std::unique_ptr<TPrintProperty> before = CreateCopy();
    Value = Same(newValue).Value;
    PropagateToChildren(*before);
}

void TPrintPropertyInteger::Assign(const TPrintProperty &source)
{
    const auto &other = static_cast<const TPrintPropertyInteger &>(source);
    Value = other.Value;
    DefaultValue = other.DefaultValue;
}

QString TPrintPropertyDimension::GetDisplayText() const
{
    return ToLocaleDecimalText(FloatToTextDot(ToDisplayUnit(GetMassSystem(), Value)));
}

void PrintChoiceProperty::Assign(const TPrintProperty &source)
{
    Value = static_cast<const PrintChoiceProperty &>(source).Value;
}

bool PrintChoiceProperty::IsEqual(const TPrintProperty &other) const
{
    return Value == static_cast<const PrintChoiceProperty &>(other).Value;
}

void PrintChoiceProperty::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Value = quint8(config.ReadInteger(key, Value));
}

QString PrintChoiceProperty::GetDisplayText() const
{
    return Value < GetChoices().size() ? TranslateText(GetChoices()[Value]) : u"   "_s;
}

QStringList PrintChoiceProperty::FillChoices() const
{
    return Translated(GetChoices());
}

const QStringList TPrintPropertyMassSystem::Choices = {GetUnitName(msCentimetres), GetUnitName(msInches)};
const QStringList TPrintPropertySatz::Choices = {u"!!Vorder- und Rückseiten"_s, u"!!Rückseiten"_s, u"!!Vorderseiten"_s};
const QStringList TPrintPropertyAutoA3Old::Choices = {u"!!bei allen Zeichnungen"_s, u"!!bei A4 Zeichnungen"_s,
                                                      u"!!bei A3 Zeichnungen"_s};
const QStringList TPrintPropertyStkPageType::Choices = {
    u"!!normale Seite"_s, u"!!Zeichnungsseite"_s, u"!!Stücklistenseite"_s,
    u"!!Startseite"_s,    u"!!Endseite"_s,        u"!!Seite mit Zeichnungen und Stücklisten"_s};
const QStringList TPrintPropertyBandDataControl::Choices = {u"!!keine Einschränkungen"_s, u"!!Daten anliegen"_s,
                                                            u"!!am Anfang der Liste"_s,
                                                            u"!!das Listenende erreicht ist"_s};
const QStringList TPrintPropertyPageAtEnd::Choices = {u"!!Normal"_s, u"!!Seite am Ende des Drucks anfügen"_s,
                                                      u"!!Seite am Ende des Drucks anfügen und Füllseite einfügen"_s};
const QStringList TPrintPropertyPageNotPrintAsEndPage::Choices = {
    u"!!Normal"_s, u"!!Nicht als Rückseite drucken, wenn nach der Seite keine Daten mehr anliegen"_s,
    u"!!Nicht als Vorderseite drucken, wenn nach der Seite keine Daten mehr anliegen"_s};
const QStringList TPrintPropertyGalleryDirection::Choices = {u"!!Links nach Rechts"_s, u"!!Oben nach Unten"_s};

void TPrintPropertyColor::LoadFromConfig(TVakConfig &config, const QString &key)
{
    const QStringList parts = config.ReadString(key).split(u',');
    if (parts.size() < 2)
        return;
    Value.Transparent = IsStoredTrue(parts[0]);
    if (qint32 color; TryTextToInteger(parts[1], color))
        Value.Color = color;
}

void TPrintPropertyColor::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key, BoolToDigitText(Value.Transparent) + u',' + QString::number(Value.Color));
}

QString TPrintPropertyColor::GetDisplayText() const
{
    if (Value.Transparent)
        return TranslateText(u"!!Transparent"_s);
    const QRgb color = ToPrintColor(Value.Color);
    return TranslateText(u"!!Farbe:"_s) + u" R:%1 G:%2 B:%3"_s.arg(qRed(color)).arg(qGreen(color)).arg(qBlue(color));
}

void TPrintPropertyFillChar::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Value.Active = config.ReadBool(key + "\\Active"_L1, false);
    Value.FillText = config.ReadString(key + "\\Zeichen"_L1, u"."_s);
    Value.Spacing = config.ReadFloat(key + "\\Space"_L1, 15);
}

void TPrintPropertyFillChar::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteBool(key + "\\Active"_L1, Value.Active);
    config.WriteString(key + "\\Zeichen"_L1, Value.FillText);
    config.WriteFloat(key + "\\Space"_L1, Value.Spacing);
}

QString TPrintPropertyFillChar::GetDisplayText() const
{
    return TranslateText(Value.Active ? u"!!eingeschaltet"_s : u"!!ausgeschaltet"_s);
}

void TPrintPropertyBroschuerendruck::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Value.Active = config.ReadBool(key + "\\Active"_L1, false);
    Value.PagesFollows = config.ReadInteger(key + "\\PagesFollows"_L1, 0);
}

void TPrintPropertyBroschuerendruck::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteBool(key + "\\Active"_L1, Value.Active);
    config.WriteInteger(key + "\\PagesFollows"_L1, Value.PagesFollows);
}

QString TPrintPropertyBroschuerendruck::GetDisplayText() const
{
    const QString yesNo = TranslateText(YesNo[Value.Active]);
    return Value.Active ? yesNo + u' ' + TranslateText(u"!!Folgeseiten"_s) + u':' + QString::number(Value.PagesFollows)
                        : yesNo;
}

void TPrintPropertyPageCounter::LoadFromConfig(TVakConfig &config, const QString &key)
{
    const QList<double> numbers = SplitStoredNumbers(config.ReadString(key));
    if (numbers.size() > 0)
        Value.NumberStyle = quint8(numbers[0]);
    if (numbers.size() > 1)
        Value.Restart = numbers[1] == 1;
    if (numbers.size() > 2)
        Value.StartNumber = int(numbers[2]);
}

void TPrintPropertyPageCounter::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key, u"%1;%2;%3"_s.arg(Value.NumberStyle).arg(int(Value.Restart)).arg(Value.StartNumber));
}

QString TPrintPropertyPageCounter::GetDisplayText() const
{
    const QString style = TranslateText(PrintCounterStyleNames.value(Value.NumberStyle));
    return Value.Restart ? style + u" , "_s + TranslateText(u"!!beginnt neu"_s) : style;
}

void TPrintPropertySetup::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Value.PrinterName = config.ReadString(key + "\\Name"_L1);
    Value.DeviceModeB64 = config.ReadString(key + "\\DataB64"_L1, u" "_s);
}

void TPrintPropertySetup::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\Name"_L1, Value.PrinterName);
    config.WriteString(key + "\\DataB64"_L1, Value.DeviceModeB64);
}

void TPrintPropertyGraphic::Assign(const TPrintProperty &source)
{
    const TPrintPropertyGraphic &other = Same(source);
    SourceType = other.SourceType;
    FileName = other.FileName;
    Files.Assign(other.Files);
    UserLanguage = other.UserLanguage;
    FileFilter = other.FileFilter;
}

bool TPrintPropertyGraphic::IsEqual(const TPrintProperty &other) const
{
    const TPrintPropertyGraphic &same = Same(other);
    return SourceType == same.SourceType && FileName == same.FileName && Files.Equals(same.Files) &&
           UserLanguage == same.UserLanguage && FileFilter == same.FileFilter;
}

void TPrintPropertyGraphic::LoadFromConfig(TVakConfig &config, const QString &key)
{
    SourceType = config.ReadBool(key + "\\Steuerdatei"_L1, false) ? FromControlFile : FromFile;
    SourceType = quint8(config.ReadInteger(key + "\\SourceTyp"_L1, SourceType));
    if (SourceType == FromControlFile)
        FileName = config.ReadString(key + "\\File"_L1);
    else if (SourceType == FromPlugin)
        FileName = config.ReadString(key + "\\ApiValue"_L1);
    if (SourceType != FromFile)
        return;
    UserLanguage = config.ReadInteger(key + "\\UserLanguage"_L1, 0);
    if (IsSingleFile()) {
        // An older form has the name at the key itself.
        FileName = config.ReadFileName(key + "\\File"_L1, config.ReadFileName(key));
        return;
    }
    Files.Clear();
    for (const QString &language : config.ReadSubKeys(key + "\\Files"_L1))
        Files.SetText(language, config.ReadFileName(key + "\\Files\\"_L1 + language));
}

void TPrintPropertyGraphic::SaveToConfig(TVakConfig &config, const QString &key) const
{
    if (SourceType == FromControlFile) {
        config.WriteString(key + "\\File"_L1, FileName);
    } else if (SourceType == FromPlugin) {
        config.WriteString(key + "\\ApiValue"_L1, FileName);
    } else if (SourceType == FromFile) {
        config.WriteInteger(key + "\\UserLanguage"_L1, UserLanguage);
        if (IsSingleFile()) {
            config.WriteFileName(key + "\\File"_L1, FileName);
        } else {
            config.DeleteSubKeys(key + "\\Files"_L1);
            for (const QString &language : Files.GetLanguages())
                config.WriteFileName(key + "\\Files\\"_L1 + language, Files.GetText(language));
        }
    }
    config.WriteInteger(key + "\\SourceTyp"_L1, SourceType);
}

QString TPrintPropertyGraphic::GetDisplayText() const
{
    if (SourceType == FromMainAssembly)
        return TranslateText(u"!!Zeichnung der Hauptbaugruppe"_s);
    if (SourceType != FromFile)
        return FileName;
    if (IsSingleFile() || !GetOwner())
        return PathMap::ToNative(FileName);
    const QString language = GetOwner()->GetConfig().GetViewerLanguage();
    return u'(' + language + u") "_s + PathMap::ToNative(Files.GetText(language));
}

void TPrintPropertyGraphic::ProcessFileReferences(const PrintFileCallback &callback)
{
    if (SourceType != FromFile)
        return;
    if (IsSingleFile()) {
        callback(FileName, *this);
        return;
    }
    for (const QString &language : Files.GetLanguages()) {
        QString fileName = Files.GetText(language);
        callback(fileName, *this);
        Files.SetText(language, fileName);
    }
}

QString TPrintPropertyFlagOption::GetFlagText() const
{
    return Value == 0 ? QString() : u"[ROT %1]"_s.arg(Value * 900);
}

void TPrintPropertyFlagOption::LoadFromConfig(TVakConfig &config, const QString &key)
{
    QString text = config.ReadString(key);
    if (text.endsWith(u';'))
        text.chop(1);
    if (qint32 rotation; TryTextToInteger(text, rotation) && rotation >= 0 && rotation <= 3)
        Value = quint8(rotation);
}

void TPrintPropertyFlagOption::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key, QString::number(Value) + u';');
}

QString TPrintPropertyFlagOption::GetDisplayText() const
{
    return Value == 0 ? QString() : TranslateText(u"!!Drehung"_s) + u" %1°"_s.arg(Value * 90);
}

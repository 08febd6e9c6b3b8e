/*
 * Keeps the font of a printed text, finds the family that is really printed, and loads, saves and
 * describes it. The wanted name is stored even when the font is not installed; GetFamily replaces
 * it only on use. The list of installed fonts and the default font are each determined once and
 * then shared. When the font of an object above changes, ApplyParentChange takes over the parts
 * that still agreed with it and passes the change on to the children.
 */
#include "print/font_property.h"

#include "base/number_date_text.h"
#include "base/system_environment.h"
#include "base/translation.h"

namespace
{
bool IsInstalledFont(const QString &name)
{
    // Filled on the first call and kept, so a font installed later is not noticed before a
    // restart. Upper case on both sides makes the comparison ignore case.
    static const QSet<QString> installed = [] {
        QSet<QString> names;
        for (const QString &font : FillFontNameList())
            names << UpperCaseText(font);
        return names;
    }();
    return installed.contains(UpperCaseText(name));
}
} // namespace

QString GetDefaultTextFontName()
{
    static const QString name = [] {
        for (const QString &font : {u"Segoe UI"_s, u"Tahoma"_s, u"Arial Unicode MS"_s}) {
            if (IsInstalledFont(font))
                return font;
        }
        // The last resort is returned without checking that it is installed.
        return u"Arial"_s;
    }();
    return name;
}

QString TCVPrintFont::GetFamily() const
{
    if (UseSystemFont)
        return GetDefaultTextFontName();
    return IsInstalledFont(Name) ? Name : u"Arial"_s;
}

bool TCVPrintFont::IsEqual(const TCVPrintFont &other) const
{
    // With the system font the name has no effect on the print, so two such fonts are equal even
    // if they store different names.
    return UseSystemFont == other.UseSystemFont && (UseSystemFont || Name == other.Name) && Color == other.Color &&
           Size == other.Size && Style == other.Style;
}

void TPrintPropertyFont::Assign(const TPrintProperty &source)
{
    PrintFont = Same(source).PrintFont;
    RowHeight = Same(source).RowHeight;
}

bool TPrintPropertyFont::IsEqual(const TPrintProperty &other) const
{
    return PrintFont.IsEqual(Same(other).PrintFont) && RowHeight == Same(other).RowHeight;
}

void TPrintPropertyFont::LoadFromConfig(TVakConfig &config, const QString &key)
{
    const QString font = key + "\\TFont"_L1;
    // Without a stored font everything keeps its present value, the row height included.
    if (config.ReadSubKeys(font).isEmpty())
        return;
    TryTextToColor(config.ReadString(font + "\\Color"_L1, u"clBlack"_s), PrintFont.Color);
    PrintFont.UseSystemFont = config.ReadBool(font + "\\UseSystemFont"_L1, false);
    PrintFont.Name = config.ReadString(font + "\\Name"_L1, u"Arial"_s);
    if (PrintFont.Name.startsWith(u'@')) // written upwards
        PrintFont.Name.remove(0, 1);
    PrintFont.Size = config.ReadInteger(font + "\\Size"_L1, 8);
    // Keeps the four known style bits; a stored 19 becomes 3, bold and italic.
    PrintFont.Style = quint8(config.ReadInteger(font + "\\Style"_L1, 0) & 0xF);
    // Stored beside the TFont key and not below it, as SaveToConfig writes it.
    RowHeight = config.ReadFloat(key + "\\RowHeight"_L1, RowHeight);
}

void TPrintPropertyFont::SaveToConfig(TVakConfig &config, const QString &key) const
{
    const QString font = key + "\\TFont"_L1;
    config.WriteString(font + "\\Color"_L1, ColorToText(PrintFont.Color));
    config.WriteBool(font + "\\UseSystemFont"_L1, PrintFont.UseSystemFont);
    config.WriteString(font + "\\Name"_L1, PrintFont.Name);
    config.WriteInteger(font + "\\Size"_L1, PrintFont.Size);
    config.WriteInteger(font + "\\Style"_L1, PrintFont.Style);
    config.WriteFloat(key + "\\RowHeight"_L1, RowHeight);
}

QString TPrintPropertyFont::GetDisplayText() const
{
    QStringList styles;
    for (int i = 0; i < PrintFontStyleNames.size(); ++i) {
        // The shift binds tighter than the &, so this tests bit i: style 5 gives the names at 0
        // and 2.
        if (PrintFont.Style & 1 << i)
            styles << TranslateText(PrintFontStyleNames[i]);
    }
    if (styles.isEmpty())
        styles << TranslateText(u"!!Normal"_s);
    QString text = (PrintFont.UseSystemFont ? u"---"_s : PrintFont.Name) + u"  "_s + QString::number(PrintFont.Size) +
                   u"  "_s + styles.join(u'+');
    if (RowHeight != 1)
        text += u" (%1)"_s.arg(ToLocaleDecimalText(FloatToTextDot(RowHeight)));
    return text;
}

void TPrintPropertyFont::ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue)
{
    const TCVPrintFont &newFont = Same(newValue).PrintFont;
    const TCVPrintFont &oldFont = Same(oldValue).PrintFont;
    // The children compare themselves with the state before the change, so it has to be copied
    // before anything is altered.
    const std::unique_ptr<TPrintProperty> before = CreateCopy();
    if (PrintFont.IsEqual(oldFont)) {
        PrintFont = newFont;
    } else {
        // Each part follows on its own if it was the same as above. If Arial 8 above becomes
        // Tahoma 9, an Arial 10 here becomes Tahoma 10. Names are compared only when neither font
        // is the system font, because otherwise they do not show what is printed.
        if (!PrintFont.UseSystemFont && !oldFont.UseSystemFont && PrintFont.Name == oldFont.Name)
            PrintFont.Name = newFont.Name;
        if (PrintFont.Color == oldFont.Color)
            PrintFont.Color = newFont.Color;
        if (PrintFont.Size == oldFont.Size)
            PrintFont.Size = newFont.Size;
        if (PrintFont.Style == oldFont.Style)
            PrintFont.Style = newFont.Style;
    }
    if (RowHeight == Same(oldValue).RowHeight)
        RowHeight = Same(newValue).RowHeight;
    PropagateToChildren(*before);
}

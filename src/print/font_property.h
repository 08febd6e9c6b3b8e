#pragma once

#include "base/font_data.h"
#include "print/print_property.h"

// The font family that texts have when nobody chose one.
QString GetDefaultTextFontName();

// A font as configurations keep it.
struct TCVPrintFont {
    enum : quint8 { Bold = 1, Italic = 2, Underline = 4, StrikeOut = 8 };

    TColor Color = clBlack;
    int Size = 8;                            // points
    QString Name = GetDefaultTextFontName(); // stays when it is not installed
    quint8 Style = 0;
    bool UseSystemFont = false; // the default font in place of Name

    // The family that is printed: one that is not installed becomes Arial.
    QString GetFamily() const;
    bool IsEqual(const TCVPrintFont &other) const;
};

// Inherited from the object above, and following its changes.
class TPrintPropertyFont : public PrintPropertyOf<TPrintPropertyFont, InheritedPrintProperty>
{
public:
    TCVPrintFont PrintFont;
    double RowHeight = 1; // 1: single spacing

    QString GetClassName() const override { return u"TPrintPropertyFont"_s; }
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
    void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) override;
};

// For headings, when it is active.
class TPrintPropertyFontHeadline : public PrintActiveProperty<TPrintPropertyFontHeadline, TPrintPropertyFont>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyFontHeadline"_s; }
};

#pragma once

#include "db/model/multi_language_text.h"
#include "print/print_property.h"

// A box for one character, with the widths of its lines in tenths of a millimetre; 0: no line.
struct TPrintPropertyFormularFieldElement {
    int LineLeft = 1;
    int LineRight = 1;
    int LineTop = 0;
    int LineBottom = 1;

    bool operator==(const TPrintPropertyFormularFieldElement &) const = default;
};

// The boxes of a text that looks as on a form to be filled in by hand, from left to right.
class TPrintPropertyFormularFieldStyle : public PrintMembersProperty<TPrintPropertyFormularFieldStyle>
{
public:
    static constexpr double DefaultWidth = 50;
    static constexpr double DefaultHeight = 80;

    std::vector<TPrintPropertyFormularFieldElement> Fields = {{}}; // never empty
    double Width = DefaultWidth;                                   // of one box
    double Height = DefaultHeight;

    QString GetClassName() const override { return u"TPrintPropertyFormularFieldStyle"_s; }
    static auto Values(auto &property) { return std::tie(property.Fields, property.Width, property.Height); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// A setting that the customer's own code adds to configurations. That code shows it, edits it and applies it; here it
// is only kept. Without that code it stays as it is.
class TPrintPropertyPlugin : public PrintPropertyOf<TPrintPropertyPlugin>
{
public:
    TVakMemoryConfig Settings; // by their keys below that of the property

    void BeforePrint(const QString &data);
    void AfterPrint(const QString &data);

    QString GetClassName() const override { return u"TPrintPropertyPlugin"_s; }
    void Assign(const TPrintProperty &source) override { Settings = Same(source).Settings; }
    bool IsEqual(const TPrintProperty &other) const override;
    bool IsDefault() const override { return Settings.IsEmpty(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
    bool DoEdit(QPoint screenPoint) override;
};

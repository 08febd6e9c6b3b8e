#pragma once

#include "print/simple_properties.h"

// Where and how large something is printed. Lengths are tenths of a millimetre.

class TPrintPropertyFrame : public PrintPropertyOf<TPrintPropertyFrame>
{
public:
    TPrintFrame Frame;

    QString GetClassName() const override { return u"TPrintPropertyFrame"_s; }
    void Assign(const TPrintProperty &source) override { Frame = Same(source).Frame; }
    bool IsEqual(const TPrintProperty &other) const override { return Frame.Equals(Same(other).Frame); }
    bool IsDefault() const override { return Frame.Equals({}); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

class TPrintPropertyPosition : public PrintPropertyOf<TPrintPropertyPosition>
{
public:
    TPrintPosition Position;

    QString GetClassName() const override { return u"TPrintPropertyPosition"_s; }
    void Assign(const TPrintProperty &source) override { Position = Same(source).Position; }
    bool IsEqual(const TPrintProperty &other) const override { return Position.Equals(Same(other).Position); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

class TPrintPropertyOffset : public PrintMembersProperty<TPrintPropertyOffset, InheritedPrintProperty>
{
public:
    TPrintOffset Offset;

    QString GetClassName() const override { return u"TPrintPropertyOffset"_s; }
    static auto Values(auto &property) { return std::tie(property.Offset); }
    bool IsDefault() const override { return false; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
    void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) override;
};

// Where a text lies in its box, row by row from the top left, and the free space inside the box.
class TPrintPropertyAlign : public PrintMembersProperty<TPrintPropertyAlign>
{
public:
    quint8 Alignment = 0; // see PrintPlacementNames
    QMarginsF Margins;

    bool HasMargins() const;
    quint8 GetHorizontalAlign() const; // 0 left, 1 right, 2 centred
    quint8 GetVerticalAlign() const;   // 0 top, 1 bottom, 2 middle

    QString GetClassName() const override { return u"TPrintPropertyAlign"_s; }
    static auto Values(auto &property) { return std::tie(property.Alignment, property.Margins); }
    bool IsDefault() const override { return Alignment == 0 && Margins.isNull(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

class TPrintPropertyPageSize : public PrintMembersProperty<TPrintPropertyPageSize, InheritedPrintProperty>
{
public:
    TPageSizeValue PageSize;

    QString GetClassName() const override { return u"TPrintPropertyPageSize"_s; }
    static auto Values(auto &property) { return std::tie(property.PageSize); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
    void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) override;
};

// The page is printed for drawings larger than the first and at most as large as the second size; 0: no limit.
class TPrintPropertyAutoPageSize : public PrintMembersProperty<TPrintPropertyAutoPageSize>
{
public:
    // The longer sides by code, from DIN A4 on.
    static constexpr int Lengths[] = {0, 2970, 4200, 5940, 8410, 11890, 16820, 23780};
    static const QStringList Names;

    quint8 FromSize = 0;
    quint8 ToSize = 0;
    bool KeyWasMissing = false; // when it was loaded

    QString GetClassName() const override { return u"TPrintPropertyAutoPageSize"_s; }
    static auto Values(auto &property) { return std::tie(property.FromSize, property.ToSize); }
    bool IsDefault() const override { return FromSize == 0 && ToSize == 0; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// Puts the inner margins of a box and the lines of its frame off.
QRectF ApplyInnerMargins(const QRectF &rect, const TPrintFrame &frame, const TPrintPropertyAlign &align);

#pragma once

#include "print/simple_properties.h"

// Whether an assembly with several drawings is printed sheet by sheet, each with the entries that belong to it.
struct TUseImageIndexValue {
    enum : quint8 { AsPartsListType = 0, BySheetIndex = 1, ByPosition = 2 };

    bool Enabled = false;
    quint8 Typ = AsPartsListType;
    QString Field; // that holds the numbers of the sheets, or the position

    bool operator==(const TUseImageIndexValue &other) const;
};

class TPrintPropertyUseImageIndex : public PrintValueProperty<TPrintPropertyUseImageIndex, TUseImageIndexValue>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyUseImageIndex"_s; }
    bool IsDefault() const override { return !Value.Enabled; }
    void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

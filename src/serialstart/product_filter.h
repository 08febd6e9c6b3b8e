#pragma once

#include "db/record_filter.h"
#include "ui/config_list_editor.h"

// When a machine is chosen without its serial number, fields of its row in U_PRODUCTS set criteria of the record
// filter. This is the list that says which field sets which.

class TFilterConfiguration : public TConfigItem
{
public:
    QString DatabaseField;
    QString FilterName;
    QString Separator; // of several values in the field; empty: there is only one

    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetCellText(int column, const QString &language) const override;
    void Assign(const TConfigItem &source) override;
};

class TFilterConfigurationList : public TConfigList
{
public:
    // Texts, memos and Booleans: the types of field, and the criteria for them, that can be chosen.
    static constexpr quint16 TypeMask = 1 << dtString | 1 << dtMemo | 1 << dtBoolean;

    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    bool EditItem(TConfigItem &item, TVakForm &owner) override;

    // A field that the record lacks clears the values of its criterion.
    void ApplyRecord(TVakFilter &filter, const TVakRecord &record) const;
    const TVakFilter &GetFilter() const { return m_filter; }

protected:
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<TFilterConfiguration>(); }

private:
    TVakFilter m_filter; // for the captions
};

// Replaces the criterion's values and makes it active. Without a value it only loses its values.
void SetFilterValues(TVakFilter &filter, const QString &name, const QString &value, const QString &separator);

// Lets the user choose a criterion that fits the types of field. False, and the name stays, when the user cancels.
bool SelectFilterDialog(const TVakFilter &filter, quint16 typeMask, const QString &language, QString &name);

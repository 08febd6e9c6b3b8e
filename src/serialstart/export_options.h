#pragma once

#include "ui/vak_form.h"

class DropDownList;
class QButtonGroup;
class QGroupBox;
class QLabel;
class QListWidget;
class QToolButton;

// How an exported catalogue starts: with which kind of selection, filter and configuration. What there is nothing to
// choose for is not shown. It is shown inside another form, which adds the start types and then loads the options.
class TFormDlgExportStartOpt : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormDlgExportStartOpt(QObject *owner = nullptr);

    std::function<void()> OnStartTypChange;
    std::function<void()> OnFilterChange;
    // In place of the author's own filter, which is the one that is edited otherwise.
    std::function<void()> OnEditFilter;
    std::function<void()> OnConfigChange; // another variant was chosen

    void AddStartTyp(const QString &caption);
    // -1 when none is chosen. An index outside the types is ignored.
    int GetStartTyp() const;
    void SetStartTyp(int index);
    void SetStartTypEnabled(int index, bool enabled);
    void SetStartTypesVisible(bool visible);

    // Again for another kind of export: the key holds its settings. Only a medium for tablets and others alike, with
    // its viewers, can have a configuration of its own for tablets.
    void LoadOptions(const QString &exportKey, bool offersTabletVariant);
    void RefreshFilterState();
    void SetFilterCaption(const QString &caption); // marked
    bool HasOptions() const;

    // A variant of the configuration; empty for the standard one, which is also selected for an unknown name.
    QString GetSelectedVariant() const;
    void SelectVariant(const QString &name);
    // Empty when tablets get the same configuration.
    QString GetTabletVariant() const;
    void SaveTabletVariant();

private:
    void UpdateStartTypes();
    void EditFilter();

    QGroupBox *const m_startTypes;
    QButtonGroup *const m_startButtons;
    QGroupBox *const m_filter;
    QLabel *const m_filterState;
    QToolButton *const m_editFilter;
    QGroupBox *const m_configs;
    QListWidget *const m_configList;
    QGroupBox *const m_tablet;
    DropDownList *const m_tabletVariant;
    QString m_exportKey;
    bool m_showStartTypes = true;
    bool m_isLoading = false;
};

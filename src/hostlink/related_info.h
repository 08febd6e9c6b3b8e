#pragma once

#include "ui/vak_form.h"

// Panels with what is known about the selection, beside parts lists and drawings. The library registers kinds of
// panels; the host, or a form, makes panels of them, tells them what is selected and shows their forms.

class TRelatedInfoBase;

class TRelatedInfoBaseForm : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;

    // A link in the form has led somewhere else.
    virtual void NotifyHostContainer() {}
    virtual void LoadFromPanel(TRelatedInfoBase &panel) {}
    virtual void SaveToPanel(TRelatedInfoBase &panel) {}

    // In the program's own view, where it has one.
    void ShowDocument(const QString &language, const VersionedKey &document, const QString &page);
};

// Tells the related-information form that the component belongs to, if there is one.
void NotifyOwningRelatedInfoForm(QObject *component);

class TRelatedInfoBase : public QObject
{
    Q_OBJECT

public:
    using FormClass = TRelatedInfoBaseForm *(*)(QObject *owner);

    explicit TRelatedInfoBase(QObject *owner) : QObject(owner) {}

    // Those of the form that owns the panel. Raise CVException when there is none.
    virtual TVakDbs &GetDbs();
    virtual TVakConfig &GetConfig();

    // Named values of the host or the panel; false when there is none.
    virtual bool GetValue(const QString &name, QString &value) const;
    virtual void SetValue(const QString &name, const QString &value) { m_values.insert(name, value); }
    // Whether and where the panel is shown. An empty key keeps nothing, but the form still stores its state.
    virtual void SaveSettings(const QString &key);
    virtual void LoadSettings(const QString &key);
    QString GetSettingsKey() const { return m_settingsKey; }
    bool GetVisibleFlag(RelatedInfoPlace place) const { return m_visible[place]; }
    void SetVisibleFlag(RelatedInfoPlace place, bool visible) { m_visible[place] = visible; }

    // What is selected. Each replaces all of it, but for the root module.
    void SetPartsListData(const TRelInfoData &data);
    void SetImageData(const QString &text1, const QString &text2);
    void SetDokuData(const std::array<QString, 7> &texts, const QString &text8);
    void ClearData();
    TRelInfoData data;

    virtual void FilterChanged();
    virtual bool HasContent() { return true; }
    virtual bool HasContentEx() { return HasContent(); }
    virtual QSize GetPreferredSize() { return {0, 0}; } // 0: as the host likes
    virtual bool CanOrder() const;
    virtual void HostCommand(int command) {}

    // The forms are made when they are needed first, by these classes; null where there is none.
    virtual int ShowModal();
    TRelatedInfoBaseForm *CreatePanelForm();
    TRelatedInfoBaseForm *CreateDetailForm();
    FormClass PanelFormClass = nullptr;
    FormClass DetailFormClass = nullptr;

protected:
    QPointer<TRelatedInfoBaseForm> PanelForm;
    QPointer<TRelatedInfoBaseForm> DetailForm;
    void SetSettingsKey(const QString &key) { m_settingsKey = key; }

private:
    QHash<QString, QString> m_values;
    QString m_settingsKey;
    std::array<bool, 5> m_visible = {}; // by RelatedInfoPlace
};

// Whether the selection lies on the sub-assembly itself and not on a part of it.
bool SelectionEndsAtSubAssembly(const TRelatedInfoBase &panel);

// A kind of panel.
struct TRelatedInfoEntry {
    using PanelClassFunction = TRelatedInfoBase *(*)(QObject *owner);

    QString SectionKey; // "DATABASE\RelatedInfo\Stueckliste"
    QString BaseKey;    // of its settings
    TRelatedInfoEntryOptions Options;
    QString DisplayText; // marked
    PanelClassFunction PanelClass = nullptr;
    TRelatedInfoBase::FormClass PanelFormClass = nullptr;
    int DefMinWidth = 0; // in pixels, as the sizes below
    int DefMinHeight = 0;
    int DefPercentWidth = -1; // of the window with tree and drawing; outside 1 to 100: not given
    int DefPercentHeight = -1;
    int ActWidth = -1; // -1: the smallest size
    int ActHeight = -1;
    double LowerBound = 0;
    double UpperBound = 2147483647;
    int Discriminator1 = -1;
    int Discriminator2 = -1;
};

// Replaces the entry with the same section, class and discriminators. To be called at start.
void RegisterRelatedInfoEntry(const TRelatedInfoEntry &entry);
int RelatedInfoEntryCount();
const TRelatedInfoEntry &GetRelatedInfoEntry(int index); // raises EListError
// The first of the section with these options that is to be shown in the place that they name.
const TRelatedInfoEntry *FindVisibleRelatedInfoEntry(TVakConfig &config, const QString &sectionKey,
                                                     TRelatedInfoEntryOptions options);
bool IsRelatedInfoEntryVisible(TVakConfig &config, const TRelatedInfoEntry &entry, TRelatedInfoEntryOptions place);
// The panel of parts lists follows the size of the host's window with tree and drawing.
void FitRelatedInfoToWindow(TVakConfig &config, const QSize &window);

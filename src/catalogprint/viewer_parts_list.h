#pragma once

#include "catalogprint/single_layout.h"

class TPrintDataObjectStkListeViewerSection;

// How the viewer prints the parts list on its screen: sections that are always printed, and one for each type of parts
// list.
class TPrintConfigStkListe : public SinglePrintLayout
{
public:
    // The last section for the type, else the first one of all; null when there is none.
    TPrintDataObjectStkListeViewerSection *FindViewerSection(const QString &type) const;

    QString GetClassName() const override { return u"TPrintConfigStkListe"_s; }
    QString GetConfigKey() const override { return u"VIEWER\\Print\\Stueckliste"_s; }
    QString GetTypeCaption() const override { return u"!!Stückliste"_s; }
    bool AcceptsChildClass(const QString &registeredName) const override;
    int GetConfigKind() const override { return 1; }
    bool AllowsPartPropertyFields() const override { return true; }
    bool GetDataTextOption() const override { return true; }
    quint8 GetDataKind() const override { return 1; }
    QString EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                              int level) override;
    void GetPageMarkerNames(QStringList &names) const override;
    QString GetPageMarkerCaption(const QString &name) const override;
};

// The pages for one type of parts list.
class TPrintDataObjectStkListeViewerSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintDataObjectStkListeViewerSection"_s; }
    QString GetTypeCaption() const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    int GetInheritedValue() const override { return 5; }

    TPrintPropertyString *EbenenTyp = nullptr;
    TPrintPropertySort *StuecklistenSort = nullptr; // without fields: as the type says

protected:
    void CreateProperties() override;
};

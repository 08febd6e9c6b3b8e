#pragma once

#include "catalogprint/catalogue_data.h"
#include "catalogprint/sheet_matching.h"
#include "print/print_tree.h"

// How the pages of an assembly with several drawings follow each other.
class TPrintPropertyStkSortTyp : public PrintPropertyOf<TPrintPropertyStkSortTyp, PrintChoiceProperty>
{
public:
    enum { InSequence, Repeated };
    QString GetClassName() const override { return u"TPrintPropertyStkSortTyp"_s; }

protected:
    const QStringList &GetChoices() const override;
};

// The pages for assemblies with a type of parts list.
class TPrintStkLstTypSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintStkLstTypSection"_s; }
    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &registeredName) const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    int GetInheritedValue() const override { return 5; }
    bool PrintObject() override; // the current assembly

    TPrintPropertyString *EbenenTyp = nullptr;
    TPrintPropertyStkSortTyp *PrintTyp = nullptr;
    TPrintPropertyUseImageIndex *UseImageIndex = nullptr;

protected:
    void CreateProperties() override;

private:
    TPrintDataObjectCatalog &GetCatalogData() const;
    void MatchSheets();
    bool PrintPages(const std::vector<TPrintPage *> &pages, bool repeatDataPages);
    bool PrintSheetRepeated(const std::vector<TPrintPage *> &pages);
    bool PrintPageWithSections(TPrintPage &page);
    void PrintChildSections(const TPrintPage *before);

    std::set<const TPrintConfigBaseObject *> m_printedSections;
};

// Prints all assemblies, each by the section for its type.
class TPrintStkLstSection : public TPrintSection
{
public:
    TPrintStkLstTypSection *FindTypSection(const QString &type) const;

    QString GetClassName() const override { return u"TPrintStkLstSection"_s; }
    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &registeredName) const override;
    bool PrintObject() override;

    TPrintPropertyUseImageIndex *UseImageIndex = nullptr; // what new sections begin with

protected:
    void CreateProperties() override;
};

// The last section for the type of parts list, else the first one of all; null when there is none.
template <typename Section>
Section *FindSectionOfType(const TPrintConfigBaseObject &parent, const QString &type)
{
    Section *found = nullptr;
    for (Section *section : parent.ChildrenOfClass<Section>()) {
        if (!found || section->EbenenTyp->Value == type)
            found = section;
    }
    return found;
}

// For what shows the current assembly.
bool IsInPartsListSection(const TPrintConfigBaseObject &target);

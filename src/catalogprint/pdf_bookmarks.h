#pragma once

#include "print/data_text.h"

class TPrintConfig;
class TCVVPEngine;
class TPrintDataObjectCatalog;

// The text of the bookmark of a section.
class TPrintPropertyPDFSectionText : public PrintPropertyOf<TPrintPropertyPDFSectionText, TPrintPropertyTextData>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyPDFSectionText"_s; }
    quint8 GetAllowedFieldKinds() const override { return 63; }
};

// The text of the bookmarks of assemblies with a type of parts list.
class TNamedTextData : public PrintPropertyOf<TNamedTextData, TPrintPropertyTextData>
{
public:
    TNamedTextData() { Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s}; }
    QString Name; // the type

    QString GetClassName() const override { return u"TNamedTextData"_s; }
    quint8 GetAllowedFieldKinds() const override { return 63; }
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// Which bookmarks a PDF file gets: a tree for each language, with the contents of the book.
class TPrintPropertyPDFBookMarks : public PrintPropertyOf<TPrintPropertyPDFBookMarks>
{
public:
    QList<int> Languages; // of the print languages, from 1
    bool RootNodeActive = false;
    TVakMultiSprache RootNodeText;
    bool SectionsActive = false;
    TPrintPropertyPDFSectionText SectionText;
    bool UserModuleTextsActive = false;
    std::vector<TNamedTextData> UserModuleTexts;

    void Clear();
    TNamedTextData &AddNew();

    QString GetClassName() const override { return u"TPrintPropertyPDFBookMarks"_s; }
    void SetOwner(TPrintConfigBaseObject *owner) override;
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    bool UsesField(const QString &field) const override;
    void ValidateFields(TVakConfig &config) override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// Into the document that was printed with the configuration.
void BuildPdfBookmarks(TPrintConfig &config, TPrintDataObjectCatalog &data, TCVVPEngine &engine);

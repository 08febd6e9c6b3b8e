#pragma once

#include "catalogprint/page_references.h"
#include "catalogprint/parts_list_pictures.h"
#include "catalogprint/parts_list_table.h"
#include "catalogprint/viewer_parts_list.h"

// What stands on the pages that the viewer prints of a parts list.

// The drawings, one on each page, as far as they are seen on the screen.
class TPrintViewerDrawingObject : public TPrintStkDrawingObject
{
public:
    QString GetClassName() const override { return u"TPrintViewerDrawingObject"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    TPrintCropArea GetCropArea() const override;
    QString GetDrawingFile() override;
};

// The parts list with columns of the layout.
class TPrintViewerStkLstObject : public PartsListTable
{
public:
    QString GetClassName() const override { return u"TPrintViewerStkLstObject"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int, TPrintTableObjectRows &rows) override { DeferPageNumbers(rows, Data()); }
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;
};

// The parts list with the columns that it has on the screen.
class TPrintViewerStkLstAutoObject : public TPrintViewerStkLstObject
{
public:
    void BuildColumns(const QString &type); // nothing changes for an unknown one

    QString GetClassName() const override { return u"TPrintViewerStkLstAutoObject"_s; }
    QString GetTypeCaption() const override { return u"!!automatische Stückliste"_s; }
    // Without its columns, which are made for each assembly.
    void LoadFromConfig(TVakConfig &config, const QString &path) override { LoadProperties(config, path); }
    void SaveToConfig(TVakConfig &config, const QString &path) const override;
    void PrepareForRecord() override;

    TPrintPropertyColor *BackColor = nullptr;
    TPrintPropertyColorSecondRow *BackColorSecondRow = nullptr;
    TPrintPropertyFontHeadline *HeaderFont = nullptr;

protected:
    void CreateProperties() override;

private:
    void PrepareCell(TPrintTableObjectCell &cell, quint8 fieldKind, const QString &value);
};

// The heading that the catalogue configures for the type of parts list.
class TPrintViewerStkLstHeading : public TPrintTextObject
{
public:
    QString GetClassName() const override { return u"TPrintViewerStkLstHeading"_s; }
    QString GetTypeCaption() const override { return u"!!Baugruppenüberschrift"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    QString GetText() override { return m_heading; }
    bool PrintObject() override;

private:
    QString m_heading;
};

#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/drawing_object.h"
#include "print/text_object.h"

class TCVPng;

// The drawings of the current assembly, one on each page.
class TPrintStkDrawingObject : public TPrintDrawingObject
{
public:
    QString GetClassName() const override { return u"TPrintStkDrawingObject"_s; }
    QString GetTypeCaption() const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    QString GetDrawingFile() override { return m_drawingFile; }
    bool HasPendingItems() const override;
    bool PrintObject() override;
    void ResetPrintState() override;
    void PrepareForRecord() override;
    void GetDataState(PrintDataState &state) override;

private:
    TPrintDataObjectBaseStkListen &Data() const
    {
        return static_cast<TPrintDataObjectBaseStkListen &>(*GetDataObject());
    }

    QString m_drawingFile;
};

// Pictures of the parts of the current assembly, in rows and columns with a text below each.
class TPrintPartsImagesObject : public TPrintPageObject
{
public:
    QString GetClassName() const override { return u"TPrintPartsImagesObject"_s; }
    QString GetTypeCaption() const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    quint16 GetTextDataCode(const TPrintPropertyTextData &textData) const override;
    quint8 GetInheritedSetting(const TPrintProperty &property) const override;
    bool HasPendingItems() const override { return !IsImageListDone(); }
    bool PrintObject() override;
    void ResetPrintState() override;
    void GetDataState(PrintDataState &state) override;

    TPrintPropertyFrame *Frame = nullptr;
    TPrintPropertyInteger *NumOfColumns = nullptr;
    TPrintPropertyGalleryDirection *Direction = nullptr;
    TPrintPropertyAlign *PictureAlign = nullptr;
    TPrintPropertyDimension *PictureHeight = nullptr;
    TPrintPropertyTextData *PictureText = nullptr; // the field with the picture
    TPrintPropertyFrame *PictureFrame = nullptr;
    TPrintPropertyColor *PictureBackColor = nullptr;
    TPrintPropertyFont *TextFont = nullptr;
    TPrintPropertyDimension *TextPlacement = nullptr;
    TPrintPropertyDimension *TextHeight = nullptr;
    TPrintPropertyFlagOption *TextOption = nullptr;
    TPrintPropertyFillChar *TextFillChar = nullptr;
    TPrintPropertyBool *TextWordWrap = nullptr;
    TPrintPropertyAlign *TextAlign = nullptr;
    TPrintPropertyFrame *TextFrame = nullptr;
    TPrintPropertyColor *TextBackColor = nullptr;
    TPrintPropertyTextData *TextText = nullptr;

protected:
    void CreateProperties() override;

private:
    TPrintDataObjectBaseStkListen &Data() const
    {
        return static_cast<TPrintDataObjectBaseStkListen &>(*GetDataObject());
    }
    // Of the current part, into the picture, or only whether there is one.
    bool RenderPartImage(TCVPng *png) const;
    int FindPartWithImage() const; // from the current one on; behind the last one when there is none
    bool IsImageListDone() const;
    void PrintCell(const QRectF &cell, const TCVPng &png);
    void PrintPicture(const QString &fileName, const QRectF &rect);
    void PrintPictureText(const QRectF &rect);

    mutable QHash<int, bool> m_hasImage; // by the row of the part
    // Below all pictures; those with page numbers are printed when all pages exist.
    std::unique_ptr<TPrintDataTextObject> m_pictureText;
};

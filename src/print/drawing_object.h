#pragma once

#include "print/print_tree.h"

// A part of a drawing, in percent of its sides.
struct TPrintCropArea {
    bool Active = false;
    double Left = 0;
    double Top = 0;
    double Right = 100;
    double Bottom = 100;

    bool operator==(const TPrintCropArea &) const = default;
};

// A drawing in a box on a page: fitted or in its size, turned when it fits better, with a frame and a background.
class TPrintDrawingObject : public TPrintPageObject
{
public:
    virtual QString GetDrawingFile() = 0;
    virtual const TPrintFrame &GetFrame() const { return Frame->Frame; }
    virtual bool GetScale() const { return Scale->Value; }
    virtual bool GetTurn() const { return Turn->Value; }
    virtual TPrintCropArea GetCropArea() const { return {}; }

    bool PrintObject() override;

    TPrintPropertyFrame *Frame = nullptr;
    TPrintPropertyBool *Scale = nullptr;
    TPrintPropertyBool *Turn = nullptr;
    TPrintPropertyColor *BackColor = nullptr;

protected:
    void CreateProperties() override;

private:
    QRectF PlaceDrawing(const QRectF &rect, const QSize &size) const;
    double GetDrawingAutoHeight(const QSize &size) const;
    void PrintError(const QString &text);
};

// A logo, a title picture or another fixed one.
class TPrintStaticDrawingObject : public TPrintDrawingObject
{
public:
    QString GetClassName() const override { return u"TPrintStaticDrawingObject"_s; }
    QString GetTypeCaption() const override;
    QString GetDrawingFile() override { return m_resolvedFile; }
    void PrepareForRecord() override;

    TPrintPropertyGraphic *FileName = nullptr;

protected:
    void CreateProperties() override;

private:
    QString m_resolvedFile; // for the current record
};

// With turn it is turned by a right angle when it then fits the box better. One that was loaded before in the same run
// costs no time.
PrintDrawing LoadDrawingForPrint(TPrintDataObjectBase &data, const QString &fileName, const QSizeF &box, bool turn,
                                 const TPrintCropArea &cropArea);
// The longer side in tenths of a millimetre; 0 for a missing file and for those that have no size of their own.
int GetDrawingExtent(const QString &fileName);

// Copies the pictures of a configuration into a folder and lets the objects show the copies. What cannot be copied is
// taken out; problems tell of it.
void CopyPrintFiles(TPrintConfigBaseObject &object, IVakConfigNat &config, const QString &folder,
                    QStringList &problems);

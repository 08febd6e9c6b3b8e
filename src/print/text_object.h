#pragma once

#include "print/data_text.h"
#include "print/print_tree.h"

#include <QTextBoundaryFinder>

// A text on a page: with a font, a frame, a background and dots that lead to it. What it says is up to the kinds of it.
class TPrintTextObject : public TPrintPageObject
{
public:
    virtual QString GetText() = 0; // with pictures, see mixed_text.h
    virtual const TPrintFrame &GetFrame() const { return Frame->Frame; }
    virtual int GetPlacement() const { return Placement->Value; } // the fixed advance of its characters, 0: none
    virtual int GetRotation() const { return Option->Value <= 3 ? Option->Value * 900 : 0; } // tenths of a degree
    virtual QString GetOptionFlagsText() const { return Option->GetFlagText(); }
    virtual const TPrintPropertyColor &GetBackColor() const { return *BackColor; }
    // Onto the current page. With noText only frame and background.
    virtual void RenderText(const QString &text, const QRectF &rect, bool noText, bool withFrame);
    // Into the layout of an editor.
    virtual void PaintPreview(const TPrintPainter &painter, const QString &text) const;
    void PaintTextBox(const TPrintPainter &painter, const QRectF &rect, const QString &text) const;
    void PaintFrameInEditor(const TPrintPainter &painter) const;

    // How high the text is in the object's current width.
    double GetTextAutoHeight() { return GetHeightOf(GetText()); }
    double GetHeightOf(const QString &text) const { return MeasureText(text).height(); }

    bool PrintObject() override;
    void PaintLayout(const TPrintPainter &painter) const override;

    TPrintPropertyFont *Font = nullptr;
    TPrintPropertyFrame *Frame = nullptr;
    TPrintPropertyDimension *Placement = nullptr;
    TPrintPropertyFlagOption *Option = nullptr;
    TPrintPropertyFillChar *FillChar = nullptr;
    TPrintPropertyColor *BackColor = nullptr;
    TPrintPropertyBool *WordWrap = nullptr;

protected:
    void CreateProperties() override;
    // Sets the font of the engine, and that of a text of its own.
    void SetEngineFont(TCVVPEngine &engine) const;
    PrintText MakePrintText(const QString &text, const QRectF &box) const;
    // Without the margins, which are whole numbers on paper.
    QRectF GetInnerRect(const QRectF &rect) const;
    // Makes the pictures in the text known to the document.
    void RegisterTextImages(const QString &text) const;
    // Gives a line that is not wrapped smaller type when it ends beyond the object. False when that is not enough.
    bool FitLine(const QString &text);

    int m_smallerBy = 0; // points

private:
    bool IsTooWide(const QString &text) const;
    QSizeF MeasureText(const QString &text) const; // with the margins
    void PrintFillChars(const QString &text, const QRectF &inner, const QRectF &outer) const;
};

// A text made of data.
class TPrintDataTextObject : public TPrintTextObject
{
public:
    QString GetClassName() const override { return u"TPrintDataTextObject"_s; }
    QString GetText() override;
    // Prints the text when all pages exist, with their numbers.
    virtual void CreateAfterPrintObject();

    QString GetTypeCaption() const override;
    bool GetInheritedOption() const override;
    quint8 GetInheritedSetting(const TPrintProperty &property) const override;
    void PrepareForRecord() override;
    bool PrintObject() override;
    void RenderObject() override;
    bool HasPendingOutput() const override { return HasRest(); }
    void ResetPrintState() override;
    void GetDataState(PrintDataState &state) override;
    // Whether it takes whole pages where nothing may be lost.
    bool HasPagesOfRoom() const;
    // Whether the next page goes on with the text.
    bool HasRest() const { return !m_rest.isEmpty(); }

    TPrintPropertyTextData *Text = nullptr;

protected:
    void CreateProperties() override;

private:
    bool IsImageDependentField(const TPrintPropertyTextDataField &field) const;
    bool HasImageDependentFields() const;
    bool UsesPageNumbers() const;
    void FillFields(bool imageDependent);

    double GetRoom() const;
    // What there is room for, which can take the whole page. The rest is kept for the next one, or reported.
    QString TakeFittingText(const QString &text, double &room);
    qsizetype GetFittingLength(const QString &text, double room, QTextBoundaryFinder::BoundaryType ends) const;

    bool m_printed = false; // on the current page, or it will be when the page is complete
    QString m_rest;
    int m_continuedTexts = -1; // of all objects, when this one was tried last
};

// A text with each character in a box, as on forms to be filled in by hand.
class TPrintDataTextFormularObject : public TPrintDataTextObject
{
public:
    QString GetClassName() const override { return u"TPrintDataTextFormularObject"_s; }
    QString GetTypeCaption() const override;
    void RenderText(const QString &text, const QRectF &rect, bool noText, bool withFrame) override;
    void PaintPreview(const TPrintPainter &painter, const QString &text) const override;
    void PaintLayout(const TPrintPainter &painter) const override;

    TPrintPropertyFormularFieldStyle *FormularFieldOptions = nullptr;

protected:
    void CreateProperties() override;

private:
    std::vector<QRectF> GetBoxes(const QRectF &inner) const;
    // The bars that are the lines of a box, cut at the inner rectangle.
    std::vector<QRectF> GetBoxLines(size_t index, const QRectF &box, const QRectF &inner) const;
};

// Which kinds of fields texts of the object's configuration may have, as bits.
quint8 GetAllowedTextFields(const TPrintConfigBaseObject &object);
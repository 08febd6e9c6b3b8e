#pragma once

#include "print/print_canvas.h"

// A printed document in memory: pages of texts, pictures, lines and boxes, the printers that single pages ask for, the
// pictures that texts embed, and the outline. Lengths are whole tenths of a millimetre from the top left corner of the
// sheet, fonts have points, pens device pixels, rotations tenths of a degree, clockwise.

class TVPEObject
{
public:
    virtual ~TVPEObject() = default;
    virtual void Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const = 0;
    virtual void Offset(int dx, int dy) = 0;
    // One line of text; the files that the object shows are copied into the folder.
    virtual QString SaveToText(const QString &folder) const = 0;
    virtual void LoadFromText(const QString &folder, const QString &line) = 0;
};

class TVPEWideStringTextObject : public TVPEObject
{
public:
    void Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const override;
    void Offset(int dx, int dy) override;
    QString SaveToText(const QString &folder) const override;
    void LoadFromText(const QString &folder, const QString &line) override;

    PrintText Text;
};

class TVPEPictureObject : public TVPEObject
{
public:
    void Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const override;
    void Offset(int dx, int dy) override;
    QString SaveToText(const QString &folder) const override;
    void LoadFromText(const QString &folder, const QString &line) override;

    QString FileName;  // of a picture, or of a drawing that becomes one when the page is painted
    QString ShownName; // what messages call it
    int Left = 0;
    int Top = 0;
    int Width = 0;
    int Height = 0;
    int Turned = 0; // clockwise by so many degrees, for drawings
};

class TVPELineObject : public TVPEObject
{
public:
    void Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const override;
    void Offset(int dx, int dy) override;
    QString SaveToText(const QString &folder) const override;
    void LoadFromText(const QString &folder, const QString &line) override;

    int X1 = 0;
    int Y1 = 0;
    int X2 = 0;
    int Y2 = 0;
    int PenWidth = 0;
    QRgb PenColor = 0xff000000;
};

class TVPEBoxObject : public TVPELineObject
{
public:
    void Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const override;
    QString SaveToText(const QString &folder) const override;
    void LoadFromText(const QString &folder, const QString &line) override;

    bool Transparent = true;
    QRgb FillColor = 0xffffffff;
};

// Codes of paper sizes as printers know them: -1 none, the size of the page counts; 256 a size of its own.
constexpr int NoPaper = -1;
constexpr int PaperA4 = 9;
constexpr int CustomPaper = 256;
enum PaperOrientation { Portrait = 1, Landscape = 2 };
// The sheet as the code names it. False for a code that names none; the size then stays.
bool PaperSizeTable(int code, int &width, int &height);

struct PageSetup {
    int PaperSize = NoPaper;
    int Orientation = Portrait;
    int Width = 2100;
    int Height = 2970;

    bool operator==(const PageSetup &) const = default;
};

// What becomes of a page when the document is complete; the run that prints it attaches this.
struct TPageAtEndObject {
    enum { Stays, MovesToEnd, LeavesPlaceholder };
    static constexpr int BlankSide = -1; // as page: only fills the sheet

    int Kind = Stays;
    QString TemplateName;
    int PageIndex = 0; // as the page was counted, from 0
};

struct TVPEPage {
    std::vector<std::unique_ptr<TVPEObject>> Objects; // in the order in which they are drawn
    PageSetup Setup;
    int PagePrinter = -1; // index in the document's list, -1: none
    std::unique_ptr<TPageAtEndObject> PageAtEndObject;
};

// The index of page x, counted from 0, once the page at from has moved to the place to, all others keeping their order.
int MovedPageIndex(int x, int from, int to);

// A printer that single pages ask for.
struct TCVPagePrinter {
    QString Name;
    QString SettingsFile;
};

// A picture that texts embed by its name.
class TNamedGraphicObject
{
public:
    QString Name;
    // In tenths of the height of the text's font.
    double Width = 0;
    double Height = 0;

    void SetPng(const PngPicture &png);
    // Null and 0 x 0 without a picture.
    void GetBitmap(BitmapPicture &bitmap, double &width, double &height) const;

private:
    BitmapPicture m_bitmap;
};

class TNamedGraphicObjectList
{
public:
    void Add(const QString &name, const PngPicture &png, double width, double height); // in place of one of that name
    const TNamedGraphicObject *Find(const QString &name) const;
    void Clear() { m_graphics.clear(); }
    MixedPictureProvider GetProvider() const;

private:
    std::vector<TNamedGraphicObject> m_graphics;
};

// A node of the document's outline. The root itself is never shown.
class TCVVPBookMark
{
public:
    TCVVPBookMark &AddChild(std::unique_ptr<TCVVPBookMark> child);
    void Clear();
    int GetCount() const { return int(m_children.size()); }
    TCVVPBookMark &GetChild(int index) const { return *m_children.at(index); }
    TCVVPBookMark *GetParent() const { return m_parent; }
    void SetData(const void *data) { m_data = data; }
    const void *GetData() const { return m_data; } // whatever the maker of the outline knows it by

    QString Caption;
    int Page = 0; // from 0; -1: not printed, the entry leads nowhere

private:
    std::vector<std::unique_ptr<TCVVPBookMark>> m_children;
    TCVVPBookMark *m_parent = nullptr;
    const void *m_data = nullptr;
};

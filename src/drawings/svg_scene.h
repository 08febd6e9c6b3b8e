#pragma once

#include "base/java_bridge.h"

#include <QImage>
#include <QRectF>
#include <QTransform>

#include <optional>

// An SVG drawing that can be asked about its elements and painted; how it is shown is the view's affair. Elements are
// known by their numbers, in the order of the document from 0, the root, on. Coordinates are the units of the drawing's
// view box; where it has none, it gets one by its size or its content. Scripts never run, and nothing is loaded from
// outside the document. Needs Java: user-interface thread only.
class SvgScene
{
public:
    // Plain or compressed, whatever the name of its file. Raises CVException for what is no SVG drawing. Elements that
    // cannot be drawn are left out.
    explicit SvgScene(const QByteArray &file);
    ~SvgScene();
    Q_DISABLE_COPY_MOVE(SvgScene)

    const QRectF &GetViewBox() const { return m_viewBox; }

    using Attributes = QList<std::pair<QString, QString>>;
    // The document's tree, at hand without Java.
    struct Element {
        int parent = -1;
        QString name; // with its prefix
        Attributes attributes;
    };
    int GetElementCount() const { return int(m_elements.size()); }
    const Element &GetElement(int number) const { return m_elements.at(size_t(number)); }
    QList<int> GetElementsByTagName(const QString &name) const;
    QList<int> GetElementsInside(int number) const; // at whatever depth, in their order
    // Empty when it is missing.
    QString GetAttribute(int number, const QString &name) const;
    QString GetStyle(int number, const QString &name) const; // a property within "style"
    // The element's own or that of the nearest element around it.
    QString GetInheritedAttribute(int number, const QString &name) const;
    QString GetInheritedStyle(int number, const QString &name) const;

    // What a text element draws, with all that stands inside, and the place of each character in the element's own
    // coordinates. Asking for all elements at once is much quicker than one by one.
    struct Text {
        QString text;
        QList<QRectF> characters;
        int start = 0; // within the text element around it
    };
    std::vector<Text> ReadTexts(const QList<int> &numbers) const;
    // From the coordinates in which the element's children stand to those of the drawing.
    QTransform GetCtm(int number) const;

    // A part of the drawing on white, stretched to the size.
    QImage Render(const QRectF &part, const QSize &size) const;

private:
    void ReadElements();

    JniLocal<> m_scene;
    QRectF m_viewBox;
    std::vector<Element> m_elements;
};

// Loads, while people do other things, what Java needs for the first drawing.
void PrepareSvgScenes();

// The plain document of a drawing that may be compressed, in any of the ways in which catalogues store them. Raises
// CVException for what is neither.
QByteArray UnpackSvg(const QByteArray &file);
// The same with all pictures in it as PNG, usual JPEG or SVG, since others would be missing when it is drawn.
QByteArray ReadableSvg(const QByteArray &file);

// What people are told of a drawing that is damaged or too large.
CVException UndrawableSvg();

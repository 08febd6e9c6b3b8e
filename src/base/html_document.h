#pragma once

#include "base/exceptions.h"

#include <QDeadlineTimer>

// What a browser shows of a page, and the files that it is made of. Nothing that the page contains is run. The
// addresses are those that the page writes; see ResolveAddress.
struct HtmlDocument {
    QString text;        // a line for each block
    QString base;        // what the addresses are relative to, when that is not the page
    QStringList files;   // pictures, scripts and style sheets
    QStringList players; // films and programs with their parameters: "player.swf?file=film.xml"
    QStringList frames;  // pages within the page
    QStringList links;   // where a click leads

    // Reads any page, however damaged. Raises CVException when the limit passes.
    static HtmlDocument FromHtml(const QByteArray &page, const QDeadlineTimer &limit);

    // Gets a full path or address and returns the content of the file.
    using Loader = std::function<QByteArray(const QString &address)>;
    // An XML document as its style sheet shows it; without one all its text. Style sheets read what the loader gives
    // them, and write nothing. Raises CVException for a damaged document or style sheet too.
    static HtmlDocument FromXml(const QByteArray &xml, const QString &address, const Loader &load,
                                const QDeadlineTimer &limit);
};

// The pictures and further style sheets that a style sheet names.
QStringList FindStyleSheetAddresses(const QString &styleSheet);

// The full path, in the stored form, or web address that an address within a page stands for, without what follows "?"
// or "#". Empty for those that are no file, such as "mailto:".
QString ResolveAddress(const QString &page, const QString &address);

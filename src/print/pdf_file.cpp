/*
 * Writes a PDF file page by page through Qt's PDF writer and afterwards adds an outline, which it
 * appends itself. NewPage starts each sheet and hands out a canvas for it, while AddBookMark only
 * collects entries. Close ends the painter, which completes the file, and only then reads the file
 * back to find its pages and append the outline objects with a second cross-reference table. Write
 * errors are looked for at each new page and around these last steps, and raised as exceptions.
 */
#include "print/pdf_file.h"

#include "base/exceptions.h"

#include <QPageSize>
#include <QRegularExpression>

#include <malloc.h>

namespace
{
constexpr int PdfDpi = 2540; // a pixel is 0.01 mm

// Each page is written through large buffers of its own. The C library would give their memory back to the system page
// by page, which took as long as all the rest of a large file. Now the process keeps some of it.
void KeepMemoryForPages()
{
    constexpr int megabyte = 1024 * 1024;
    // The static variable makes this happen once per process, however many files are written.
    static const bool done = mallopt(M_MMAP_THRESHOLD, 32 * megabyte) && mallopt(M_TRIM_THRESHOLD, 64 * megabyte);
    Q_UNUSED(done)
}

// Appends objects to a complete file and a table that leads readers to them; the file's own bytes stay.
class PdfUpdate
{
public:
    explicit PdfUpdate(QIODevice &device) : m_device(device)
    {
        // The trailer with the numbers needed stands at the very end, so the last 1024 bytes do; a
        // shorter file is read from its start.
        m_device.seek(std::max<qint64>(0, m_device.size() - 1024));
        m_tail = m_device.readAll();
        m_previousTable = Number("startxref\\s+(\\d+)");
        // The size in the trailer is one more than the highest object number, so it is the first
        // free one.
        m_nextObject = int(Number("/Size\\s+(\\d+)"));
        m_root = int(Number("/Root\\s+(\\d+)"));
        m_info = int(Number("/Info\\s+(\\d+)"));
    }

    int NewObject() { return m_nextObject++; }
    int GetRoot() const { return m_root; }

    // The dictionary of an object that is there already.
    QByteArray Read(int object)
    {
        // Each line of the table has 20 bytes; the objects begin after two lines of its head.
        m_device.seek(m_previousTable);
        m_device.readLine();
        m_device.readLine();
        // Assumes a table in one piece that starts with object 0, so that the number alone gives
        // the line.
        m_device.seek(m_device.pos() + 20LL * object);
        // The first ten digits of the line are the object's offset. The line is read before the
        // outer seek moves the device.
        m_device.seek(m_device.readLine().left(10).toLongLong());
        QByteArray text;
        while (!text.endsWith("endobj\n") && !m_device.atEnd())
            text += m_device.readLine();
        // Cuts from the first opening to the last closing brackets, so nested dictionaries stay
        // whole; the 2 includes the closing brackets themselves.
        return text.sliced(text.indexOf("<<"), text.lastIndexOf(">>") + 2 - text.indexOf("<<"));
    }

    // Appends the object. A number that exists already gets a new version, because the new table
    // is consulted before the old one; Read still finds the old version.
    void Write(int object, const QByteArray &dictionary)
    {
        m_device.seek(m_device.size());
        if (m_offsets.empty())
            m_device.write("\n");
        // Noted after the separating line break, since the table must point exactly at the
        // object's number.
        m_offsets[object] = m_device.pos();
        m_device.write(QByteArray::number(object) + " 0 obj\n" + dictionary + "\nendobj\n");
    }

    void Finish()
    {
        // The table will start at the present end of the file, and startxref has to name that
        // position.
        const qint64 table = m_device.size();
        QByteArray text = "xref\n";
        // Each object forms a section of its own, so gaps between numbers do not matter. An entry
        // must have exactly 20 bytes: offset 4711 gives 0000004711 and ten more characters.
        for (const auto &[object, offset] : m_offsets)
            text += QByteArray::number(object) + " 1\n" + QByteArray::number(offset).rightJustified(10, '0') +
                    " 00000 n \n";
        // Prev leads to the old table, where readers find all objects that were not written again.
        text += "trailer\n<< /Size " + QByteArray::number(m_nextObject) + " /Info " + QByteArray::number(m_info) +
                " 0 R /Root " + QByteArray::number(m_root) + " 0 R /Prev " + QByteArray::number(m_previousTable) +
                " >>\nstartxref\n" + QByteArray::number(table) + "\n%%EOF\n";
        m_device.seek(table);
        m_device.write(text);
    }

private:
    // Gives 0 when the pattern is not found.
    qint64 Number(const char *pattern) const
    {
        return QRegularExpression(QLatin1StringView(pattern))
            .match(QString::fromLatin1(m_tail))
            .captured(1)
            .toLongLong();
    }

    QIODevice &m_device;
    QByteArray m_tail;
    std::map<int, qint64> m_offsets;
    qint64 m_previousTable = 0;
    int m_nextObject = 0;
    int m_root = 0;
    int m_info = 0;
};

QByteArray PdfText(const QString &text)
{
    // The mark FEFF announces UTF-16 with the high byte first. "A" becomes <FEFF0041>; a character
    // beyond 16 bits takes two groups of four digits.
    QByteArray bytes = "FEFF";
    for (const QChar ch : text)
        bytes += QByteArray::number(ch.unicode(), 16).rightJustified(4, '0');
    return '<' + bytes + '>';
}

QByteArray Reference(const char *name, int object)
{
    // Object 0 stands for none, so the entry is left out altogether.
    return object ? QByteArray(" /") + name + ' ' + QByteArray::number(object) + " 0 R" : QByteArray();
}
} // namespace

// The pen unit is the number of pixels in one step of pen width: 2540 / 254 gives 10 pixels, which
// is 0.1 mm.
PdfFile::PdfFile(QIODevice &device, const QString &title, int penDpi)
    : m_device(device), m_penUnit(double(PdfDpi) / penDpi), m_writer(&device)
{
    KeepMemoryForPages();
    m_writer.setResolution(PdfDpi);
    m_writer.setTitle(title);
}

PdfFile::~PdfFile() = default;

PrintCanvas &PdfFile::NewPage(const QSize &sheet)
{
    // Set before the page starts, because the layout applies to the next page. ExactMatch keeps Qt
    // from replacing the size by a similar standard one; 2100 becomes 210 mm.
    m_writer.setPageLayout(
        {QPageSize(QSizeF(sheet) / 10, QPageSize::Millimeter, {}, QPageSize::ExactMatch), QPageLayout::Portrait, {}});
    // Starting the painter opens the first page by itself; only later pages need newPage.
    const bool started = m_painter.isActive() ? m_writer.newPage() : m_painter.begin(&m_writer);
    if (!started)
        throw EWriteError(m_device);
    CheckWritten();
    m_canvas.emplace(m_painter, m_pictures, PdfDpi, PdfDpi);
    m_canvas->SetPenUnit(m_penUnit);
    return *m_canvas;
}

void PdfFile::AddBookMark(const QString &parentKey, const QString &key, const QString &caption, int page)
{
    m_bookMarks.push_back({parentKey, key, caption, page});
}

void PdfFile::Close()
{
    if (!m_painter.isActive())
        NewPage({2100, 2970}); // a file without pages cannot be opened
    // The canvas draws through the painter, so it goes first. Ending the painter writes the
    // trailer that WriteOutline needs.
    m_canvas.reset();
    m_painter.end();
    CheckWritten();
    if (m_bookMarks.empty())
        return;
    WriteOutline();
    CheckWritten();
}

// The painter tells nobody that a disk is full.
void PdfFile::CheckWritten() const
{
    // Other devices, such as a buffer in memory, have no file error to ask for.
    auto *file = qobject_cast<QFileDevice *>(&m_device);
    if (!file)
        return;
    // Both are noted before flush, which can change the error. A full disk is named directly,
    // because errno may have changed since.
    const bool isFull = file->error() == QFileDevice::ResourceError;
    const bool failed = file->error() != QFileDevice::NoError;
    // Tries again what is left, which also brings the system's reason back.
    if (!file->flush() || failed)
        throw EWriteError(file->fileName(), isFull ? ENOSPC : errno);
}

void PdfFile::WriteOutline()
{
    PdfUpdate update(m_device);
    QList<QByteArray> pages;
    // The catalogue names the object of the page tree, whose dictionary lists the pages in order.
    const QByteArray pageTree = update.Read(QRegularExpression(u"/Pages (\\d+)"_s)
                                                .match(QString::fromLatin1(update.Read(update.GetRoot())))
                                                .captured(1)
                                                .toInt());
    const QByteArray kids = pageTree.sliced(pageTree.indexOf('[') + 1);
    // "3 0 R 7 0 R" splits into "3 0", "7 0" and an empty rest, so the list index is the page
    // index. The R is put back where a page is used.
    for (const QByteArray &word : kids.left(kids.indexOf(']')).simplified().split('R'))
        pages << word.trimmed();

    struct Node {
        int object = 0;
        std::vector<const BookMark *> children;
    };
    std::map<QString, Node> nodes;
    nodes[{}].object = update.NewObject();
    // All numbers are given out before anything is written, since entries refer to parents,
    // neighbours and children. A child may be added before its parent, as either access creates
    // the node.
    for (const BookMark &mark : m_bookMarks) {
        nodes[mark.key].object = update.NewObject();
        nodes[mark.parentKey].children.push_back(&mark);
    }
    const auto familyOf = [&](const Node &node) {
        if (node.children.empty())
            return QByteArray();
        return Reference("First", nodes[node.children.front()->key].object) +
               Reference("Last", nodes[node.children.back()->key].object) + " /Count " +
               QByteArray::number(node.object == nodes[{}].object ? int(node.children.size())
                                                                  : -int(node.children.size()));
    };
    // Each entry is written from its parent's list, where its neighbours are known. The root has
    // no parent and follows after the loop.
    for (const auto &[key, parent] : nodes) {
        for (size_t i = 0; i < parent.children.size(); ++i) {
            const BookMark &mark = *parent.children[i];
            QByteArray text = "<< /Title " + PdfText(mark.caption) + Reference("Parent", parent.object);
            if (i > 0)
                text += Reference("Prev", nodes[parent.children[i - 1]->key].object);
            if (i + 1 < parent.children.size())
                text += Reference("Next", nodes[parent.children[i + 1]->key].object);
            // The nulls leave the reader's position and zoom as they are. Without a valid page the
            // entry remains as a mere heading.
            if (mark.page >= 0 && mark.page < pages.size() && !pages[mark.page].isEmpty())
                text += " /Dest [" + pages[mark.page] + " R /XYZ null null null]";
            update.Write(nodes[mark.key].object, text + familyOf(nodes[mark.key]) + " >>");
        }
    }
    update.Write(nodes[{}].object, "<< /Type /Outlines" + familyOf(nodes[{}]) + " >>");
    // The catalogue is written again under its old number, with the outline added before its
    // closing brackets, so that the trailer's root still fits.
    QByteArray catalogue = update.Read(update.GetRoot());
    catalogue.insert(catalogue.lastIndexOf(">>"), Reference("Outlines", nodes[{}].object) + " /PageMode /UseOutlines ");
    update.Write(update.GetRoot(), catalogue);
    // Comes last, because the table needs the offsets of all objects written.
    update.Finish();
}

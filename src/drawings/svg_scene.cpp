/*
 * Keeps a drawing as a Java object and asks it through JNI. The constructor makes the embedded
 * pictures readable, opens the scene and copies its view box and element tree, so that searches in
 * the tree need no further calls; texts, matrices and pixels are fetched from Java on demand.
 * Before that, UnpackSvg turns a file into plain XML, and WithReadablePictures and AsReadable call
 * each other to convert pictures at any depth within one limit of processor time.
 */
#include "drawings/svg_scene.h"

#include "base/compression.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "imaging/picture_convert.h"
#include "imaging/png_picture.h"
#include "imaging/raster_image.h"

#include <QBuffer>

#include <ctime>

namespace
{
// The last string of each method is its JNI signature and must match the Java class exactly:
// "(DDDDII)[I" takes four doubles and two ints and returns an array of ints. This object has to
// stand first, since the others are made from it.
JavaMethods svgScene("catalogue/SvgScene");
const auto prepareScenes = svgScene.Static("prepare", "()V");
const auto openScene = svgScene.Static<jobject>("open", "([B)Lcatalogue/SvgScene;");
const auto closeScene = svgScene.Dynamic("close", "()V");
const auto readViewBox = svgScene.Dynamic<jdoubleArray>("viewBox", "()[D");
const auto readElements = svgScene.Dynamic<QString>("elements", "()Ljava/lang/String;");
const auto readTexts = svgScene.Dynamic<QString>("texts", "([I)Ljava/lang/String;");
const auto readCharExtents = svgScene.Dynamic<jfloatArray>("charExtents", "([I)[F");
const auto readCtm = svgScene.Dynamic<jdoubleArray>("ctm", "(I)[D");
const auto renderScene = svgScene.Dynamic<jintArray>("render", "(DDDDII)[I");

std::vector<double> ReadDoubles(const JniLocal<jdoubleArray> &array)
{
    std::vector<double> numbers(size_t(JniEnv->GetArrayLength(array.Get())));
    JniEnv->GetDoubleArrayRegion(array.Get(), 0, jsize(numbers.size()), numbers.data());
    return numbers;
}

// Java's own messages are for developers; they stand on standard error.
template <typename Call>
auto Draw(Call call)
{
    // Only CVException is exchanged for the message meant for people; other exceptions pass
    // through.
    try {
        return call();
    } catch (const CVException &) {
        throw UndrawableSvg();
    }
}

bool IsXml(QByteArrayView file)
{
    for (const char *mark : {"\xEF\xBB\xBF", "\xFF\xFE", "\xFE\xFF"}) {
        if (file.startsWith(mark))
            file = file.sliced(qsizetype(strlen(mark)));
    }
    for (char character : file) {
        // Zero bytes are skipped for the sake of UTF-16, where "<" can be the bytes 00 3C. An
        // empty file, or one of blanks only, is no XML.
        if (character != ' ' && character != '\t' && character != '\r' && character != '\n' && character != '\0')
            return character == '<';
    }
    return false;
}

// Colours in the inks of print shops.
bool IsJpegOfFourInks(const QByteArray &file)
{
    // Zero beyond the end makes the loop below stop at a file that was cut off.
    const auto byteAt = [&](qsizetype at) { return at < file.size() ? uchar(file[at]) : 0; };
    // Behind the two bytes that open each JPEG file.
    qsizetype at = 2;
    while (byteAt(at) == 0xFF) {
        const int mark = byteAt(at + 1);
        // A frame header holds its marker, length, precision, height and width in nine bytes; the
        // number of colour components follows.
        if (mark >= 0xC0 && mark <= 0xC2) // the kinds that are in use
            return byteAt(at + 9) == 4;
        // The length counts its own two bytes but not the marker: a segment at 2 with the length
        // 16 is followed by the next at 20.
        at += 2 + byteAt(at + 2) * 256 + byteAt(at + 3);
    }
    return false;
}

// To make its pictures readable: small files can hold many huge ones.
constexpr double MaxSeconds = 20;

// Of the processor, for this thread.
double UsedSeconds()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// Declared early because a picture can itself be a drawing with pictures, so the two functions
// call each other.
QByteArray WithReadablePictures(QByteArray document, double end);

// A picture inside a drawing; empty when it can stay as it is, or cannot be read.
QByteArray AsReadable(QByteArrayView text, double end)
{
    static constexpr qsizetype startSize = 64; // more than tells the type
    const auto decode = [](QByteArrayView part) {
        // Some programs write the ends of lines as numbers.
        return QByteArray::fromBase64(part.toByteArray().replace("&#10;", "").replace("&#13;", ""));
    };
    // 64 characters of base64 hold at most 48 bytes, so a PNG is recognised without decoding all
    // of it.
    const QString type = RasterExtensionOfData(decode(text.first(qMin(startSize, text.size()))));
    if (type == "png"_L1)
        return {};
    const QByteArray data = decode(text);
    // The inner drawing gets the same end, so all levels share one limit.
    if (IsXml(data))
        return WithReadablePictures(data, end);
    if (type == "jpg"_L1 && !IsJpegOfFourInks(data))
        return {};
    PngPicture png;
    if (type == "gif"_L1)
        return LoadPictureAsPng(data, png) ? png.SaveToData() : QByteArray();
    QBuffer stream;
    stream.setData(data);
    stream.open(QIODevice::ReadOnly);
    RasterImage picture;
    return picture.LoadImageFromStream(stream) ? PngPicture(picture.Image()).SaveToData() : QByteArray();
}

// Raises when that is not done at the end, which is a number of used seconds.
QByteArray WithReadablePictures(QByteArray document, double end)
{
    static const QByteArray mark = "data:image/";
    static const QByteArray coding = ";base64,";
    // The search goes on right behind the mark, through data that may just have been replaced.
    // Base64 has no colon, so it cannot match there.
    for (qsizetype at = document.indexOf(mark); at >= 0; at = document.indexOf(mark, at + mark.size())) {
        // When the coding is not found, this is -1 + 8 = 7, which lies before the end of the mark
        // and is skipped below. "data:image/svg+xml;base64," gives at + 26; beyond at + 60 the
        // coding is taken to belong to another link.
        const qsizetype start = document.indexOf(coding, at) + coding.size();
        if (start < at + mark.size() || start > at + 60)
            continue;
        // What can close the link in an attribute, in a style's url() or in text. Without any of
        // these the data runs to the end of the document.
        const auto isEnd = [](char c) { return c == '"' || c == '\'' || c == ')' || c == '<'; };
        const qsizetype size =
            std::find_if(document.cbegin() + start, document.cend(), isEnd) - document.cbegin() - start;
        // Checked before each picture, so one that has been started is always finished.
        if (UsedSeconds() > end)
            throw UndrawableSvg();
        const QByteArray readable = AsReadable(QByteArrayView(document).sliced(start, size), end);
        // The replacement may change the length of the document; only at, which lies before it, is
        // used afterwards.
        if (!readable.isEmpty())
            document.replace(start, size, readable.toBase64());
    }
    return document;
}
} // namespace

QByteArray UnpackSvg(const QByteArray &file)
{
    if (IsXml(file))
        return file;
    // QBuffer needs an array that it could change, hence the copy.
    QByteArray packed = file;
    QBuffer source(&packed);
    source.open(QIODevice::ReadOnly);
    QBuffer unpacked;
    unpacked.open(QIODevice::ReadWrite);
    if (!DecompressStream(source, unpacked, true) || !IsXml(unpacked.data()))
        throw CVException(TranslateText(u"!!Die Datei enthält keine SVG-Zeichnung."_s));
    return unpacked.data();
}

QByteArray ReadableSvg(const QByteArray &file)
{
    // The limit counts from now: with 3 seconds used so far, the end is at 23.
    return WithReadablePictures(UnpackSvg(file), UsedSeconds() + MaxSeconds);
}

CVException UndrawableSvg()
{
    return CVException(TranslateText(u"!!Die Zeichnung ist beschädigt oder zu umfangreich."_s));
}

void PrepareSvgScenes()
{
    prepareScenes.Call();
}

SvgScene::SvgScene(const QByteArray &file)
{
    const QByteArray document = ReadableSvg(file);
    svgScene.Class(); // that Java is missing is no fault of the drawing
    Draw([&] { m_scene = openScene.Call(document); });
    // Left, top, width and height, in this order.
    const std::vector<double> box = ReadDoubles(readViewBox.Call(m_scene.Get()));
    m_viewBox = {box[0], box[1], box[2], box[3]};
    ReadElements();
}

SvgScene::~SvgScene()
{
    // An exception that left a destructor would end the program.
    try {
        if (m_scene)
            closeScene.Call(m_scene.Get());
    } catch (const std::exception &) {
        // It has been logged, and there is nothing left to close.
    }
}

void SvgScene::ReadElements()
{
    const QString text = readElements.Call(m_scene.Get());
    // Each element ends with character 1, and character 2 separates its fields: parent, name, then
    // attribute names and values in turn. XML 1.0 allows neither character in a document. The
    // fields "-1", "svg", "width", "10" give the root with one attribute. Elements must come in
    // document order, since their place in the list becomes their number.
    for (QStringView line : QStringView(text).chopped(1).split(u'\1')) {
        const QList<QStringView> fields = line.split(u'\2');
        Element element{fields[0].toInt(), fields[1].toString(), {}};
        for (qsizetype i = 2; i + 1 < fields.size(); i += 2)
            element.attributes.emplace_back(fields[i].toString(), fields[i + 1].toString());
        m_elements.push_back(std::move(element));
    }
}

// The tree

QList<int> SvgScene::GetElementsByTagName(const QString &name) const
{
    // The prefix counts: "text" does not find "svg:text".
    QList<int> found;
    for (int i = 0; i < GetElementCount(); ++i) {
        if (GetElement(i).name == name)
            found << i;
    }
    return found;
}

// In document order all descendants directly follow their element, and the first one whose parent
// has a smaller number ends them. If 2 and 3 have parent 1, 4 has parent 3 and 5 has parent 0, the
// result for 1 is 2, 3 and 4.
QList<int> SvgScene::GetElementsInside(int number) const
{
    QList<int> found;
    for (int i = number + 1; i < GetElementCount() && GetElement(i).parent >= number; ++i)
        found << i;
    return found;
}

QString SvgScene::GetAttribute(int number, const QString &name) const
{
    for (const auto &[key, value] : GetElement(number).attributes) {
        if (key == name)
            return value;
    }
    return {};
}

QString SvgScene::GetStyle(int number, const QString &name) const
{
    const QString style = GetAttribute(number, u"style"_s);
    for (QStringView piece : QStringView(style).split(u';')) {
        const qsizetype colon = piece.indexOf(u':');
        // Only the first colon separates, so a value may contain others. The name is trimmed but
        // the value is not: "fill: red" gives " red".
        if (colon >= 0 && piece.first(colon).trimmed() == name)
            return piece.sliced(colon + 1).toString();
    }
    return {};
}

// Climbs from parent to parent until a value is found or the root's parent, -1, is reached. An
// empty attribute counts as missing, so the search goes on above it.
QString SvgScene::GetInheritedAttribute(int number, const QString &name) const
{
    QString value;
    for (; number >= 0 && value.isEmpty(); number = GetElement(number).parent)
        value = GetAttribute(number, name);
    return value;
}

QString SvgScene::GetInheritedStyle(int number, const QString &name) const
{
    QString value;
    for (; number >= 0 && value.isEmpty(); number = GetElement(number).parent)
        value = GetStyle(number, name);
    return value;
}

// Places

std::vector<SvgScene::Text> SvgScene::ReadTexts(const QList<int> &numbers) const
{
    const JniLocal elements(JniEnv->NewIntArray(jsize(numbers.size())));
    CheckJavaException();
    JniEnv->SetIntArrayRegion(elements.Get(), 0, jsize(numbers.size()), numbers.constData());
    const QString texts = readTexts.Call(m_scene.Get(), elements.Get());
    // Four numbers for each UTF-16 unit of all texts in one row: left, top, width, height. Both
    // calls must get the same elements, or places and characters no longer match.
    const auto array = readCharExtents.Call(m_scene.Get(), elements.Get());
    std::vector<float> extents(size_t(JniEnv->GetArrayLength(array.Get())));
    JniEnv->GetFloatArrayRegion(array.Get(), 0, jsize(extents.size()), extents.data());

    std::vector<Text> result;
    // Runs on across the texts: after "ab" it has moved by 8, to the first character of the next
    // text.
    const float *extent = extents.data();
    for (QStringView text : QStringView(texts).chopped(texts.isEmpty() ? 0 : 1).split(u'\1')) {
        const qsizetype start = text.indexOf(u'\2');
        // The start stands before character 2 and the text behind it. Without that character all
        // of it is text, and the start is 0.
        Text &added =
            result.emplace_back(Text{text.sliced(start + 1).toString(), {}, text.first(qMax(start, 0)).toInt()});
        for (qsizetype i = 0; i < added.text.size(); ++i, extent += 4)
            added.characters << QRectF(extent[0], extent[1], extent[2], extent[3]);
    }
    // Splitting an empty string still gives one piece; this makes the result one entry for each
    // number, and none for an empty list.
    result.resize(size_t(numbers.size()));
    return result;
}

QTransform SvgScene::GetCtm(int number) const
{
    const std::vector<double> m = ReadDoubles(readCtm.Call(m_scene.Get(), number));
    // In the order of an SVG matrix, a to f, which is also that of QTransform: x becomes m[0] * x
    // + m[2] * y + m[4].
    return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

QImage SvgScene::Render(const QRectF &part, const QSize &size) const
{
    const auto pixels = Draw([&] {
        return renderScene.Call(m_scene.Get(), part.left(), part.top(), part.width(), part.height(), size.width(),
                                size.height());
    });
    QImage picture(size, QImage::Format_RGB32);
    // One copy is enough because this format takes four bytes for each pixel, so that rows have no
    // padding between them.
    JniEnv->GetIntArrayRegion(pixels.Get(), 0, size.width() * size.height(), reinterpret_cast<jint *>(picture.bits()));
    return picture;
}

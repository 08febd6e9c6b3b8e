#pragma once

#include "db/data_types.h"
#include "imaging/stored_pictures.h"

class TVakDbsBase;

// In which form a picture is wanted. Pictures are only ever made smaller.
struct PictureRequest {
    int height = -1;         // in pixels; below 1 as stored
    bool icon = false;       // at most 16 x 16, whatever the height
    bool print = false;      // the finer version for printing, when there is one
    bool existsOnly = false; // only the answer is wanted, no picture
};

constexpr qint64 MaxCachedPictureBytes = 20 * 1024 * 1024;

// A picture of the catalogue as it is stored, with the smaller versions that were made of it.
class TPictureElement
{
public:
    // These take the content of a raster file of any type. False, and nothing changed, when it is none.
    bool SetPicture(const QByteArray &file); // drops all versions
    bool SetPrintPicture(const QByteArray &file);

    bool HasPicture() const { return !m_size.isEmpty(); }
    QSize PictureSize() const { return m_size; } // as stored
    // Of the stored file's type by its content, such as "png".
    const QString &FileExtension() const { return m_fileExtension; }
    qint64 Size() const; // in bytes, of all versions

    void GetPicture(TCVPng &png, const PictureRequest &request);

    TVakMultiSprache texts;      // shown as the picture's hint
    bool limitIconWidth = false; // also of icons that are not higher than 16 pixels
    bool printLoaded = false;    // the print version was looked for, found or not
    qint64 lastAccess = 0;

private:
    // PNG files by "ICON", "PRINT" or the height in pixels; without a name as stored.
    std::map<QString, QByteArray> m_versions;
    QSize m_size;
    QString m_fileExtension;
};

// By exact names.
class TPictureElementCache
{
public:
    // Null when the picture is not there. It holds until pictures are dropped.
    TPictureElement *Find(const QString &name);
    TPictureElement &Add(const QString &name, TPictureElement element);
    int Count() const { return int(m_elements.size()); }
    // Drops those that were not used for long when there are many large ones.
    void Trim();
    void Clear() { m_elements.clear(); }

private:
    std::unordered_map<QString, TPictureElement> m_elements;
    qint64 m_accesses = 0;
};

// Names that were looked for in vain. They count for a second only: what is added to the database shows up soon, and a
// list of many rows asks but once.
class RecentMisses
{
public:
    bool Contains(const QString &name) const;
    void Add(const QString &name);
    void Clear() { m_names.clear(); }

private:
    QSet<QString> m_names;
    QElapsedTimer m_age; // of the oldest
};

// Lists of pictures of the table ICONS, their names separated by "," or ";".
class TDataTypePicture : public TDataType
{
public:
    explicit TDataTypePicture(TVakConfig &config) : m_config(config) {}
    void SetDbs(TVakDbsBase *dbs) { m_dbs = dbs; }
    void Reload() override;

    // In the order in which they are shown.
    static QStringList GetPictureNames(const FieldValue &v);
    // False, and an empty picture, when there is none. size is that on the screen, also of a version for printing.
    bool GetPicturePng(TCVPng &png, QSize &size, const QString &name, const PictureRequest &request);
    // Replaces the list.
    void GetPicturePngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request);

    // Pictures are named by their name; as files by that and the extension of their type.
    QString ValueToHtml(const FieldValue &v, bool enclose) override;
    QString ValueToPrintHtml(const FieldValue &v, bool) override { return ValueToHtml(v, true); }
    QString ValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures) override;
    QString FieldValueToPrintText(const FieldValue &v) override;

private:
    TPictureElement *FindPicture(const QString &name, bool print);
    QByteArray ReadIcon(const QString &name, const QString &field);
    bool LoadIconFromDb(TPictureElement &element, const QString &name);

    TVakConfig &m_config;
    TVakDbsBase *m_dbs = nullptr;
    TPictureElementCache m_cache;
    RecentMisses m_missing;
};

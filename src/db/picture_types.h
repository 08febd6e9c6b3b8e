#pragma once

#include "db/data_types.h"
#include "imaging/stored_pictures.h"

class TVakDbs;

// In which form a picture is wanted. Pictures are only ever made smaller.
struct PictureRequest {
    int height = -1;         // in pixels; below 1 as stored
    bool icon = false;       // at most 16 x 16, whatever the height
    bool print = false;      // the finer version for printing, when there is one
    bool existsOnly = false; // only the answer is wanted, no picture
};

// A picture of the catalogue as it is stored, with the smaller versions that were made of it.
class TPictureElement
{
public:
    // Drops all versions.
    void SetPicture(const TCVPng &png);
    void SetPrintPicture(const TCVPng &png) { AddVariant(png, PrintVariant); }
    bool HasPicture() const { return !m_size.isEmpty(); }
    QSize PictureSize() const { return m_size; } // as stored
    qint64 Size() const;                         // in bytes, of all versions

    void GetPicture(TCVPng &png, const PictureRequest &request);

    bool printLoaded = false; // the print version was looked for, found or not
    qint64 lastAccess = 0;

private:
    static const QString PrintVariant;
    struct TPictureElementPngData : TCVPNGData {
        QString name;
    };

    const TCVPNGData *FindVariant(const QString &name) const;
    void AddVariant(const TCVPng &png, const QString &name);

    std::vector<TPictureElementPngData> m_variants; // the stored picture first, without a name
    QSize m_size;
};

// By exact names. Pictures that were not used for long go when there are many.
class TPictureElementCache
{
public:
    // Null when the picture is not there; holds until the next one is added.
    TPictureElement *Find(const QString &name);
    TPictureElement &Add(const QString &name, const TCVPng &png);
    int Count() const { return int(m_elements.size()); }
    qint64 TotalSize() const;
    void Trim();
    void Clear() { m_elements.clear(); }

private:
    std::unordered_map<QString, TPictureElement> m_elements;
    qint64 m_accesses = 0;
};

// Names that were looked for in vain. They count for a second only, so that what is added to the database shows up, and
// a list of many rows still asks but once.
class RecentMisses
{
public:
    bool Contains(const QString &name) const
    {
        return m_age.isValid() && !m_age.hasExpired(1000) && m_names.contains(name);
    }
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
    TDataTypePicture(TVakConfig &config) : m_config(config) {}
    void SetDbs(TVakDbs *dbs) { m_dbs = dbs; }
    void Reload() override;

    // In the order in which they are shown.
    static QStringList GetPictureNames(const FieldValue &v);
    // False, and an empty picture, when there is none. size is that on the screen, also for a print version.
    bool GetPicturePng(TCVPng &png, QSize &size, const QString &name, const PictureRequest &request);
    void GetPicturePngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request);

    QString ValueToHtml(const FieldValue &v, bool enclose) override;
    QString ValueToPrintHtml(const FieldValue &v, bool) override { return ValueToHtml(v, true); }
    QString ValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures) override;
    QString FieldValueToPrintText(const FieldValue &v) override;

private:
    bool LoadIconFromDb(TCVPng &png, const QString &name, bool print);

    TVakConfig &m_config;
    TVakDbs *m_dbs = nullptr;
    TPictureElementCache m_cache;
    RecentMisses m_missing;
};

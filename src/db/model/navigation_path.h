#pragma once

#include "db/model/versioned_key.h"

#include <QFlags>

#include <array>

// A module of the catalogue, and the number of the entry in its parent, which may be empty.
struct TModuleId {
    VersionedKey module;
    QString runningNumber = {};

    bool operator==(const TModuleId &) const = default;
};

// The way through the navigation structure, from the root to a node.
class TNavigationPath
{
public:
    void AddModuleId(const VersionedKey &module, const QString &runningNumber = {});
    void InsertModuleId(int index, const VersionedKey &module, const QString &runningNumber = {});
    int Count() const { return int(m_steps.size()); }
    const TModuleId &GetModuleId(int index) const { return m_steps.at(index); }
    void Delete(int index) { m_steps.removeAt(index); }
    void Clear() { m_steps.clear(); }
    void AssignPath(const TNavigationPath &source) { *this = source; }
    bool operator==(const TNavigationPath &) const = default;

    auto begin() const { return m_steps.begin(); }
    auto end() const { return m_steps.end(); }

    // A line for each step: module, tab, version. The running numbers get lost.
    QString GetAsText() const;
    // Three lists for the host, in the form of string_lists.h; all null for an empty path. The caller releases them
    // with FreeWideChars.
    void GetNullStringLists(char16_t *&modules, char16_t *&versions, char16_t *&runningNumbers) const;
    // Without running numbers they are empty. Raises CVException, and leaves an empty path, when a list is damaged.
    void SetFromNullStringLists(const char16_t *modules, const char16_t *versions, const char16_t *runningNumbers);

private:
    QList<TModuleId> m_steps;
};

// Reads what GetAsText writes, and a running number as the third part of a line.
void StrToNavigationPath(const QString &text, TNavigationPath &path);

// A request to show what is known about an entry: documents, pictures, notes.
struct TRelInfoData {
    QString dataKey; // configuration key of the kind, such as "DATABASE\RelatedInfo\Doku"
    QString text;    // names the entry
    VersionedKey assembly;
    QString runningNumber;
    VersionedKey subAssembly;
    VersionedKey material;
    VersionedKey rootModule;
    std::array<QString, 2> imageTexts;
    std::array<QString, 7> documentTexts;
    QString furtherText;
    QString documentText8;
    TNavigationPath path;
};

enum TRelatedInfoEntryOption : quint8 {
    reoAtelion = 0x01,
    reoDefVisible = 0x02,
    reoCommonEntry = 0x04,
    reoTreeVisible = 0x08,
    reoOrderDetail = 0x10,
    reoFlyerVisible = 0x20,
    reoBesidePartsList = 0x40,
    reoNotInViewer = 0x80
};
Q_DECLARE_FLAGS(TRelatedInfoEntryOptions, TRelatedInfoEntryOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TRelatedInfoEntryOptions)

// The names of the options joined by ",", as the host gets them.
QString RelatedInfoOptionsToText(TRelatedInfoEntryOptions options);

// Where an entry of the related information is shown; the names of the Boolean values below its configuration key.
enum RelatedInfoPlace { ripVisible, ripEmbedded, ripOrderDetail, ripFlyer, ripBesidePartsList };
extern const std::array<QString, 5> RelatedInfoPlaceNames;

// How a hotspot is marked.
enum TLinkStyle : quint8 { lsNone, lsLine, lsRect, lsEllipse, lsEllipseFull, lsFull };

#pragma once

#include "base/general_routines.h"

#include <compare>

// What names a module, a part, a drawing, a document or a node of the catalogue: its number and its version, which many
// catalogues leave empty. Numbers and versions are compared exactly.
//
// TVakRecord::GetKey and SetKey read and write the two fields of a row; Values binds them in a query:
// GetRecord(row, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, part.Values()).
struct VersionedKey {
    QString number;
    QString version = {};

    bool IsEmpty() const { return number.isEmpty() && version.isEmpty(); }
    // Whether this is the topmost assembly, chapter or node.
    bool IsRoot() const { return IsRootKey(number, version); }
    QStringList Values() const { return {number, version}; }

    bool operator==(const VersionedKey &) const = default;
    // By code unit, the number first.
    std::strong_ordering operator<=>(const VersionedKey &other) const
    {
        const int order = number.compare(other.number);
        return (order ? order : version.compare(other.version)) <=> 0;
    }
};
inline size_t qHash(const VersionedKey &key, size_t seed = 0)
{
    return qHashMulti(seed, key.number, key.version);
}

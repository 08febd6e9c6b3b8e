/*
 * Gives the entries of a navigation tree the keys and running numbers under which they are stored.
 * AssignNodeKeys has to run first, since the key of the node that an entry opens is what
 * AssignRunningNumbers hands down to its children as the node they lie in. Numbers are given in
 * list order, each sorting after the one before, so siblings must already stand in their final
 * order.
 */
#include "catalog/structure_node.h"

#include "base/text_table.h"
#include "catalog/viewer_start.h"

namespace
{
// The first characters of the text that take at most so many bytes.
QString FitBytes(const QString &text, qsizetype bytes)
{
    // A UTF-16 unit takes at least one byte in UTF-8, so this first cut loses nothing that could
    // fit. A negative limit gives an empty text.
    QString fitting = text.first(std::clamp<qsizetype>(bytes, 0, text.size()));
    // Half a surrogate pair must not remain at the end.
    while (!fitting.isEmpty() && (fitting.toUtf8().size() > bytes || fitting.back().isHighSurrogate()))
        fitting.chop(1);
    return fitting;
}

// A number whose digits are letters, for sorting behind a text.
QString Letters(int number)
{
    QString letters;
    // Runs at least once, so that 0 gives "a"; 25 gives "z" and 26 "ba".
    do
        letters.prepend(QChar(u'a' + number % 26));
    while (number /= 26);
    return letters;
}

// The keys of nodes, each given once.
class NodeKeys
{
public:
    explicit NodeKeys(int length) : m_length(length)
    {
        for (const QString &fixed : {u"0"_s, u"ALL"_s, catalogueRoot, diagramRoot, documentationRoot})
            Take(fixed);
    }

    QString MakeKey(const VersionedKey &from)
    {
        QString key = GetNodeName(from);
        if (key.isEmpty()) {
            // The counter is raised before use, so the first key made up is IMP2.
            do
                key = u"IMP"_s + QString::number(++m_generated);
            while (!Take(key));
            return key;
        }
        key = key.first(std::min<qsizetype>(m_length, key.size()));
        if (Take(key))
            return key;
        // Counted for each shortened key: with length 5, a second ABCDEF becomes 1_ABC and a third
        // 2_ABC. The end is cut again to make room for the number.
        int &count = m_repeated[key];
        while (true) {
            const QString prefix = QString::number(++count) + u'_';
            const QString prefixed = prefix + key.first(std::min(m_length - prefix.size(), key.size()));
            if (Take(prefixed))
                return prefixed;
        }
    }

private:
    bool Take(const QString &key)
    {
        const QString upper = UpperCaseText(key); // some databases ignore the case of letters
        if (m_taken.contains(upper))
            return false;
        m_taken.insert(upper);
        return true;
    }

    const int m_length;
    int m_generated = 1;
    QSet<QString> m_taken;
    QHash<QString, int> m_repeated; // how often a key was given with a number in front
};

void AssignKeysBelow(const TStructurCreatorNodeObject::List &entries, NodeKeys &keys)
{
    for (const auto &entry : entries) {
        const auto opensSomething = [](const auto &child) { return !child->start.IsEmpty(); };
        // The first child that leads somewhere names the node, else the assembly of the entry
        // itself. A key that was set before is kept.
        const auto named = std::ranges::find_if(entry->children, opensSomething);
        if (entry->children.empty())
            entry->opens.clear();
        else if (entry->opens.isEmpty())
            entry->opens = keys.MakeKey(named == entry->children.end() ? entry->module : (*named)->start);
        if (std::ranges::any_of(entry->children, [](const auto &child) { return IsStructureStartType(child->type); }))
            entry->type = u"B"_s;
        // Going down only now gives the upper node the plain key when one below it wants the same.
        AssignKeysBelow(entry->children, keys);
    }
}
} // namespace

TStructurCreatorNodeObject &TStructurCreatorNodeObject::AddChild()
{
    children.push_back(std::make_unique<TStructurCreatorNodeObject>());
    children.back()->parent = this;
    return *children.back();
}

qint64 TStructurCreatorNodeObject::CountAll() const
{
    qint64 count = 1;
    for (const auto &child : children)
        count += child->CountAll();
    return count;
}

std::span<const StructureEntryType> GetStructureEntryTypes()
{
    static const StructureEntryType types[] = {
        {sePartsCatalogue, u"K"_s, u"!!Teilekatalog"_s, u"STRUCT_K"_s, u"TEILEKATALOG"_s, u"ZorIvadiRaduziv_32"_s,
         u"VIEWER\\Optic\\Texte\\Teilekatalog"_s, u"!!&Teilekatalog"_s},
        {seCircuitDiagram, u"E"_s, u"!!Schaltplan"_s, u"STRUCT_E"_s, u"CIRCUIT_DIAGRAM"_s, u"ImgEDocu_32"_s,
         u"VIEWER\\Optic\\Texte\\EDocu"_s, u"!!&Schaltplan"_s},
        {seDocumentation, u"D"_s, u"!!Dokumentation"_s, u"STRUCT_D"_s, u"DOKUMENTATION"_s, u"ImgDocu_32"_s,
         u"VIEWER\\Optic\\Texte\\Doku"_s, u"!!&Dokumentation"_s},
    };
    return types;
}

const StructureEntryType &GetStructureEntryType(StructureEntry kind)
{
    // The kind serves as an index, so the table must list the kinds in the order of the
    // enumeration.
    return GetStructureEntryTypes()[kind - sePartsCatalogue];
}

void AssignNodeKeys(const TStructurCreatorNodeObject::List &tree, int keyLength)
{
    NodeKeys keys(keyLength);
    AssignKeysBelow(tree, keys);
}

std::optional<QString> MakeRunningNumber(const QString &sortText, const std::optional<QString> &previous, int count,
                                         int maxLength)
{
    const int letters = int(Letters(count).size()) + 1;
    // Room for the letters is kept free even when none are added, so that a later sibling with the
    // same text can still append them.
    const int room = std::max(0, maxLength - letters);
    const QString base = FitBytes(sortText, room);
    if (!previous || CompareNaturalNoCase(base, *previous) > 0)
        return base;
    if (letters > maxLength)
        return std::nullopt;

    const QString &last = *previous;
    // Tried in turn: the entry's own text, the previous number without its letters, which
    // continues that series, and the previous number with further letters behind it.
    for (const QString &prefix :
         {base, FitBytes(last.chopped(std::min<qsizetype>(letters, last.size())), room), FitBytes(last, room)}) {
        // Padding with spaces gives all letters the same width. With count 3 they take two
        // characters, from " a" to " d".
        const auto candidate = [&](int number) { return prefix + Letters(number).rightJustified(letters); };
        const auto follows = [&](int number) { return CompareNaturalNoCase(candidate(number), last) > 0; };
        if (follows(0))
            return candidate(0);
        if (!follows(count))
            continue;
        // Finds the smallest number that follows: low never does, high always does. After "Pump a"
        // with count 3, the range 0 to 3 shrinks to 0 and 1, which gives "Pump b".
        int low = 0;
        int high = count;
        while (high - low > 1) {
            const int middle = low + (high - low) / 2;
            (follows(middle) ? high : low) = middle;
        }
        return candidate(high);
    }
    return std::nullopt;
}

const TStructurCreatorNodeObject *AssignRunningNumbers(const TStructurCreatorNodeObject::List &entries,
                                                       const QString &node, int maxLength)
{
    const TStructurCreatorNodeObject *previous = nullptr;
    for (const auto &entry : entries) {
        const auto number = MakeRunningNumber(
            entry->sortText, previous ? std::optional(previous->number) : std::nullopt, int(entries.size()), maxLength);
        // The first entry gets a number in any case, so previous is not null here.
        if (!number)
            return previous;
        entry->node = node;
        entry->number = *number;
        if (const auto *last = AssignRunningNumbers(entry->children, entry->opens, maxLength))
            return last;
        previous = entry.get();
    }
    return nullptr;
}

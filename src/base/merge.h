#pragma once

#include <QMap>
#include <QStringList>

// What several people have made of the same values: as they were loaded here, as they are here now, and as they are
// stored by now. They are known by names; one that is missing is new or was deleted. Only what was changed here takes
// the place of what is stored. Where others have changed the same to something else, theirs counts unless keepMine is
// set, and its name is added to both.
//
// A row with values of its own is merged value by value; in both they follow its name behind a tab. What only makes
// sense as a whole, such as an item with its price and sum, has to be one value.
template <typename Value>
QMap<QString, Value> MergeChanges(const QMap<QString, Value> &loaded, const QMap<QString, Value> &mine,
                                  const QMap<QString, Value> &stored, bool keepMine, QStringList &both)
{
    const auto find = [](const QMap<QString, Value> &values, const QString &name) {
        const auto found = values.constFind(name);
        return found == values.cend() ? nullptr : &*found;
    };
    const auto isSame = [](const Value *a, const Value *b) { return a && b ? *a == *b : a == b; };
    QMap<QString, Value> merged = stored;
    QStringList names = loaded.keys() + mine.keys();
    names.removeDuplicates();
    for (const QString &name : std::as_const(names)) {
        const Value *former = find(loaded, name);
        const Value *own = find(mine, name);
        const Value *others = find(stored, name);
        if (isSame(own, former) || isSame(own, others))
            continue;
        if constexpr (requires { typename Value::mapped_type; }) {
            if (former && own && others) {
                QStringList values;
                merged[name] = MergeChanges(*former, *own, *others, keepMine, values);
                for (const QString &value : std::as_const(values))
                    both << name + u'\t' + value;
                continue;
            }
        }
        const bool isBoth = !isSame(others, former);
        if (isBoth)
            both << name;
        if (isBoth && !keepMine)
            continue;
        if (own)
            merged[name] = *own;
        else
            merged.remove(name);
    }
    return merged;
}

// The same for lists, whose order is one more value, named orderName. What was added comes behind the row that it was
// put behind. NameOf tells by what people know a row.
template <typename List, typename NameOf>
List MergeLists(const List &loaded, const List &mine, const List &stored, NameOf nameOf, const QString &orderName,
                bool keepMine, QStringList &both)
{
    QStringList names[3];
    QMap<QString, typename List::value_type> rows[3];
    for (int i = 0; const List *list : {&loaded, &mine, &stored}) {
        for (const auto &row : *list) {
            QString name = nameOf(row);
            while (rows[i].contains(name))
                name += u'\'';
            names[i] << name;
            rows[i].insert(name, row);
        }
        ++i;
    }
    const auto orderOf = [&](QStringList list) { // of what all have
        list.removeIf([&](const QString &name) {
            return std::ranges::any_of(rows, [&](const auto &known) { return !known.contains(name); });
        });
        return QMap<QString, QStringList>{{orderName, list}};
    };
    const auto merged = MergeChanges(rows[0], rows[1], rows[2], keepMine, both);
    QStringList order =
        MergeChanges(orderOf(names[0]), orderOf(names[1]), orderOf(names[2]), keepMine, both)[orderName];
    for (const QStringList &list : {names[1], names[2]}) {
        qsizetype place = 0;
        for (const QString &name : list) {
            if (!order.contains(name))
                order.insert(place, name);
            place = order.indexOf(name) + 1;
        }
    }
    List result;
    for (const QString &name : std::as_const(order)) {
        if (const auto row = merged.constFind(name); row != merged.cend())
            result.push_back(*row);
    }
    return result;
}

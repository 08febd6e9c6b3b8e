#pragma once

#include "base/containers.h"
#include "db/db_base.h"

// Rows that people put in order: the entries of a parts list, the children of a chapter, the hotspots of a drawing. The
// order is stored as a number in each row, from database version 4.6 on as an integer, before as a text of five digits.
class TVakDatenSatzListMitReihenfolge
{
public:
    virtual ~TVakDatenSatzListMitReihenfolge() = default;

    virtual int Count() const = 0;
    virtual QString GetSequenceText(int index) const = 0;
    // -123 when the row has no field for it; then the number is ignored when it is set.
    virtual int GetSequenceNumber(int index) const = 0;
    virtual void SetSequenceText(int index, const QString &text) = 0;
    virtual void SetSequenceNumber(int index, int number) = 0;
    // Added to the list and still without a number. The owner clears both marks after renumbering.
    virtual bool IsNewEntry(int index) const = 0;
    // The number is no longer right, because the entry has moved.
    virtual bool NeedsNewNumber(int index) const = 0;
    virtual void SetNewEntry(int index, bool value) = 0;
    virtual void SetNeedsNewNumber(int index, bool value) = 0;
};

bool DbVersionAtLeast46(TVakDbsBase &database);

// Gives numbers to the entries that need them and changes as few others as it can. True when an entry that had a number
// got another one. Raises CVException, and changes nothing, when the list is too long for the numbers.
bool RenumberSequence(TVakDatenSatzListMitReihenfolge &list, TVakDbsBase &database);
// The same for plain numbers in their order; below 0 means "needs a number". wide: integers, not texts of five digits.
void AssignSequenceNumbers(TIntList &values, bool wide);

// For an entry that gets its final text when the list is renumbered: "@" and four digits.
QString NewUniqueSequenceText(const TVakDatenSatzListMitReihenfolge &list);
bool ContainsSequenceText(const TVakDatenSatzListMitReihenfolge &list, const QString &text);

// Before database version 4.6 the number is part of a row's key: rows that exchange theirs must not meet on the way.
// savedText is that of the stored row, empty for a new one; update writes the row with the text that it has now.
void MoveSequenceRows(TVakDatenSatzListMitReihenfolge &list, TVakDbsBase &database,
                      const std::function<QString(int index)> &savedText, const std::function<void(int index)> &update);

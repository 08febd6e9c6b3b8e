/*
 * Turns the order of a list into numbers, filling the gaps between those that can stay.
 * RenumberSequence reads the entries as plain numbers, with negative marks for those that need
 * one, has AssignSequenceNumbers replace the marks and writes the result back to the list. The
 * database version decides between integers with wide steps and texts of five digits. For the
 * texts, MoveSequenceRows has to run before the caller stores the rows under their final numbers.
 */
#include "db/sequence_list.h"

#include "base/number_date_text.h"

namespace
{
// In the lists of numbers: an entry that has none yet, and one that loses the number it has.
constexpr int newNumber = -1;
constexpr int lostNumber = -123;

constexpr int LargestNumber(bool wide)
{
    return wide ? 2'000'000'000 : 99'999;
}

// Keeps even a long list below the largest number: as texts, 999 rows end at 9,990 and 9,999 rows
// at 49,995. From 10,000 rows on, texts follow each other without space between them.
int StepFor(qsizetype count, bool wide)
{
    if (count < 1'000)
        return wide ? 1'000 : 10;
    if (count < 10'000)
        return wide ? 100 : 5;
    return wide && count < 100'000 ? 10 : 1;
}

// Keeps every number that is above the one before it.
void RenumberAll(QList<qint64> &values, int step)
{
    qint64 previous = 0;
    for (qsizetype i = 0; i < values.size(); ++i) {
        // Marks are negative and so end up here too. At a step of 10 the list 20, 10, 30 becomes
        // 20, 25, 30, but 20, 10, 21 becomes 20, 30, 40, as nothing fits between 20 and 21.
        if (values.at(i) <= previous) {
            const qint64 next = i + 1 < values.size() ? values.at(i + 1) : 0;
            values[i] = next > previous + 1 ? (next + previous) / 2 : previous + step;
        }
        previous = values.at(i);
    }
}

// Spreads the entries without number between their neighbours. Where these lie too close together, the following ones
// give up their numbers too.
void FillGap(QList<qint64> &values, int step)
{
    const auto isMark = [](qint64 value) { return value < 0; };
    const auto begin = std::ranges::find_if(values, isMark);
    const qint64 previous = begin == values.begin() ? 0 : begin[-1];
    auto end = std::find_if_not(begin, values.end(), isMark);
    // To get a step of at least 1, n entries need n + 1 free numbers. In 10, -1, -1, 12, 20 there
    // is one before 12, so 12 is given up; the nine before 20 then give a step of 2 and the list
    // 10, 12, 14, 16, 20.
    while (end != values.end() && *end - previous - 1 < end - begin + 1)
        ++end;
    const qint64 gapStep = end == values.end() ? step : (*end - previous - 1) / (end - begin + 1);
    for (qint64 number = previous + gapStep; auto &value : std::ranges::subrange(begin, end)) {
        value = number;
        number += gapStep;
    }
}

bool NeedsRenumbering(const TVakDatenSatzListMitReihenfolge &list, bool wide)
{
    QSet<int> numbers;
    int previous = 0;
    for (int i = 0; i < list.Count(); ++i) {
        if (list.IsNewEntry(i) || list.NeedsNewNumber(i))
            return true;
        // Integers must be above 0 and distinct, but their order is not tested here; texts must
        // ascend.
        if (wide) {
            const int number = list.GetSequenceNumber(i);
            if (number <= 0 || numbers.contains(number))
                return true;
            numbers.insert(number);
        } else {
            const QString text = list.GetSequenceText(i);
            if (!IsIntegerText(text) || text.toInt() <= previous)
                return true;
            previous = text.toInt();
        }
    }
    return false;
}

int UsableNumber(const TVakDatenSatzListMitReihenfolge &list, int index, bool wide)
{
    if (list.NeedsNewNumber(index))
        return lostNumber;
    if (list.IsNewEntry(index))
        return newNumber;
    const QString text = wide ? QString() : list.GetSequenceText(index);
    if (!wide && !IsIntegerText(text))
        return lostNumber;
    const int number = wide ? list.GetSequenceNumber(index) : text.toInt();
    return number <= LargestNumber(wide) ? number : lostNumber;
}
} // namespace

bool DbVersionAtLeast46(TVakDbsBase &database)
{
    return database.GetConfig().GetDataBaseVersion() >= 4.6;
}

bool RenumberSequence(TVakDatenSatzListMitReihenfolge &list, TVakDbsBase &database)
{
    const bool wide = DbVersionAtLeast46(database);
    if (!NeedsRenumbering(list, wide))
        return false;
    TIntList old;
    for (int i = 0; i < list.Count(); ++i)
        old << UsableNumber(list, i, wide);
    TIntList numbers = old;
    // Raises its exception before anything has been written to the list. The copy in old stays as
    // it was for the comparison below.
    AssignSequenceNumbers(numbers, wide);
    bool changed = false;
    for (int i = 0; i < list.Count(); ++i) {
        // As an integer, a lost number was none that anybody could know.
        changed |= numbers.at(i) != old.at(i) && (wide ? old.at(i) >= 0 : old.at(i) != newNumber);
        if (wide)
            list.SetSequenceNumber(i, numbers.at(i));
        else
            list.SetSequenceText(i, IntToStr5(numbers.at(i)));
    }
    return changed;
}

void AssignSequenceNumbers(TIntList &values, bool wide)
{
    const int step = StepFor(values.size(), wide);
    QList<qint64> numbers(values.begin(), values.end());
    int gaps = 0;
    bool ascending = true;
    qint64 previous = 0;
    for (qsizetype i = 0; i < numbers.size(); ++i) {
        if (numbers.at(i) < 0) {
            // Counts the first mark of a run, so neighbouring marks make one gap. FillGap can
            // handle a single gap among ascending numbers, RenumberAll takes the other cases.
            gaps += i == 0 || numbers.at(i - 1) >= 0;
        } else {
            ascending = ascending && numbers.at(i) > previous;
            previous = numbers.at(i);
        }
    }
    if (gaps > 1 || !ascending)
        RenumberAll(numbers, step);
    else if (gaps == 1)
        FillGap(numbers, step);

    const qint64 largest = LargestNumber(wide);
    // The numbers ascend by now, so the last is the largest. As texts, 99995 followed by a new
    // entry gives 100005, and the two become 10 and 20.
    if (!numbers.isEmpty() && numbers.last() > largest) {
        // No space is left at the end: the list is numbered anew from the start.
        if (numbers.size() * step > largest)
            throw CVException(u"Maximum Current Number encountered."_s);
        for (qsizetype i = 0; i < numbers.size(); ++i)
            numbers[i] = (i + 1) * step;
    }
    values = TIntList(numbers.begin(), numbers.end());
}

QString NewUniqueSequenceText(const TVakDatenSatzListMitReihenfolge &list)
{
    const auto format = [](int number) { return u'@' + QString::number(number).rightJustified(4, u'0'); };
    // With three entries this tries "@0004" first, then "@0001" and upwards until one is free.
    QString text = format(list.Count() + 1);
    for (int number = 1; ContainsSequenceText(list, text); ++number)
        text = format(number);
    return text;
}

bool ContainsSequenceText(const TVakDatenSatzListMitReihenfolge &list, const QString &text)
{
    for (int i = 0; i < list.Count(); ++i) {
        if (list.GetSequenceText(i) == text)
            return true;
    }
    return false;
}

void MoveSequenceRows(TVakDatenSatzListMitReihenfolge &list, TVakDbsBase &database,
                      const std::function<QString(int)> &savedText, const std::function<void(int)> &update)
{
    if (DbVersionAtLeast46(database))
        return;
    for (int i = 0; i < list.Count(); ++i) {
        const QString text = list.GetSequenceText(i);
        if (savedText(i).isEmpty() || savedText(i) == text)
            continue;
        // Two rows that exchange 00010 and 00020 are first stored as "@0000" and "@0001", which
        // frees both old keys. The final text goes back into the list alone; storing it is left to
        // the caller.
        list.SetSequenceText(i, u'@' + QString::number(i).rightJustified(4, u'0'));
        update(i);
        list.SetSequenceText(i, text);
    }
}

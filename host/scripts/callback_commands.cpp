/*
 * Turns the words of a script into typed calls of the library's procedures, and what they give
 * back into lines. Entry takes the signature of a procedure and builds a function from it: one
 * Argument object per parameter takes its words from the Call, turns into the parameter and adds
 * its result in Finish, after which AddResult adds the return value. Procedures keeps these
 * functions by number for the command call. The other commands bypass all this and run a job or
 * work on the values and lists of the library object.
 */
#include "host/scripts/callback_commands.h"

#include "host/library/plugin_library.h"
#include "host/library/run_job.h"

#include "base/string_lists.h"
#include "config/program_settings.h"
#include "db/api_records.h"
#include "hostlink/host_records.h"

// A script calls a procedure of the library by its number in the record:
//
//     call 440 1 EN 100
//
// It gives the arguments that the procedure reads, in their order. Results come back a line each: first what the
// procedure wrote into its buffers and flags, then what it returned.

namespace
{
// The words of the script and what came back.
struct Call {
    const PluginLibrary &library;
    QStringList words;
    QStringList results;

    // Words that are left out read as empty texts, and so as 0 for numbers; a script may drop
    // arguments at the end.
    QString Next() { return words.isEmpty() ? QString() : words.takeFirst(); }
};

// How a script gives and gets a value of each type. Each object stands for one argument while the call runs; Finish
// adds what it got.
template <typename Type>
struct Argument;

// A text; "list:a|b" is a list and "list:NAME|value" a record.
template <>
struct Argument<HostText> {
    explicit Argument(Call &call)
    {
        constexpr auto listMark = "list:"_L1;
        const QString word = call.Next();
        const bool isList = word.startsWith(listMark);
        // Of use only with the mark, since a plain word is passed whole. An empty rest is handled
        // apart, because split would make one empty item of it.
        const QString items = word.mid(listMark.size());
        m_chars.reset(isList ? WideStringsToNullBasedStringW(items.isEmpty() ? QStringList() : items.split(u'|'))
                             : NewWideChars(word));
    }
    // The pointer is valid only as long as this object, which therefore has to outlive the call.
    operator HostText() const { return m_chars.get(); }
    void Finish(Call &) {}

private:
    ApiChars m_chars;
};

template <>
struct Argument<const char *> {
    explicit Argument(Call &call) : m_text(call.Next().toUtf8()) {}
    operator const char *() const { return m_text.constData(); }
    void Finish(Call &) {}

private:
    const QByteArray m_text;
};

template <typename Number>
requires std::is_integral_v<Number>
struct Argument<Number> {
    // A word that is no number gives 0, and a value too large for the type is cut: 300 becomes 44
    // in an unsigned byte.
    explicit Argument(Call &call) : m_value(Number(call.Next().toLongLong())) {}
    operator Number() const { return m_value; }
    void Finish(Call &) {}

private:
    const Number m_value;
};

// A text that is changed in its place.
template <>
struct Argument<char *> {
    // Filled up with zeros to the full capacity, so that the procedure can write a longer text
    // than it got; a text beyond the capacity is cut off.
    explicit Argument(Call &call) : m_text(call.Next().toUtf8()) { m_text.resize(HostTextCapacity, 0); }
    operator char *() { return m_text.data(); }
    // Passed as a plain pointer, the text ends at its first zero; the whole array would bring the
    // padding along.
    void Finish(Call &call) { call.results << QString::fromUtf8(m_text.constData()); }

private:
    QByteArray m_text;
};

// A buffer; it is empty unless the word "text:..." says what stands in it.
template <>
struct Argument<char16_t *> {
    explicit Argument(Call &call)
    {
        constexpr auto textMark = "text:"_L1;
        // The word is taken only with its mark. Otherwise it stays for the next parameter: a 5
        // here is left for a number that follows.
        if (!call.words.isEmpty() && call.words.first().startsWith(textMark))
            CopyTextToWideBuffer(call.Next().mid(textMark.size()), m_buffer.get(), HostLongTextCapacity);
    }
    operator char16_t *() const { return m_buffer.get(); }
    void Finish(Call &call) { call.results << QString::fromUtf16(m_buffer.get()); }

private:
    ApiChars m_buffer = ApiChars(AllocApiWideBuffer(HostLongTextCapacity));
};

template <typename Number>
requires std::is_integral_v<Number>
struct Argument<Number *> {
    // Takes no word, so a script leaves this parameter out.
    explicit Argument(Call &) {}
    operator Number *() { return &m_value; }
    void Finish(Call &call) { call.results << QString::number(m_value); }

private:
    // In a signed type -1 shows that the procedure wrote nothing, where 0 could be an answer.
    Number m_value = -1;
};

// A list that the library makes.
template <>
struct Argument<char16_t **> {
    explicit Argument(Call &) {}
    operator char16_t **() { return &m_list; }
    void Finish(Call &call)
    {
        // Read before the release, which ends the list's life. The library made the memory, so the
        // library must free it.
        call.results << NullBasedStringWToWideStrings(m_list).join(u'|');
        call.library.Call(HostCallback::ReleaseText, m_list);
    }

private:
    char16_t *m_list = nullptr;
};

// A window of that name, which is opened; without a name null.
template <>
struct Argument<QWidget *> {
    explicit Argument(Call &call)
    {
        const QString name = call.Next();
        if (name.isEmpty())
            return;
        // Not owned here: the window stays after the call and is deleted when it is closed or when
        // its parent goes.
        m_window = new QWidget(QApplication::activeWindow(), Qt::Window);
        m_window->setAttribute(Qt::WA_DeleteOnClose);
        m_window->setObjectName(name);
        m_window->show();
    }
    operator QWidget *() const { return m_window; }
    void Finish(Call &) {}

private:
    QWidget *m_window = nullptr;
};

// An entry of a parts list: "ASSEMBLY|VERSION|RUNNING NUMBER".
template <>
struct Argument<const TRelInfoRecord *> {
    explicit Argument(Call &call)
    {
        // value gives an empty text for a part that is left out: A1|2 has no running number.
        const QStringList texts = call.Next().split(u'|');
        FillRelInfoRecord(m_record, {.dataKey = Settings::partsListInfoKey,
                                     .assembly = {texts.value(0), texts.value(1)},
                                     .runningNumber = texts.value(2)});
    }
    operator const TRelInfoRecord *() const { return &m_record; }
    // A destructor could not do this, as it would also run for the temporary from which the tuple
    // takes its element.
    void Finish(Call &) { FreeRelInfoRecord(m_record); }

private:
    TRelInfoRecord m_record;
};

template <typename Number>
requires std::is_integral_v<Number>
void AddResult(Call &call, Number result)
{
    call.results << QString::number(result);
}

// The rows are read before the release, for the set goes back to the library. A null set gives no
// lines.
void AddResult(Call &call, HostRecordSet records)
{
    TVakRecords rows;
    if (records)
        ApiTextsToRecords(records, rows);
    for (const TVakRecord &row : rows)
        call.results << row.GetAsText();
    call.library.Call(HostCallback::ReleaseRecords, records);
}

using Procedure = std::function<void(Call &call)>;

// Takes Result and Parameters from the entry's type. A procedure of a new kind needs an Argument
// for each parameter type and an AddResult for its result; without them its line in Procedures
// does not compile.
template <typename Result, typename... Parameters>
std::pair<const int, Procedure> Entry(CallbackEntry<Result(Parameters...)> entry)
{
    return {entry.number, [entry](Call &call) {
                // Looked up at each call, so the map depends on no library, and a missing
                // procedure is an error only when a script calls it.
                auto *procedure = call.library.Find(entry);
                if (!procedure)
                    throw CVException(u"the library does not offer this procedure"_s);
                // Braces keep the order of the words.
                std::tuple<Argument<Parameters>...> arguments{Argument<Parameters>(call)...};
                // The arguments turn into parameters only here, when they have their final place
                // in the tuple. Taken earlier, the address of a member such as m_value would point
                // into a temporary.
                std::apply(
                    [&](auto &...argument) {
                        if constexpr (std::is_void_v<Result>) {
                            procedure(argument...);
                            (argument.Finish(call), ...);
                        } else {
                            // The result waits until the buffers are added, left to right: if a
                            // procedure writes Brake into its buffer and returns 3, the script
                            // gets Brake, then 3.
                            const Result result = procedure(argument...);
                            (argument.Finish(call), ...);
                            AddResult(call, result);
                        }
                    },
                    arguments);
            }};
}

const std::map<int, Procedure> &Procedures()
{
    using namespace HostCallback;
    // Built once, at the first use. Two entries with the same number would leave just one of them,
    // without an error.
    static const std::map<int, Procedure> procedures = {
        Entry(CheckHostVersion),
        Entry(IsHostTooOld),
        Entry(QueryClose),
        Entry(MoveToMonitor),
        Entry(SetElevated),
        Entry(HostCallback::GetJavaClassPath),
        Entry(DatabaseChanged),
        Entry(FilterChanged),
        Entry(LanguageChanged),
        Entry(ApplicationEvent),
        Entry(TranslateInPlace),
        Entry(CheckStart),
        Entry(AdjustStart),
        Entry(CheckUpdates),
        Entry(RunCommand),
        Entry(CanCreateMedia),
        Entry(IsEmptyText),
        Entry(HasDocuments),
        Entry(GetDocumentLinks),
        Entry(CopyDocument),
        Entry(GetHeadingCount),
        Entry(GetHeadingInfo),
        Entry(GetHeadingText),
        Entry(GetEmptyText),
        Entry(IsImportTableHandled),
        Entry(AdjustImportRecord),
        Entry(PrepareImportGraphicFile),
        Entry(CopyImportFile),
        Entry(GetPrintFieldCount),
        Entry(IsPrintFieldOffered),
        Entry(GetPrintFieldInfo),
        Entry(GetPrintFieldValue),
        Entry(EndPrint),
        Entry(GetAssemblyCommandCount),
        Entry(GetAssemblyCommandInfo),
        Entry(ExecuteAssemblyCommand),
        Entry(CheckDestinationModule),
        Entry(SelectDestinationModule),
        Entry(IsSchematicsInfoType),
        Entry(HasSchematicsInfo),
        Entry(ShowSchematicsInfo),
        Entry(FindMechanicalLinks),
        Entry(FilterExists),
        Entry(FilterPasses),
        Entry(GetFilterFields),
        Entry(SetFilterEnabled),
        Entry(RelInfoGetCount),
        Entry(RelInfoGetEntry),
        Entry(RelInfoCreate),
        Entry(RelInfoFree),
        Entry(RelInfoEmbedPanelForm),
        Entry(RelInfoEmbedDetailForm),
        Entry(RelInfoSetData),
        Entry(RelInfoSaveSettings),
        Entry(RelInfoLoadSettings),
        Entry(RelInfoHasContent),
        Entry(RelInfoHasContentEx),
        Entry(RelInfoSetValue),
        Entry(RelInfoGetValue),
        Entry(RelInfoCommand),
        Entry(RelInfoGetPreferredSize),
    };
    return procedures;
}
} // namespace

QList<ScriptCommand> CallbackCommands(PluginLibrary &library)
{
    const auto call = [&library](const QStringList &arguments) {
        const auto found = Procedures().find(arguments.first().toInt());
        if (found == Procedures().end())
            throw CVException(u"scripts cannot call the procedure %1"_s.arg(arguments.first()));
        // A fresh state for each call: from 440 1 EN 100 the words 1, EN and 100 are left for the
        // arguments.
        Call state{library, arguments.mid(1), {}};
        found->second(state);
        return state.results;
    };
    const auto job = [&library](const QStringList &arguments) {
        RunJob(library, arguments);
        return QStringList();
    };
    const auto value = [&library](const QStringList &arguments) {
        library.values.insert(arguments.first(), arguments.mid(1).join(u' '));
        return QStringList();
    };
    const auto valueList = [&library](const QStringList &arguments) {
        // The name alone prints, so this command cannot set an empty list; an unknown name prints
        // nothing. In text-list below the name alone does set an empty one.
        if (arguments.size() == 1)
            return library.valueLists.value(arguments.first());
        library.valueLists.insert(arguments.first(), arguments.mid(1));
        return QStringList();
    };
    const auto textList = [&library](const QStringList &arguments) {
        library.textLists.insert(arguments.first(), arguments.mid(1));
        return QStringList();
    };
    // The functions hold the library by reference, so it must outlive the commands.
    return {
        {u"call"_s, u"NUMBER [ARGUMENT...]"_s, u"call a procedure of the library with what it reads"_s, call},
        {u"job"_s, u"NAME [TEXT...]"_s, u"let the authoring program do a long job by itself, as batches do"_s, job},
        {u"value"_s, u"NAME VALUE..."_s, u"set a value of the program's state that the library can ask for"_s, value},
        {u"value-list"_s, u"NAME [VALUE...]"_s, u"print or set a list that program and library share"_s, valueList},
        {u"text-list"_s, u"NAME [TEXT...]"_s, u"set a list of names that the library can ask for"_s, textList},
    };
}

#include "host/browsing/notes_panel.h"

#include "base/app_loop.h"
#include "base/translation.h"

#include <QScrollBar>
#include <QTextEdit>

namespace
{
// Adds them as HTML, each below its title. Where there is none in the language, its reader has written it before he
// chose this one.
void AddNotes(QStringList &notes, TVakDbs &database, const QString &language, const QString &type,
              const VersionedKey &subject)
{
    TVakRecords rows;
    if (!subject.IsEmpty())
        database.GetRecords(rows, u"NOTIZ"_s, {u"N_TYP"_s, u"N_KVARI"_s, u"N_KVER"_s},
                            {type, subject.number, subject.version});
    rows.SortByFields({u"N_LFDNR"_s});
    const QStringList languages = QStringList(language) + database.GetConfig().GetLanguagesFallback();
    const auto rank = [&](const TVakRecord &row) {
        const qsizetype place = languages.indexOf(row.Value(u"N_SPRACH"_s));
        return place < 0 ? languages.size() : place;
    };
    QMap<QString, const TVakRecord *> translations; // by the number of the note
    for (const TVakRecord &row : rows) {
        const TVakRecord *&note = translations[row.Value(u"N_LFDNR"_s)];
        if (!note || rank(row) < rank(*note))
            note = &row;
    }
    for (const TVakRecord *row : std::as_const(translations)) {
        const QString title = row->Value(u"N_TITEL"_s).toHtmlEscaped();
        notes << u"<p><b>"_s + title + u"</b><br>"_s +
                     row->Value(u"N_TEXT"_s).toHtmlEscaped().replace(u'\n', u"<br>"_s) + u"</p>"_s;
    }
}
} // namespace

NotesPanel::NotesPanel() : m_text(new QTextEdit)
{
    setObjectName(u"NotesPanel"_s);
    SetCaption(u"!!Notizen"_s, true);
    SetMinimizeButtonVisible(false);
    m_text->setObjectName(u"Notes"_s);
    m_text->setReadOnly(true);
    m_text->setFrameShape(QFrame::NoFrame);
    auto *layout = new QVBoxLayout(GetContent());
    layout->setContentsMargins({});
    layout->addWidget(m_text);
    hide();
}

void NotesPanel::Show(TVakDbs &database, const QString &language, const VersionedKey &assembly,
                      const VersionedKey &part)
{
    QStringList notes;
    AddNotes(notes, database, language, u"M"_s, part);
    AddNotes(notes, database, language, u"S"_s, assembly);
    m_text->setHtml(notes.join(QString()));
    setVisible(!notes.isEmpty());
    // The panel gets its size later, and the text would not begin at its top then.
    AppLoop::Post(this, [this] { m_text->verticalScrollBar()->setValue(0); });
}

#include "moc_notes_panel.cpp"

/*
 * Shows two modal windows, one to choose and run a report and one to edit its SQL, each with a
 * result grid embedded. The choosing window holds the loaded reports; after a confirmed edit it
 * saves the whole list and loads it again, so what is on screen comes from the configuration. The
 * editor works on a copy and passes it to the caller's report only on OK. Both windows clear their
 * grid before a report runs, because the grid reads its cells straight from the report object.
 */
#include "reports/forms/reports_dialog.h"

#include "base/translation.h"
#include "db/user_rights.h"
#include "reports/forms/result_grid.h"
#include "reports/user_reports.h"
#include "ui/choice_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"

#include <QFontDatabase>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSplitter>

namespace
{
// False when the user gives up; the parameter keeps its value then.
bool AskParameter(TReportsQueryObject &report, int index)
{
    QString value = report.GetParamValue(index);
    if (!ExecuteInputQuery(TranslateText(u"!!Parameter"_s), report.GetParamName(index), value))
        return false;
    report.SetParamValue(index, value);
    return true;
}

QLabel *NewLabel(const QString &text, QWidget *edit)
{
    auto *label = new QLabel(text);
    label->setBuddy(edit);
    return label;
}

// Edits one report. TakeOver moves the fields into m_copy, Test runs m_copy, and OK assigns it to
// m_report; when the window is cancelled the caller's report is as it was.
class TFormReportEditReport : public TVakForm
{
public:
    TFormReportEditReport(QObject *owner, TReportQuerySQL &report);

private:
    bool TakeOver();
    void Test();

    TReportQuerySQL &m_report;
    TReportQuerySQL m_copy; // with what is being edited
    QLineEdit *const EditCaption;
    QPlainTextEdit *const EditSQL;
    TFormReportGridResult *const m_result;
};

TFormReportEditReport::TFormReportEditReport(QObject *owner, TReportQuerySQL &report)
    : TVakForm(owner), m_report(report), EditCaption(Named(u"EditCaption"_s, new QLineEdit(report.Caption))),
      EditSQL(Named(u"EditSQL"_s, new QPlainTextEdit(report.GetSQL()))), m_result(new TFormReportGridResult(this))
{
    setObjectName(u"FormReportEditReport"_s);
    setWindowTitle(u"!!Auswertung bearbeiten"_s);
    EditSQL->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    EditSQL->setTabChangesFocus(true);

    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] {
        if (!TakeOver())
            return;
        // Assign takes the caption and the SQL only, so values typed in for a test do not get into
        // the caller's report.
        m_report.Assign(m_copy);
        accept();
    };
    buttons->AddCustomButton(u"btnTest"_s, u"!!Testen"_s, [this] { Test(); });

    auto *question = new QWidget;
    auto *questionLayout = new QVBoxLayout(question);
    questionLayout->setContentsMargins({});
    questionLayout->addWidget(NewLabel(u"!!Name der Auswertung:"_s, EditCaption));
    questionLayout->addWidget(EditCaption);
    questionLayout->addWidget(
        NewLabel(u"!!SQL (Parameter werden mit # getrennt. Beispiel: matno = '#Matnumber#')"_s, EditSQL));
    questionLayout->addWidget(EditSQL);
    auto *answer = new QWidget;
    m_result->EmbedInto(answer);
    auto *parts = new QSplitter(Qt::Vertical);
    parts->setChildrenCollapsible(false);
    parts->addWidget(question);
    parts->addWidget(answer);
    LayOutDialog(this, nullptr, buttons)->addWidget(parts);
    PrepareLayout();
    ResizeToText(110, 34);
    AskBeforeLoss();
}

// False, with a message, when something is missing.
bool TFormReportEditReport::TakeOver()
{
    // Returns false so that the checks below can report, set the focus and leave in one statement.
    const auto complain = [](QWidget *edit, const QString &message) {
        edit->setFocus();
        ShowErrorBox(TranslateText(message));
        return false;
    };
    if (EditCaption->text().trimmed().isEmpty())
        return complain(EditCaption, u"!!Die Bezeichnung darf nicht leer sein"_s);
    const QString sql = EditSQL->toPlainText();
    if (sql.trimmed().isEmpty())
        return complain(EditSQL, u"!!Das SQL-Statement darf nicht leer sein"_s);
    m_copy.Caption = EditCaption->text();
    // An example: after a test with matno = 12, a change to the caption alone keeps 12 as the
    // proposal for the next test, while a change to the SQL empties all parameters. The first call
    // finds m_copy without SQL and therefore sets it.
    if (sql != m_copy.GetSQL()) // else its parameters keep their values
        m_copy.SetSQL(sql);
    return true;
}

void TFormReportEditReport::Test()
{
    // Comes before TakeOver and Execute, since both change m_copy, which the grid may still be
    // reading from the previous test.
    m_result->Clear();
    if (!TakeOver())
        return;
    // Giving up on one question does not stop the test: that parameter keeps its earlier value and
    // the next one is asked. Start in the other window stops instead.
    for (int i = 0; i < m_copy.GetParamCount(); ++i)
        AskParameter(m_copy, i);
    m_copy.Execute(GetDbs());
    m_result->ShowResult(m_copy); // also what there was when the user cancelled
}

bool EditReport(QObject *owner, TReportQuerySQL &report)
{
    return TFormReportEditReport(owner, report).ShowModal();
}

// Chooses, runs and manages the reports. A position in m_names is also the position in m_reports,
// so both must be filled together and in the same order; Reload does this.
class TFormReportShowReport : public TVakForm
{
public:
    explicit TFormReportShowReport(QObject *owner);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void Reload();
    void SaveAndReload();
    void UpdateButtons();
    TReportsQueryObject *Selected() const;
    // Null when nothing is selected, and also when the selected report is not one in SQL. Such a
    // report can be run, but not edited or deleted.
    TReportQuerySQL *SelectedSQL() const { return dynamic_cast<TReportQuerySQL *>(Selected()); }
    void Start();
    void NewReport();
    void Edit();
    void Delete();

    TReportsQueryObjectList m_reports;
    QComboBox *const m_names;
    QPushButton *const m_start;
    QAction *m_new;
    QAction *m_edit;
    QAction *m_delete;
    TFormReportGridResult *const m_result;
};

TFormReportShowReport::TFormReportShowReport(QObject *owner)
    : TVakForm(owner), m_names(Named(u"comboQueries"_s, new DropDownList)),
      m_start(Named(u"btnStart"_s, new QPushButton(u"!!Starten"_s))), m_result(new TFormReportGridResult(this))
{
    setObjectName(u"FormReportShowReport"_s);
    setWindowTitle(u"!!Auswertungen"_s);
    connect(m_names, &QComboBox::currentIndexChanged, this, [this] { UpdateButtons(); });
    connect(m_start, &QPushButton::clicked, this, Guarded(this, &TFormReportShowReport::Start));

    auto *action = Named(u"btnAction"_s, new QPushButton(u"!!Aktion"_s));
    // An auto-default button becomes the default while it has the focus; Enter would then open
    // this menu instead of starting the report.
    action->setAutoDefault(false);
    auto *menu = new QMenu(action);
    // Creates a menu command and returns it, so that UpdateButtons can enable and disable it
    // later.
    const auto add = [&](const QString &name, const QString &caption, const auto method) {
        QAction *command = menu->addAction(caption, this, Guarded(this, method));
        command->setObjectName(name);
        return command;
    };
    m_new = add(u"ButtonNew"_s, u"!!Neu"_s, &TFormReportShowReport::NewReport);
    m_edit = add(u"ButtonEdit"_s, u"!!Bearbeiten"_s, &TFormReportShowReport::Edit);
    m_delete = add(u"ButtonDelete"_s, u"!!Löschen"_s, &TFormReportShowReport::Delete);
    action->setMenu(menu);

    auto *choice = new QHBoxLayout;
    choice->addWidget(NewLabel(u"!!Name der Auswertung:"_s, m_names));
    choice->addWidget(m_names, 1);
    choice->addWidget(m_start);
    choice->addWidget(action);
    auto *answer = new QWidget;
    m_result->EmbedInto(answer);
    QVBoxLayout *layout = LayOutDialog(this, nullptr, new TCVButtonPanel(dsWizard, {btSchliessen}));
    layout->addLayout(choice);
    layout->addWidget(answer, 1);
    PrepareLayout();
    ResizeToText(120, 34);
    // Must stay behind the creation of the menu: Reload calls UpdateButtons, which uses the three
    // actions, and these have no value until then.
    Reload();
}

// Enter starts the report, and does not close the window.
void TFormReportShowReport::showEvent(QShowEvent *event)
{
    TVakForm::showEvent(event);
    m_start->setDefault(true);
}

void TFormReportShowReport::Reload()
{
    const int selected = m_names->currentIndex();
    // The grid may point to one of the reports that the next line destroys, so it has to let go
    // first.
    m_result->Clear();
    m_reports = LoadUserReports(GetConfig());
    m_names->clear();
    for (const auto &report : m_reports)
        m_names->addItem(report->GetCaption());
    // Keeps the position as far as the new list allows. With position 2 and two reports left it
    // becomes 1; with -1 and some reports it becomes 0. For an empty list both limits are -1,
    // which selects nothing and keeps the lower limit from exceeding the upper one.
    m_names->setCurrentIndex(std::clamp(selected, std::min(0, m_names->count() - 1), m_names->count() - 1));
    // Needed besides the signal of the box, which is not sent when the index stays the same, as
    // with a list that was empty and still is.
    UpdateButtons();
}

void TFormReportShowReport::SaveAndReload()
{
    // Loading afterwards creates new report objects, so parameter values entered since the last
    // loading are lost here.
    SaveUserReports(m_reports, GetConfig());
    Reload();
}

void TFormReportShowReport::UpdateButtons()
{
    const bool canEdit = GetUserAdmin().HasRight(u"Reports\\Edit"_s);
    // Running a report needs only a selection; the right is needed for the three commands that
    // change the list.
    m_start->setEnabled(Selected());
    m_new->setEnabled(canEdit);
    m_edit->setEnabled(canEdit && SelectedSQL());
    m_delete->setEnabled(canEdit && SelectedSQL());
}

TReportsQueryObject *TFormReportShowReport::Selected() const
{
    const int index = m_names->currentIndex();
    // The box can have no selection (-1), and the upper check covers the time when box and list
    // are not yet filled alike.
    return index < 0 || index >= int(m_reports.size()) ? nullptr : m_reports[size_t(index)].get();
}

void TFormReportShowReport::Start()
{
    m_result->Clear();
    // Not checked for null: UpdateButtons disables the button while nothing is selected.
    TReportsQueryObject &report = *Selected();
    for (int i = 0; i < report.GetParamCount(); ++i) {
        // Stops the whole run. Values confirmed before that stay in the report and are proposed
        // next time.
        if (!AskParameter(report, i))
            return;
    }
    // After a cancelled run the grid stays empty, although the report keeps the rows read so far.
    if (report.Execute(GetDbs()))
        m_result->ShowResult(report);
}

void TFormReportShowReport::NewReport()
{
    auto report = std::make_unique<TReportQuerySQL>();
    if (!EditReport(this, *report))
        return;
    // Only a confirmed report joins the list; a cancelled one is destroyed with the local pointer.
    m_reports.push_back(std::move(report));
    SaveAndReload();
}

void TFormReportShowReport::Edit()
{
    // SelectedSQL is not null here, because the command is enabled only for a report in SQL.
    if (EditReport(this, *SelectedSQL()))
        SaveAndReload();
}

void TFormReportShowReport::Delete()
{
    m_reports.erase(m_reports.begin() + m_names->currentIndex());
    SaveAndReload();
}
} // namespace

void ShowReportsDialog(QObject *owner)
{
    TFormReportShowReport(owner).ShowModal();
}

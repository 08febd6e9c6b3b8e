/*
 * Builds the form for an Oracle connection: the controls are made, tied to stored settings and
 * then laid out in a column. Add and m_settings.Join are given a setting together with its
 * control, so nothing here loads or saves a value by itself. The controls must exist before they
 * are joined, since the joins work on pointers to them.
 */
#include "dbbackends/forms/oracle_config_dialog.h"

#include "dbbackends/database_settings.h"
#include "dbbackends/forms/name_combo.h"
#include "dbbackends/oracle_backend.h"
#include "dbbackends/server_list.h"
#include "ui/form_helpers.h"

#include <QPlainTextEdit>

TDialogOracleConfigNative::TDialogOracleConfigNative(TVakDbsDatabaseSQLOracleNative &backEnd, QObject *owner)
    : TConfigureForm(backEnd, owner)
{
    setObjectName(u"DialogOracleConfigNative"_s);
    setWindowTitle(u"!!Oracle-Datenbank konfigurieren"_s);
    auto *alias = Named(u"EditAlias"_s, new NameCombo);
    alias->setMinimumWidth(TextWidth(*this, 40));
    // Only handed over here. The aliases are read when the list opens, so the form itself does not
    // wait for them.
    alias->OnLookUp = LoadOracleAliases;
    auto *tableOwner = Named(u"EditTableSpace"_s, new QLineEdit(Settings::oracleOwner.defaultValue));
    auto *inserts = Named(u"CheckBoxDeleteInsert"_s, new QCheckBox(u"!!Delete/Insert anstatt Update verwenden"_s));
    auto *clobs = Named(u"CheckBoxUseClobs"_s, new QCheckBox(u"!!Oracle CLOBS verwenden"_s));
    auto *statements = Named(u"EditSessionInit"_s, new QPlainTextEdit);
    statements->setLineWrapMode(QPlainTextEdit::NoWrap);
    statements->setFixedHeight(5 * fontMetrics().lineSpacing());
    // Otherwise the key would type a tab into the statements, and nobody could leave the box with
    // it.
    statements->setTabChangesFocus(true);

    Add(serverAlias, Settings::oracleAlias, alias->lineEdit());
    Add(serverTableSpace, Settings::oracleOwner, tableOwner);
    Add(useDeleteInsteadOfUpdate, Settings::oracleInsertsForUpdate, inserts);
    Add(useCLOBS, Settings::oracleClobs, clobs);
    // One statement per line. Empty lines are dropped on the way to the setting, so "A", an empty
    // line and "B" are stored as two entries and come back as two adjacent lines.
    m_settings.Join(
        Settings::oracleInitStatements, [=] { return statements->toPlainText().split(u'\n', Qt::SkipEmptyParts); },
        [=](const QStringList &lines) { statements->setPlainText(lines.join(u'\n')); });

    const auto box = [](const QString &caption, QWidget *content) {
        auto *group = new QGroupBox(caption);
        (new QVBoxLayout(group))->addWidget(content);
        return group;
    };
    auto *controls = new QVBoxLayout;
    controls->addWidget(box(u"!!Alias (aus tnsnames.ora)"_s, alias));
    controls->addWidget(box(u"!!Owner der Tabellen"_s, tableOwner));
    controls->addWidget(inserts);
    controls->addWidget(clobs);
    controls->addWidget(MakeLoginButton(false), 0, Qt::AlignLeft);
    controls->addWidget(box(u"!!Session Initialisierung"_s, statements));
    Arrange(controls, new QFormLayout);
}

#include "moc_oracle_config_dialog.cpp"

#include "ui/edit_control.h"

#include "db/field_types.h"
#include "db/model/enum_set.h"
#include "dbbackends/native_database.h"
#include "support/catalogue/test_catalogue.h"
#include "support/event_loop.h"
#include "support/modal_window.h"
#include "support/scripted_user.h"
#include "ui/enum_edits.h"
#include "ui/field_mapping.h"
#include "ui/language_edits.h"

#include <QtTest/QTest>

namespace
{
struct EditControls : testing::Test, TestCatalogue {
    EditControls()
    {
        config.WriteStringList(u"DATABASE\\LANGUAGES"_s, {u"DE"_s, u"EN"_s});
        AddField(u"X_ENUM"_s, dtEnum);
        AddField(u"X_SET"_s, dtEnumSet);
        for (const QString &token : {u"C"_s, u"B"_s, u"A"_s}) {
            TVakMultiSprache texts;
            texts.SetText(u"DE"_s, u"Text "_s + token);
            const QString number = database.StoreMultiSprache(u"ENUM.E_TEXT"_s, token, {}, texts, nullptr);
            database.InsertRecord(u"ENUM"_s, {{u"E_NAME"_s, u"Farbe"_s}, {u"E_TOKEN"_s, token}, {u"E_TEXT"_s, number}},
                                  nullptr);
        }
        for (const QString &field : {u"MAT.X_ENUM"_s, u"MAT.X_SET"_s})
            database.InsertRecord(u"ENUMLINK"_s, {{u"E_FELD"_s, field}, {u"E_VALUE"_s, u"Farbe"_s}}, nullptr);
        vis.Init(&config, &database);
    }

    void AddField(const QString &name, quint8 type)
    {
        TVakDataBaseDescription description = *config.GetDataBaseDescription();
        description.AddField(u"MAT"_s, name, {}, 100, type, 0, ltUserDefined, false);
        config.WriteDataBaseDescription(description);
    }
    std::unique_ptr<TCVEditControl> New(const QString &name, EditControlMode mode = emRecord, bool multiSelect = false)
    {
        const EditControlOptions options{.mode = mode, .language = u"DE"_s, .multiSelect = multiSelect};
        return std::make_unique<TCVEditControl>(database, vis, name.section(u'.', 0, 0), name.section(u'.', 1), options,
                                                &mask);
    }

    TVisObject vis;
    QWidget mask;
};
} // namespace

TEST_F(EditControls, TakeAndGiveStoredValues)
{
    const struct {
        QString field;
        QStringList values;
    } cases[] = {
        {u"MAT.M_MATNR"_s, {u"4711"_s, {}}},
        {u"MAT.M_BESTFLAG"_s, {u"1"_s, u"0"_s}},
        {u"PREISE.P_PREIS"_s, {u"1234.50"_s, {}, u"1.234,56"_s}},
        {u"KATALOG.K_SEQNR"_s, {u"12"_s, {}, u"12 a"_s}},
        {u"KATALOG.K_EBENE"_s, {u"BAUGRUPPE"_s, {}}},
        {u"MAT.X_ENUM"_s, {u"B"_s, {}, u"X"_s}},
        {u"MAT.X_SET"_s, {u"<SOE>B</SOE><SOE>A</SOE>"_s, {}, u"<SOE>X</SOE><SOE>A</SOE>"_s}},
        {u"DOKU.D_SPRACH"_s, {u"DE"_s, {}, u"XX"_s}},
        {u"POOL.P_SPRACH"_s, {u"DE"_s, {}}},
        {u"POOL.P_USAGE"_s, {u"3D"_s, {}, u"XY"_s}},
        {u"ENUM.E_SHOWICON"_s, {u"2"_s, {}}},
        {u"BEST_H.B_DATUM"_s, {u"20240229"_s, {}, u"20240230"_s}},
        {u"BEST_H.B_ART"_s, {u"1"_s, u"17"_s}},
        {u"BEST_H.B_VERSAND"_s, {{}, u"Bahn"_s}},
    };
    for (const auto &test : cases) {
        const auto control = New(test.field);
        for (const QString &value : test.values) {
            control->SetValue(value);
            EXPECT_EQ(control->GetValue(), value) << qPrintable(test.field);
        }
    }
    EXPECT_THROW(New(u"POOL.P_DATA"_s), CVException);
}

TEST_F(EditControls, StoreNumbersWithAPointWhateverPeopleWrite)
{
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale(QLocale::German));
    AddField(u"X_WEIGHT"_s, dtFloat);
    const auto control = New(u"MAT.X_WEIGHT"_s);
    auto &edit = *qobject_cast<TextFieldEdit *>(control->GetEdit());
    control->SetValue(u"3.5"_s);
    EXPECT_EQ(edit.GetText() + u' ' + control->GetValue(), u"3,5 3.5"_s);
    edit.SetText(u"12,500"_s);
    EXPECT_EQ(control->GetValue(), u"12.500"_s);
}

TEST_F(EditControls, EditTextsInAllLanguagesOfTheDatabase)
{
    TVakMultiSprache texts;
    texts.SetText(u"DE"_s, u"Schraube"_s);
    const QString number = database.StoreMultiSprache(u"MAT.M_TEXTNR"_s, u"1"_s, {}, texts, nullptr);
    const auto control = New(u"MAT.M_TEXTNR"_s);
    control->SetValue(number);
    EXPECT_EQ(control->GetValue(), u"Schraube"_s);
    const auto *edit = qobject_cast<TCVSprachEditWithTextId *>(control->GetEdit());
    ASSERT_TRUE(edit);
    EXPECT_EQ(edit->GetMultiSprache().GetLanguages(), (QStringList{u"DE"_s, u"EN"_s}));
    EXPECT_FALSE(qobject_cast<TCVSprachEdit *>(New(u"MAT.M_TEXTNR"_s, emSearch)->GetEdit()));
}

TEST_F(EditControls, KeepTheOrderInWhichEntriesAreTicked)
{
    const auto control = New(u"MAT.X_SET"_s);
    auto &edit = dynamic_cast<TCVEnumCheckComboBox &>(*control->GetEdit());
    mask.show();
    auto *list = edit.findChild<QComboBox *>();
    QTest::keyClick(list, Qt::Key_F4);
    QTest::keyClick(list->view(), Qt::Key_Down);
    QTest::keyClick(list->view(), Qt::Key_Space);
    QTest::mouseClick(list->view()->viewport(), Qt::LeftButton, {},
                      list->view()->visualRect(list->model()->index(0, 0)).center());
    EXPECT_TRUE(list->view()->isVisible());
    QTest::keyClick(list->view(), Qt::Key_Return);
    EXPECT_EQ(control->GetValue(), u"<SOE>B</SOE><SOE>A</SOE>"_s);
    EXPECT_EQ(edit.GetTickedText(), u"Text B, Text A"_s);

    // The click that opens the list ends over an entry, which keeps its tick.
    QTest::mousePress(list, Qt::LeftButton);
    QTest::mouseRelease(list->view()->viewport(), Qt::LeftButton, {},
                        list->view()->visualRect(list->model()->index(0, 0)).center());
    EXPECT_EQ(edit.GetTickedText(), u"Text B, Text A"_s);
    list->hidePopup();
    edit.SetValue(EncodeSoeStrings({u"<b>X</b>"_s}));
    EXPECT_TRUE(list->toolTip().contains(u"&lt;b&gt;X"_s)) << qPrintable(list->toolTip());
    edit.SetValue(u"<SOE>B</SOE><SOE>A</SOE>"_s);

    const auto *sort = edit.findChild<QToolButton *>();
    QTimer::singleShot(0, [&] {
        sort->menu()->actions().constFirst()->trigger();
        sort->menu()->close();
    });
    QTest::keyClick(list, Qt::Key_F2);
    EXPECT_EQ(control->GetValue(), u"<SOE>A</SOE><SOE>B</SOE>"_s);
}

TEST_F(EditControls, BecomeConditionsOfASearch)
{
    TStuecklistenFelder columns;
    QStringList values;
    const auto add = [&](const QString &name, const QString &value, quint8 type, bool exact = false) {
        columns.Clear();
        values.clear();
        TStuecklistenFeld column(name);
        column.ExactSearch = exact;
        column.SearchDisjunctive = true;
        const auto control = New(name, emSearch, true);
        control->SetValue(value);
        const bool added = AddSearchConditions(columns, values, column, *control, type,
                                               {.wildcardFlags = swStart | swEnd, .vis = &vis});
        EXPECT_EQ(added, !values.isEmpty());
        EXPECT_EQ(columns.Count(), values.size());
        return values;
    };
    EXPECT_EQ(add(u"MAT.M_MATNR"_s, u"  "_s, dtString), QStringList());
    EXPECT_EQ(add(u"MAT.M_MATNR"_s, u" abc "_s, dtString), QStringList(u"*abc*"_s));
    EXPECT_EQ(add(u"MAT.M_MATNR"_s, u"abc"_s, dtString, true), QStringList(u"abc"_s));
    EXPECT_EQ(add(u"MAT.M_BESTFLAG"_s, u"0"_s, dtBoolean), QStringList(u"0"_s));
    EXPECT_EQ(add(u"MAT.M_BESTFLAG"_s, {}, dtBoolean), QStringList());
    EXPECT_EQ(add(u"PREISE.P_PREIS"_s, {}, dtPrice), QStringList());
    EXPECT_EQ(add(u"MAT.X_ENUM"_s, u"<SOE>C</SOE><SOE>A</SOE>"_s, dtEnum), (QStringList{u"C"_s, u"A"_s}));
    EXPECT_EQ(add(u"MAT.X_SET"_s, u"<SOE>C</SOE><SOE>A</SOE>"_s, dtEnumSet),
              (QStringList{u"*<SOE>C</SOE>*"_s, u"*<SOE>A</SOE>*"_s}));
}

TEST_F(EditControls, OfferTextsWhileTheUserTypes)
{
    QString given;
    const auto offer = [&](QStringList &list, const QString &table, const QString &text, const QString &field) {
        given = text;
        list = {table + field + text, u"Schraube"_s};
        return text != "no"_L1;
    };
    New(u"MAT.M_MATNR"_s, emSearch)->SetAutoCompleteHandler(offer); // without completion nothing asks
    config.WriteBool(u"DATABASE\\Suche\\AutoCompletion"_s, true);
    const auto control = New(u"MAT.M_MATNR"_s, emSearch);
    control->SetAutoCompleteHandler(offer);
    mask.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&mask));
    auto *line = control->GetEdit()->findChild<QLineEdit *>();
    line->setFocus();
    QTest::keyClicks(line, u"n"_s);
    ASSERT_TRUE(line->completer()->popup()->isVisible());
    QTest::keyClicks(line->completer()->popup(), u"o"_s);
    EXPECT_FALSE(line->completer()->popup()->isVisible());
    QTest::keyClick(line, Qt::Key_Backspace);
    QTest::keyClick(line->completer()->popup(), Qt::Key_Down);
    QTest::keyClick(line->completer()->popup(), Qt::Key_Down);
    QTest::keyClick(line->completer()->popup(), Qt::Key_Return);
    EXPECT_EQ(control->GetValue(), u"Schraube"_s);

    AddField(u"X_WEIGHT"_s, dtFloat);
    const auto weight = New(u"MAT.X_WEIGHT"_s, emSearch);
    weight->SetAutoCompleteHandler(offer);
    line = weight->GetEdit()->findChild<QLineEdit *>();
    line->setFocus();
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale(QLocale::German));
    QTest::keyClicks(line, u"1"_s);
    QTest::keyClicks(line->completer()->popup(), u",5"_s);
    EXPECT_EQ(line->completer()->popup()->model()->index(0, 0).data(), u"MATX_WEIGHT1,5"_s);
    EXPECT_EQ(given, u"1.5"_s) << "as it is stored";
}

TEST_F(EditControls, RefuseWhatSeparatesTokens)
{
    const auto control = New(u"ENUM.E_TOKEN"_s);
    QTest::keyClicks(control->GetEdit()->findChild<QLineEdit *>(), u"a;b,c"_s);
    EXPECT_EQ(control->GetValue(), u"abc"_s);
}

TEST_F(EditControls, MapFieldsToOthers)
{
    TVakForm owner;
    owner.SetConfig(&config);
    TDBMappingConfigurationList list;
    TConfigItem &item = list.AddItem();
    WhenModal([](QDialog &window) {
        ScriptedUser user;
        user.Expect(u"Das Feld darf nicht leer sein"_s);
        QTest::keyClick(&window, Qt::Key_Return);
        window.findChild<FieldEdit *>(u"EditSourceDBFeld"_s)->SetValue(u"K_WERK"_s);
        window.findChild<FieldEdit *>(u"EditDestDBFeld"_s)->SetValue(u"S_WERK"_s);
        window.findChild<FieldEdit *>(u"cbxUpperLower"_s)->SetValue(u"2"_s);
        QTest::keyClick(&window, Qt::Key_Return);
    });
    ASSERT_TRUE(list.EditItem(item, owner));
    list.SaveToConfig(config, u"TEST\\Map"_s);
    config.DeleteKey(u"TEST\\Map\\Elem0\\CharCase"_s);
    TDBMappingConfigurationList loaded;
    loaded.LoadFromConfig(config, u"TEST\\Map"_s);
    EXPECT_EQ(loaded.GetItem(0).GetCellText(0, {}), u"K_WERK -> S_WERK"_s);
    EXPECT_EQ(list.GetMapping(0).CharCase, ecLowerCase);
    EXPECT_EQ(loaded.GetMapping(0).CharCase, ecUpperCase);
}

/*
 * Checks the data behind printing without any window: trees of print objects that are saved and
 * loaded again, values handed down from parent to child, page numbering, row filters and text
 * patterns. Small classes made for the tests stand in for real print objects, so that a tree needs
 * just one text property. Objects go through a config file in a temporary folder, from which a
 * second tree is loaded to see what really was stored.
 */
#include "print/page_engine.h"
#include "print/print_data.h"
#include "print/print_tree.h"
#include "print/row_filter.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
class Title : public PrintPropertyOf<Title>
{
public:
    QString GetClassName() const override { return u"Title"_s; }
    void Assign(const TPrintProperty &source) override { Value = Same(source).Value; }
    bool IsEqual(const TPrintProperty &other) const override { return Value == Same(other).Value; }
    bool IsDefault() const override { return Value.isEmpty(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override { Value = config.ReadString(key); }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteString(key, Value); }
    QString GetDisplayText() const override { return Value; }
    void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) override
    {
        // A value that differs from the parent's old one was set on its own and stays, and so does
        // everything below it.
        if (!IsEqual(oldValue))
            return;
        // The old value is copied before Assign overwrites it, because the children have to
        // compare themselves with it in turn.
        const std::unique_ptr<TPrintProperty> before = CreateCopy();
        Assign(newValue);
        PropagateToChildren(*before);
    }

    QString Value;

protected:
    void TakeInheritedValue() override
    {
        // Without a property above, the value is left as it is.
        if (const TPrintProperty *above = FindInheritedProperty())
            Assign(*above);
    }
};

class Block : public TPrintConfigBaseObject
{
public:
    QString GetClassName() const override { return u"TestBlock"_s; }
    Title *title = nullptr;

protected:
    void CreateProperties() override { title = &AddProperty<Title>(u"Title"_s, {}); }
};

struct PrintObjects : testing::Test {
    PrintObjects()
    {
        config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
        // The name equals what GetClassName returns and what is stored as ClassName, so that
        // loading can create the children again.
        RegisterPrintClass<Block>(u"TestBlock"_s);
    }

    // Declared before the config, so the folder is destroyed after it.
    StoredTempDir folder;
    TVakConfigExe config;
};

struct CountedPages : TPrintDataObjectBase {
    CountedPages() : TPrintDataObjectBase({}) {}
    QString GetFunctionValue(const QString &, bool) override { return {}; }
    QString GetDrawingFileName() override { return {}; }
    QString GetPluginFieldValue(const QString &, const QString &) override { return {}; }
    QString GetLanguageCode(const QString &) override { return {}; }
    void FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &) override {}
    void PrepareData() override {}
    // Lists number and count for each page up to and including the last one, such as I/II II/II.
    QString Numbers() const
    {
        QStringList numbers;
        for (int page = 0; page <= GetMaxPage(); ++page)
            numbers << GetPageNumberText(page) + u'/' + GetPageCountText(page);
        return numbers.join(u' ');
    }
};
} // namespace

TEST_F(PrintObjects, KeepWhatOtherProgramsStoredBetweenThem)
{
    const QString path = u"PRINT"_s;
    const std::unique_ptr<Block> tree = MakePrintObject<Block>();
    for (const QString &text : {u"a"_s, u"b"_s, u"c"_s})
        tree->AddChild<Block>().title->Value = text;
    tree->SaveToConfig(config, path);
    // The second child now has a class nobody registered, as if a newer program had stored it.
    config.WriteString(u"PRINT\\Objects\\o2\\ClassName"_s, u"TFuture"_s);

    const std::unique_ptr<Block> loaded = MakePrintObject<Block>();
    loaded->LoadFromConfig(config, path);
    // The unknown object is not among the children, so index 1 is the third one stored, with the
    // text c.
    ASSERT_EQ(loaded->GetChildCount(), 2);
    EXPECT_EQ(loaded->ChildrenOfClass<Block>()[1]->title->Value, u"c"_s);
    loaded->AddChild<Block>();
    // With the old keys gone, o2 can come back only from what the loaded tree kept of it. It has
    // to return to its place between a and c, and the new child follows as o4.
    config.DeleteSubKeys(path);
    loaded->SaveToConfig(config, path);
    EXPECT_EQ(config.ReadString(u"PRINT\\Objects\\o2\\ClassName"_s), u"TFuture"_s);
    EXPECT_EQ(config.ReadString(u"PRINT\\Objects\\o2\\Title"_s), u"b"_s);
    EXPECT_EQ(config.ReadString(u"PRINT\\Objects\\o3\\Title"_s), u"c"_s);
    EXPECT_EQ(config.ReadString(u"PRINT\\Objects\\o4\\ClassName"_s), u"TestBlock"_s);
}

TEST_F(PrintObjects, TakeOverAnOlderSettingOnce)
{
    const QString path = u"PRINT"_s;
    const auto page = MakePrintObject<TPrintPage>();
    page->AutoA3->Value = 2;
    page->SaveToConfig(config, path);
    // Loading turns the older setting AutoA3 into the newer page size setting, here FromSize 1.
    page->LoadFromConfig(config, path);
    EXPECT_EQ(page->AutoPageSize->FromSize, 1);
    // A 0 chosen after that has to survive the next saving and loading; taking over AutoA3 again
    // would bring back the 1. The keys are deleted so that only the second saving counts.
    page->AutoPageSize->FromSize = 0;
    config.DeleteSubKeys(path);
    page->SaveToConfig(config, path);
    const auto loaded = MakePrintObject<TPrintPage>();
    loaded->LoadFromConfig(config, path);
    EXPECT_EQ(loaded->AutoPageSize->FromSize, 0);
}

TEST_F(PrintObjects, FollowAChangedValueAboveWhileTheyStillHaveTheOldOne)
{
    const std::unique_ptr<Block> tree = MakePrintObject<Block>();
    tree->title->Value = u"old"_s;
    // Children added now start with the text old, which they need in order to follow the change
    // below.
    Block &follows = tree->AddChild<Block>();
    Block &below = follows.AddChild<Block>();
    Block &differs = tree->AddChild<Block>();
    differs.title->Value = u"own"_s;
    // The copy has to be made before the new text is set, since it tells which children still have
    // the old one.
    const std::unique_ptr<TPrintProperty> before = tree->title->CreateCopy();
    tree->title->Value = u"new"_s;
    tree->title->PropagateToChildren(*before);
    EXPECT_EQ(follows.title->Value, u"new"_s);
    // This one is reached through its parent, which passes the change on after taking it.
    EXPECT_EQ(below.title->Value, u"new"_s);
    EXPECT_EQ(differs.title->Value, u"own"_s);
}

TEST(PrintPages, AreCountedInRanges)
{
    CountedPages pages;
    pages.AddPageCounter(3, false, 1);
    for (const int page : {0, 1})
        pages.SetActPage(page);
    pages.AddPageCounter(0, true, 5);
    for (const int page : {2, 3, 4})
        pages.SetActPage(page);
    // Page 3 repeats the number of the page before it, so pages 2 to 4 read 5, 5, 6 and not 5, 6,
    // 7. The count is the last number of the range, 6, and the Roman range before it keeps its
    // own.
    pages.AddUncountedPage(3);
    EXPECT_EQ(pages.Numbers(), u"I/II II/II 5/6 5/6 6/6"_s);

    TCVVPEngine engine;
    engine.NewDocument();
    for (int page = 1; page < 5; ++page)
        engine.AddPage();
    // The engine has five pages to match, 0 to 4. After the last three are gone, a new page 2
    // still belongs to the second range and starts it at 5 again.
    pages.DeletePages(2, 4, false, engine);
    pages.SetActPage(2);
    EXPECT_EQ(pages.Numbers(), u"I/II II/II 5/5"_s);
}

TEST(PrintFilters, DecideAsTheyRead)
{
    struct Case {
        QStringList words; // texts are in quotes
        bool result;
        bool isWrong = false;
    };
    // Digits compare as numbers, so A12 is above A9 although plain text order says otherwise. The
    // equals sign minds upper and lower case, like does not. And binds tighter than or: true or
    // (false and false) is true, while reading from left to right would give false. Broken or
    // empty conditions report an error but still return a result.
    const Case cases[] = {
        {{u"'A12"_s, u">"_s, u"'A9"_s}, true},
        {{u"'abc"_s, u"="_s, u"'ABC"_s}, false},
        {{u"'abc"_s, u"like"_s, u"'A*"_s}, true},
        {{u"'a"_s, u"="_s, u"'a"_s, u"or"_s, u"'a"_s, u"="_s, u"'b"_s, u"and"_s, u"'a"_s, u"="_s, u"'b"_s}, true},
        {{u"not"_s, u"("_s, u"'a"_s, u"="_s, u"'b"_s, u"or"_s, u"'a"_s, u"="_s, u"'a"_s, u")"_s}, false},
        {{u"'a"_s, u"="_s, u"'b"_s, u"and"_s}, false, true},
        {{u"'a"_s}, true, true},
        {{u"("_s, u"'a"_s, u"="_s, u"'b"_s}, true, true},
        {{}, true, true},
    };
    for (const Case &c : cases) {
        TBooleanFunction function;
        for (const QString &word : c.words) {
            // The leading quote only marks a text and is cut off; other words are operators or
            // brackets.
            if (word.startsWith(u'\''))
                function.AddStringField(word.sliced(1));
            else
                function.AddOperator(TBooleanFunction::OperatorFromText(word));
        }
        QString error;
        EXPECT_EQ(function.Evaluate(error), c.result) << c.words.join(u' ').toStdString();
        EXPECT_EQ(!error.isEmpty(), c.isWrong) << c.words.join(u' ').toStdString();
    }
}

TEST(PrintTexts, FillTheirPlaces)
{
    TPrintPropertyTextData text;
    text.FormatString = u"%2 # %1 %12"_s;
    // Places are filled in one pass, so the %2 that comes in as a value is not replaced again.
    // Only one digit is read: %12 is the first value followed by a 2. The # comes out doubled.
    EXPECT_EQ(text.FormatText({u"%2"_s, u"b"_s}, {}, {}), u"b ## %2 %22"_s);
    text.FormatString.clear();
    // With no pattern the values are joined by blanks.
    EXPECT_EQ(text.FormatText({u"a"_s, u"b"_s}, {}, {}), u"a b"_s);
}

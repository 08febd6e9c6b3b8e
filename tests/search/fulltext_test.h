#pragma once

#include "search/fulltext_process.h"

#include "support/java_test.h"
#include "support/stored_temp_dir.h"

// For tests of full-text indexes.
class FulltextTest : public JavaTest
{
protected:
    using Texts = std::map<QString, QString>; // by key

    static void Fill(TCVLuceneBase &index, const Texts &texts)
    {
        ASSERT_EQ(index.WriteOpen(!IndexExists(index.IndexPath)), 0) << qPrintable(index.GetLastError());
        for (const auto &[key, text] : texts)
            EXPECT_TRUE(index.AddTextFile(key, text, 45000)) << qPrintable(index.GetLastError());
        ASSERT_EQ(index.WriteClose(), 0) << qPrintable(index.GetLastError());
    }
    static void Fill(const QString &folder, const Texts &texts, const QString &password = {})
    {
        TCVLucene index(folder, password);
        Fill(index, texts);
    }
    static Texts Read(const QString &folder, const QString &password = {})
    {
        TCVLucene index(folder, password);
        const TCVLucene::Reading reading(index);
        EXPECT_TRUE(reading) << qPrintable(index.GetLastError());
        Texts texts;
        for (const QString &key : index.GetAllKeys())
            texts[key] = index.GetContent(key);
        return texts;
    }

    const StoredTempDir folder;
};

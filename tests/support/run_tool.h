#pragma once

#include <QProcess>
#include <gtest/gtest.h>

// What a program writes that looks into PDF files.
inline QByteArray RunTool(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished(-1));
    EXPECT_EQ(process.exitCode(), 0) << program.toStdString();
    return process.readAll();
}

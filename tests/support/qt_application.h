// Qt for a test program that includes this: its windows are drawn into memory.
#pragma once

#include <QApplication>
#include <QProcess>
#include <clocale>
#include <gtest/gtest.h>
#include <memory>

struct qt_without_screen : testing::Environment {
    int argument_count = 1;
    char name[5] = "test";
    char *arguments[2] = {name, nullptr};
    std::unique_ptr<QApplication> application;

    void SetUp() override
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_LOGGING_RULES", "default.warning=false");
        application = std::make_unique<QApplication>(argument_count, arguments);
        std::setlocale(LC_NUMERIC, "C"); // as in the editor
    }
    void TearDown() override { application.reset(); }
};
inline const testing::Environment *const qt_environment = testing::AddGlobalTestEnvironment(new qt_without_screen);

// A program with a window starts, and doesn't end by itself.
inline void expect_program_to_wait(const std::string &path)
{
    QProcess program;
    program.start(QString::fromStdString(path), {});
    EXPECT_TRUE(program.waitForStarted()) << path;
    EXPECT_FALSE(program.waitForFinished(400)) << path << ": " << program.readAllStandardError().toStdString();
    program.kill();
    program.waitForFinished();
}

// Qt for a test program that includes this: its windows are drawn into memory.
#pragma once

#include <QApplication>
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
    }
    void TearDown() override { application.reset(); }
};
inline const testing::Environment *const qt_environment = testing::AddGlobalTestEnvironment(new qt_without_screen);

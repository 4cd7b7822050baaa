/*
 * Fills bug reports from the log, from a minidump and from the description of the computer, and
 * sends them through a file and back. The fixture points the temporary folder and the cache folder
 * to the test's own folder, so a report finds just what a test has put there. The order is the
 * same throughout: write the log or the dump, call loadCrashData(), then read the report through
 * its keys.
 */
#include "Common/Application/Reports/ZKBugReport.h"

#include "Common/Application/Reports/ZKBetaChecklistEnvironment.h"
#include "Common/Application/Reports/ZKBugReportDocument.h"
#include "tests/Common/Application/SampleApplication.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKBugReportTest : public Test, protected SampleApplication {
protected:
    ZKBugReportTest() {
        setenv("TMPDIR", folder.path().c_str(), 1);
        setenv("XDG_CACHE_HOME", folder.path().c_str(), 1);
        // The minidump is looked for in this subfolder of the cache folder; it has to exist before
        // a test can write a dump into it.
        std::filesystem::create_directory(folder / "orvo");
    }
    ~ZKBugReportTest() override {
        // The log lies in the test's folder, which goes away with the base class after this body,
        // so the path is given up first.
        ZKSetLogFilePath(nullptr);
        unsetenv("TMPDIR");
        unsetenv("XDG_CACHE_HOME");
    }

    static std::string getText(ZKObject* object, const char* key) {
        auto* text = ZKCast<ZKString>(object->getValueForKey(ZKString::createWithCString(key)));
        // Keeps a missing value apart from an empty text, which would come back as "".
        return text ? text->getUTF8String() : "(none)";
    }
    void writeLog(const std::string& text) {
        folder.write("Sonoptic.log", text);
        ZKSetLogFilePath(pathOf("Sonoptic.log"));
    }

    const ZKRef<ZKBugReport> report = ZKNew<ZKBugReport>();
};

TEST_F(ZKBugReportTest, BeginsWithTheQuestionsOfTheApplication) {
    EXPECT_EQ(getText(report, "bugReport"), "(none)");
    EXPECT_EQ(getText(report, "reproducable"), "not reproducible");
    EXPECT_THAT(getText(report, "appData"), HasSubstr("Preferences File:\n\n    " + folder.path()));
    ZKBugReport::setDefaultBugReportText("ENTER DETAILS HERE..."_zk);
    EXPECT_EQ(getText(ZKNew<ZKBugReport>(), "bugReport"), "ENTER DETAILS HERE...");
    // The default text is static and would otherwise turn up in the reports of other tests.
    ZKBugReport::setDefaultBugReportText(nullptr);
}

TEST_F(ZKBugReportTest, TakesCallStacksOutOfTheLog) {
    // The line a report carries when there is a log but no dump; the first case shows that an
    // empty log does not even give that.
    const std::string noReport = "no minidump @ " + folder / "orvo/zkminidump.dmp" + "\r";
    const struct {
        std::string log;
        std::string crashLog;
    } cases[] = {
        {"", "(none)"},
        {"********** 10.05.2007 14:30\r\nhello\r\n", noReport},
        {"hello\r\n-- begin callstack ---\r\n********** 10.05.2007 14:30\r\nmain\r\n-- end callstack ---\r\nbye\r\n"
         "-- begin callstack ---\r\nrender\r\n-- end callstack ---\r\n",
         noReport + "-- begin callstack ---\rmain\r-- end callstack ---\r"
                    "-- begin callstack ---\rrender\r-- end callstack ---\r"},
        {"hello\r\n-- end callstack ---\r\n", noReport + "-- end callstack ---\r"},
        {std::string(5000, '\0') + "-- end callstack ---\r\n", noReport + "-- end callstack ---\r"},
    };
    // Text outside the markers is dropped, as is the line with the date inside a block, and \r\n
    // becomes \r. An end marker without a beginning is kept alone, and 5000 zero bytes before it
    // change nothing.
    for (const auto& [log, crashLog] : cases) {
        const ZKRef<ZKBugReport> fresh = ZKNew<ZKBugReport>();
        writeLog(log);
        fresh->loadCrashData();
        // Loading a second time must give the same text and not append the stacks again.
        fresh->loadCrashData();
        EXPECT_EQ(getText(fresh, "crashLog"), crashLog);
        EXPECT_EQ(fresh->getWinCrashLog(), nullptr);
    }
}

TEST_F(ZKBugReportTest, KeepsEverythingInItsFile) {
    folder.write("orvo/zkminidump.dmp", "signal 11");
    // A second dump with the same name, directly in the temporary folder. The report must take the
    // one from the cache subfolder, "signal 11".
    folder.write("zkminidump.dmp", "planted by another user");
    writeLog("-- begin callstack ---\r\nmain\r\n-- end callstack ---\r\n");
    // A flat sign of three UTF-8 bytes, angle brackets, a line break and a tab: characters that a
    // careless writer would lose or take for markup.
    report->setBugReport(ZKString::createWithUTF8String("Ein Ton fehlt: \xE2\x99\xAD <b>\n\tund mehr"));
    report->loadCrashData();
    report->collectSystemDescription();
    const ZKRef<ZKBugReportDocument> document = ZKNew<ZKBugReportDocument>();
    document->setReport(report);
    ASSERT_TRUE(document->writeToFile(pathOf("Mine.zkbr")));
    // "BZh" is how a bzip2 stream begins, so the file is compressed.
    EXPECT_THAT(folder.read("Mine.zkbr"), StartsWith("BZh"));

    const ZKRef<ZKBugReportDocument> copy = ZKNew<ZKBugReportDocument>();
    ASSERT_TRUE(copy->readFromFile(pathOf("Mine.zkbr")));
    for (const char* key : {"bugReport", "crashLog", "preferences", "systemDescription", "appData", "reproducable"})
        EXPECT_EQ(getText(copy->getReport(), key), getText(report, key)) << key;
    ZKData* crashReport = copy->getReport()->getWinCrashLog();
    ASSERT_TRUE(crashReport);
    // Built with an explicit length, because the data are bytes and need not end in a zero.
    EXPECT_EQ(std::string(static_cast<char*>(crashReport->bytes()), static_cast<size_t>(crashReport->getLength())),
              "signal 11");
    EXPECT_FALSE(copy->isDocumentEdited());
}

TEST_F(ZKBugReportTest, IsNotReadFromOtherFiles) {
    const ZKRef<ZKBugReportDocument> document = ZKNew<ZKBugReportDocument>();
    document->setReport(report);
    folder.write("Text.zkbr", "Dear makers,");
    // A proper archive, but with an object of another class at its root, so being readable is not
    // enough to be taken for a report.
    ASSERT_TRUE(ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(ZKNew<ZKBetaChecklistEnvironment>(),
                                                                   pathOf("Environment.zkbr")));
    for (const char* name : {"Text.zkbr", "Environment.zkbr", "Missing.zkbr"})
        EXPECT_FALSE(document->readFromFile(pathOf(name))) << name;
    // The three failed reads leave the document as it was: the same report object and no file
    // path.
    EXPECT_EQ(document->getReport(), report);
    EXPECT_EQ(document->getFilePath(), nullptr);
}

TEST_F(ZKBugReportTest, DescribesTheComputerAsTheTesterDoes) {
    ZKBetaChecklistEnvironment* environment = ZKBetaChecklistEnvironment::getSharedEnvironment();
    EXPECT_TRUE(ZKPreferences::getDefaultPreferences()->getObjectForKey("environment"_zk));
    EXPECT_EQ(environment->getEnvironmentDescription()->getUTF8String(), "");
    environment->setValueForKey("Ann"_zk, "tester"_zk);
    environment->setValueForKey("Studio"_zk, "computer"_zk);
    environment->setValueForKey("Valves"_zk, "cpu"_zk);
    // Just the fields that are filled in appear. The tester's name is set as well, but it is not
    // part of the description.
    EXPECT_EQ(environment->getEnvironmentDescription()->getUTF8String(), "Computer:Studio\nCPU:Valves");
    report->collectSystemDescription();
    // The tester's words win for computer and processor; the operating system and the memory,
    // which nobody entered, are filled in from the machine and so are matched by pattern.
    EXPECT_THAT(report->getSystemDescription()->getUTF8String(),
                MatchesRegex("Computer:Studio\nOperating-System:[^\n]+\nCPU:Valves\nRAM:[0-9]+ MB"));
}

} // namespace

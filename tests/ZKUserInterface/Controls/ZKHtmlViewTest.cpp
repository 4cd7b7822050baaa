/*
 * Tests how HTML is read into text, and a view that shows such pages, follows their links and
 * passes foreign addresses to the desktop. The fixture writes pages into a folder of its own,
 * opens the first and is itself the delegate that records links. Tests click the link at the start
 * of the text and compare what is then shown. For links that leave the view, writeOpener() puts a
 * script named xdg-open first in the PATH, and the test goes by its log or its exit code.
 */
#include "ZKUserInterface/Controls/ZKHtmlView.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Text/ZKHtmlPageView.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <cairo/cairo.h>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <thread>

namespace {

TEST(ZKHtmlTextTest, ReadsTheTextOfAPage) {
    // The cases go beyond well-formed pages: end tags left out, an unknown entity and a bare & or
    // < that stay as text, a byte that is not UTF-8 and is read as Windows-1252, and a tag that
    // never ends, which gives nothing.
    const struct {
        const char* html;
        const char* text;
    } cases[] = {
        {"", ""},
        {"<html><head><title>T</title><style>p {}</style></head><body> one\n  two</body></html>", "one two"},
        {"<h1>Title</h1><p>One<br>two</p><P CLASS='a'>three", "Title\n\nOne\ntwo\n\nthree"},
        {"<ul><li>a</li><li>b &amp; c</ul>", "\xE2\x80\xA2 a\n\xE2\x80\xA2 b & c"},
        {"&#228;&#x1F3B8;&auml;&nbsp;&nothing; &", "ä🎸ä\u00A0&nothing; &"},
        {"a < b <!-- <p> --> c <", "a < b c <"},
        {"<pre>x\n  y</pre>", "x\n  y"},
        {"<script>if (a<b) '</p>'</script>z", "z"},
        {"\xE4 in 1252", "ä in 1252"},
        {"<a href=\"x", ""},
        {"<p", ""},
    };
    const ZKPoolScope pool;
    for (const auto& [html, text] : cases) {
        const std::u16string read = ZKHtmlText::read(html).text;
        EXPECT_EQ(ZKString::createWithCharacters(read.data(), static_cast<int32_t>(read.size()))->getUTF8String(), text)
            << html;
    }
}

class ZKHtmlViewTest : public testing::Test, protected WindowFixture, private ZKHtmlViewDelegate {
protected:
    ZKHtmlViewTest() {
        std::filesystem::create_directories(folder);
        write("one.html", "<a href=\"two%20b.html\">Two</a>");
        write("two b.html", "<a href='action://play?now=1'>Play</a> <a href='#end'>End</a> <p id=end>The end");
        view->setFrame({0, 0, 200, 100});
        openFirstPage();
        view->setDelegate(this);
    }
    ~ZKHtmlViewTest() override {
        // The environment belongs to the whole process, so the PATH is put back for the tests that
        // follow.
        setenv("PATH", path.c_str(), 1);
        std::filesystem::remove_all(folder);
    }

    void write(const char* name, const char* html) { std::ofstream(folder / name) << html; }
    void openFirstPage() {
        view->setURL(ZKURL::createWithString(ZKString::createWithFormat("file://%@/one.html", getFolder())));
    }
    ZKString* getFolder() const { return ZKString::createWithUTF8String(folder.string()); }
    std::string getText() const {
        // Goes down by the first subview three times, so a view put in front of one of these would
        // break it.
        ZKView* clipView =
            static_cast<ZKView*>(view->getSubviews()->getFirstObject<ZKView>()->getSubviews()->getFirstObject());
        return clipView->getSubviews()->getFirstObject<ZKTextView>()->getString()->getUTF8String();
    }
    // The text begins 13 in from both edges of the view, and 6 more reaches into its first line; x
    // counts from the start of the text.
    void click(int x) { desktop.click({300 + 13 + x, 200 + 13 + 6}); }

    bool htmlViewWillHandleLink(ZKHtmlView*, ZKURL* url) override {
        links.push_back(url->getString()->getUTF8String());
        // False keeps the view from following an action link; the address is recorded either way.
        return !links.back().starts_with("action");
    }

    /// What the desktop is asked to open things with, until the test ends.
    void writeOpener(const char* script) {
        // The script has to be executable, and its folder comes first so that it is found before a
        // real xdg-open.
        std::filesystem::permissions(programs.write("xdg-open", script), std::filesystem::perms::owner_all);
        setenv("PATH", (programs.path() + ":" + path).c_str(), 1);
    }

    // A copy, because setenv() may replace what getenv() points to.
    const std::string path = getenv("PATH");
    const TestFolder programs;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    // The process ID keeps runs side by side apart, and the space has to survive in the addresses
    // made from this name.
    std::filesystem::path folder = std::filesystem::temp_directory_path() / ("help " + std::to_string(getpid()));
    ZKRef<ZKHtmlView> view = ZKNew<ZKHtmlView>();
    std::vector<std::string> links;
};

TEST_F(ZKHtmlViewTest, GoesFromPageToPage) {
    // The page was opened in the constructor, but its text is there only once the view is in a
    // window.
    EXPECT_EQ(getText(), "");
    window->addSubview(view);
    EXPECT_EQ(getText(), "Two");
    click(5);
    EXPECT_EQ(getText(), "Play End\n\nThe end");
    // The delegate refuses this link, so the page stays and the history gets no entry: goBack()
    // leads straight to the first page.
    click(5);
    EXPECT_EQ(links.back(), "action://play?now=1");
    EXPECT_EQ(getText(), "Play End\n\nThe end");
    view->goBack();
    EXPECT_EQ(getText(), "Two");
    view->goBack();
    view->goForward();
    EXPECT_EQ(getText(), "Play End\n\nThe end");
    view->goHome();
    EXPECT_EQ(getText(), "Two");
    EXPECT_EQ(links.size(), 2U);
}

TEST_F(ZKHtmlViewTest, FindsThePagesThatLinksNameWhateverTheirFoldersAreCalled) {
    // The name of the folder really contains %25 and #, which must not be taken for an escape or a
    // fragment.
    const std::string place = "Téléchargements 100%25 in C#/";
    std::filesystem::create_directories(folder / place / "más");
    // Each page holds its own name as text, so getText() tells which file was opened.
    for (const char* name : {"other.html", "Été 1.html", "50%20.html", "C# minor.html", "más/deep.html"})
        write((place + name).c_str(), name);
    window->addSubview(view);
    const auto follow = [&](const std::string& link) {
        write((place + "start.html").c_str(), ("<a href=\"" + link + "\">Start</a><p id=end>").c_str());
        view->setURL(ZKURL::createWithString(
            ZKString::createWithFormat("file://%@/%@start.html", getFolder(), ZKString::createWithUTF8String(place))));
        click(5);
        return getText();
    };
    const std::string encodedPlace = folder.string() + "/T%C3%A9l%C3%A9chargements%20100%2525%20in%20C%23/";
    // 50%2520.html has to be decoded once, to 50%20.html; a second time would give a space and
    // miss the file. The last two cases name the page itself and stay on it.
    const std::pair<std::string, const char*> cases[] = {
        {"other.html", "other.html"},
        {"other.html#end", "other.html"},
        {"other.html?from=start#end", "other.html"},
        {"%C3%89t%C3%A9%201.html", "Été 1.html"},
        {"Été 1.html", "Été 1.html"},
        {"%C9t%E9%201.html", "Été 1.html"}, // as old pages have it
        {"50%2520.html", "50%20.html"},
        {"C%23%20minor.html", "C# minor.html"},
        {"C%23%20minor.html#C%23", "C# minor.html"},
        {"m%C3%A1s/../m%C3%A1s/deep.html", "más/deep.html"},
        {encodedPlace + "other.html", "other.html"},
        {"file://" + encodedPlace + "other.html#end", "other.html"},
        {"file://localhost" + encodedPlace + "other.html", "other.html"},
        {"#end", "Start"},
        {"?from=start", "Start"},
    };
    for (const auto& [link, text] : cases)
        EXPECT_EQ(follow(link), text) << link;
}

TEST_F(ZKHtmlViewTest, ShowsPicturesAsWideAsThereIsRoom) {
    constexpr platform::Color red = 0xFFFF0000;
    const std::unique_ptr<platform::Surface> picture = platform::Surface::create(400, 100, false);
    picture->clear(red);
    cairo_surface_write_to_png(picture->handle(), (folder / "red é.png").c_str());
    write("one.html",
          "Here <img src=red%20%C3%A9.png alt=Red> and <img src=missing.png alt=nowhere> <img src='' alt=else>");
    window->setContentSize({600, 300});
    view->setFrame({0, 0, 600, 300});
    view->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    window->addSubview(view);
    // The loaded picture stands as a no-break space on a line of its own; the other two show their
    // alt text.
    EXPECT_EQ(getText(), "Here\n\u00A0\nand nowhere else");
    const auto getRedSize = [&] {
        window->displayIfNeeded();
        ZKSize size;
        // Each comparison adds 0 or 1, so row 60 measures the width and column 20 the height. Both
        // have to cross the picture.
        for (int x = 0; x < 600; ++x)
            size.width += pixel(x, 60) == red;
        for (int y = 0; y < 200; ++y)
            size.height += pixel(20, y) == red;
        return size;
    };
    EXPECT_EQ(getRedSize(), (ZKSize{400, 100}));
    window->setContentSize({300, 300});
    EXPECT_LT(getRedSize().width, 300);
    EXPECT_NEAR(getRedSize().height, getRedSize().width / 4, 1.5);
}

TEST_F(ZKHtmlViewTest, LeavesOtherPagesAndMailToTheDesktop) {
    writeOpener("#!/bin/sh\necho \"$1\" >> \"$0.log\"\n");
    const auto opens = [&](const char* link) {
        write("one.html", ("<a href='" + std::string(link) + "'>There</a>").c_str());
        openFirstPage();
        click(5);
        // The opener is a process of its own, so this waits for its log, up to 1000 times 10
        // milliseconds or about 10 seconds.
        for (int turn = 0; turn < 1000 && programs.read("xdg-open.log").empty(); ++turn)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        const std::string opened = programs.read("xdg-open.log");
        // The script appends, so an old log would show up in the next result.
        std::filesystem::remove(programs / "xdg-open.log");
        return opened;
    };
    window->addSubview(view);
    EXPECT_EQ(opens("https://example.org/help#part"), "https://example.org/help#part\n");
    for (const std::string page :
         {"https://example.org/100%25%20in%20C%23?q=%E2%99%AF+%C3%A9&b=2&a=1&all", "HTTP://example.org/?a"})
        EXPECT_EQ(opens(page.c_str()), page + "\n");
    EXPECT_EQ(opens("mailto:help@example.org"), "mailto:help@example.org\n");
    EXPECT_EQ(getText(), "There");
}

// Somebody may have sent it along with the page.
TEST_F(ZKHtmlViewTest, HandsNoFileToTheDesktop) {
    writeOpener("#!/bin/sh\necho \"$1\" >> \"$0.log\"\n");
    const std::filesystem::path formerFolder = std::filesystem::current_path();
    std::filesystem::create_directories(folder / "x:");
    write("x:/song.desktop", "");
    write("one.html", "<a href='x://song.desktop'>Song</a>");
    std::filesystem::current_path(folder);
    window->addSubview(view);
    EXPECT_THAT(answerAlert(desktop, "OK", [&] { click(5); }), testing::HasSubstr("No program"));
    std::filesystem::current_path(formerFolder);
    EXPECT_EQ(programs.read("xdg-open.log"), "");
}

TEST_F(ZKHtmlViewTest, SaysWhenNothingOpensAPage) {
    writeOpener("#!/bin/sh\nexit 3\n");
    write("one.html", "<a href='https://example.org/'>There</a>");
    window->addSubview(view);
    std::string message;
    // Queues itself again until the first window shows the message, and then presses OK.
    const std::function<void()> answer = [&] {
        message = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
        message.find("No program") == message.npos ? desktop.later(answer) : pressButton(desktop, "OK");
    };
    click(5);
    desktop.later(answer);
    // The failure comes from a real process while the desktop has a clock of its own, so each turn
    // gives time to both and then handles what has arrived. It ends once no step is queued, or
    // after 1000 turns.
    for (int turn = 0; turn < 1000 && desktop.hasStepsLeft(); ++turn) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        desktop.passTime(0.1);
        ZKEventLoop::getMainLoop().processWaiting();
    }
    EXPECT_THAT(message, testing::HasSubstr("No program"));
}

} // namespace

#include "Platform/AtomicFile.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKTableColumnAssoc.h"
#include "ZKUserInterface/Bindings/ZKTableViewAssoc.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Platform/TestFolder.h"

namespace {

class SamplePhrase : public ZKObject {
    ZK_OBJECT(SamplePhrase, ZKObject)
public:
    int32_t _key = 0;
};

ZK_DESCRIBE(SamplePhrase).field<&SamplePhrase::_key>("_key");

class Desktop {
public:
    Desktop() { platform::WindowSystem::install(&_desktop); }
    ~Desktop() { platform::WindowSystem::install(nullptr); }

private:
    platform::MemoryWindowSystem _desktop;
};

/// As texts that people write, with a number for each object.
std::string makeDocument(int viewCount) {
    std::string text = "{objects = ({\"@id\" = 0; \"@isa\" = ZKUIDesignerDoc; \"@rootObjects\" = 1;},"
                       "{\"@id\" = 1; \"@isa\" = ZKList; count = 1; \"@0\" = 2;},"
                       "{\"@id\" = 2; \"@isa\" = ZKView; frame = \"(ZKRect)0,0,800,600\"; \"@subviews\" = 3;},"
                       "{\"@id\" = 3; \"@isa\" = ZKList; count = " +
                       std::to_string(viewCount) + ";";
    for (int view = 0; view < viewCount; ++view)
        text += "\"@" + std::to_string(view) + "\" = " + std::to_string(10 + view) + ";";
    text += "}";
    for (int view = 0; view < viewCount; ++view)
        text += ",{\"@id\" = " + std::to_string(10 + view) + "; \"@isa\" = ZKSlider; UIDObjectName = \"Slider " +
                std::to_string(view) +
                "\"; frame = \"(ZKRect)10,10,100,20\"; maxValue = 5; actionName = play; title = Volume;}";
    return text + ");}";
}

} // namespace

ZK_COMPARE("change a value of one of 10,000 objects that a table shows", 2) {
    const Desktop desktop;
    const ZKPoolScope pool;
    const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    window->initWithStyleMask(ZKWindow::DocumentStyle);
    window->makeKeyAndOrderFront();
    window->setContentSize({400, 600});
    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, 0, 400, 600});
    window->addSubview(scrollView);
    const ZKRef<ZKTableView> table = ZKNew<ZKTableView>();
    table->addColumnWithTitle("Key"_zk, 140);
    scrollView->setDocumentView(table);

    const ZKRef<ZKList> phrases = ZKNew<ZKList>();
    for (int index = 0; index < 10000; ++index)
        phrases->addObject(ZKNew<SamplePhrase>());
    const ZKRef<ZKDisplayGroup> group = ZKNew<ZKDisplayGroup>();
    group->setObjects(phrases);
    const ZKRef<ZKTableColumnAssoc> column = ZKNew<ZKTableColumnAssoc>();
    column->setObject(table->getColumnAtIndex(0));
    column->bindAspectToKeyOfDisplayGroup("value"_zk, "key"_zk, group);
    column->establishConnection();
    const ZKRef<ZKTableViewAssoc> rows = ZKNew<ZKTableViewAssoc>();
    rows->setObject(table);
    rows->bindAspectToKeyOfDisplayGroup("displayGroup"_zk, nullptr, group);
    rows->establishConnection();
    group->redisplay();
    window->displayIfNeeded();

    int32_t key = 0;
    auto* phrase = phrases->getObjectAtIndex<SamplePhrase>(5);
    compare(
        [&] {
            const ZKPoolScope innerPool;
            group->setValueForKeyPathOfObject(ZKNumber::createWithInt(++key), phrase, "key"_zk);
            window->displayIfNeeded();
        },
        [&] { // the notice, and one cell
            const ZKPoolScope innerPool;
            phrase->setValueForKey(ZKNumber::createWithInt(++key), "key"_zk);
            table->setValue(ZKNumber::createWithInt(key), 5, 0);
            table->setNeedsDisplayInRect(table->getRectOfCell(5, 0));
            window->displayIfNeeded();
        });
    rows->breakConnection();
    column->breakConnection();
    window->close();
}

ZK_COMPARE("load a UI document of 500 views", 4) {
    const Desktop desktop;
    const ZKPoolScope pool;
    const TestFolder folder;
    const std::string document = makeDocument(500);
    platform::writeFileAtomically(folder / "Mixer.zkui", document.data(), document.size());
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Mixer.zkui"));
    ZKDictionary::createWithContentsOfFile(path)->getXMLPropertyListData()->writeToFile(path);
    compare(
        [&] {
            const ZKPoolScope innerPool;
            const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
            ZKNew<ZKUIDLoader>()->loadUserInterfaceFromPath(path, names);
            return names->getCount();
        },
        [&] {
            const ZKPoolScope innerPool;
            return ZKDictionary::createWithContentsOfFile(path)->getCount();
        });
}

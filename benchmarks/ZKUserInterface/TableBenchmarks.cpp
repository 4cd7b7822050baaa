/*
 * Times two table operations against plain code that does comparable work: opening and sorting a
 * long table, and scrolling it by a page. SampleSounds holds the rows twice, in the order of their
 * making and in the order on show, and the table asks it for counts, values and sorting.
 * TableWindow puts a window and scroll view on an in-memory desktop, and openTable must run before
 * anything uses its table. The first benchmark opens a new table in each round; the second opens
 * one and keeps it. The compared lambdas share the sample data, so rows must stay alive until
 * TableWindow ends.
 */
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "benchmarks/Support/Comparison.h"

#include <algorithm>

namespace {

constexpr int32_t rowCount = 100000;

/// What a row shows.
class SampleSound : public ZKObject {
    ZK_OBJECT(SampleSound, ZKObject)
public:
    ZKString* getName() const { return _name; }
    void setName(ZKString* name) { _name = name; }

private:
    ZKRef<ZKString> _name;
};

// The benchmark below reads names by key instead of by getter, which rests on this description of
// field and getter.
ZK_DESCRIBE(SampleSound).field<&SampleSound::_name>("_name").method<&SampleSound::getName>("getName");

/// Sorts its rows as the table's columns say.
class SampleSounds : public ZKObject, public ZKTableViewDataSource {
public:
    SampleSounds() {
        uint32_t number = 1;
        for (int32_t row = 0; row < rowCount; ++row) {
            // Unsigned arithmetic wraps at 32 bits, so each run gets the same scattered names. The
            // shift leaves 24 bits, which fit an int32_t: the first step gives 1015568748, and
            // thus "Sound 3967065".
            number = number * 1664525 + 1013904223;
            const ZKRef<SampleSound> sound = ZKNew<SampleSound>();
            sound->setName(ZKString::createWithFormat("Sound %i", static_cast<int32_t>(number >> 8)));
            sounds->addObject(sound);
        }
        shown->setList(sounds);
    }

    int32_t getNumberOfRows(ZKTableView*) override { return shown->getCount(); }
    // The column is ignored, so all four columns show the same name. The row counts in the order
    // of shown, not of sounds.
    ZKObject* getObjectValue(ZKTableView*, int32_t row, ZKTableColumn*) override {
        return shown->getObjectAtIndex<SampleSound>(row)->getName();
    }
    // Refills shown from sounds before sorting, so each sort starts from the same order and an
    // empty list of orderings brings back the unsorted rows. Only the first column is paired with
    // a key, "name". The table must reload afterwards, as the same row numbers now stand for other
    // sounds.
    void sortingDidChange(ZKTableView* table) override {
        const ZKRef<ZKList> orderings =
            table->getSortOrderings(ZKDictionary::createWithObjectsAndKeys("name"_zk, table->getColumnAtIndex(0)));
        shown->setList(sounds);
        if (orderings->getCount() > 0)
            ZKSortUsingOrderings(shown, orderings);
        table->reloadData();
    }

    const ZKRef<ZKList> sounds = ZKNew<ZKList>();
    const ZKRef<ZKList> shown = ZKNew<ZKList>();
};

/// A window full of rows, with four columns.
class TableWindow {
public:
    TableWindow() {
        platform::WindowSystem::install(&_desktop);
        _pool.emplace();
        window = ZKNew<ZKWindow>();
        window->initWithStyleMask(ZKWindow::DocumentStyle);
        window->makeKeyAndOrderFront();
        window->setContentSize({600, 600});
        scrollView = ZKNew<ZKScrollView>();
        scrollView->setFrame({0, 0, 600, 600});
        scrollView->setHasVerticalScroller(true);
        window->addSubview(scrollView);
        sounds = ZKNew<SampleSounds>();
    }
    // Takes things down by hand, since members would otherwise die only after this body, when the
    // window system is already uninstalled. References go first, then queued notifications are
    // delivered, then the pool ends, and the desktop is taken away last.
    ~TableWindow() {
        window->getRootView()->breakResponderChain();
        window->close();
        table = nullptr;
        scrollView = nullptr;
        window = nullptr;
        sounds = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        _pool.reset();
        platform::WindowSystem::install(nullptr);
    }

    // Replaces the table of a former call, so a benchmark can open a fresh one in each round. Four
    // columns of 140 take 560 of the 600 units of width, and only the first may be sorted.
    void openTable() {
        table = ZKNew<ZKTableView>();
        for (int column = 0; column < 4; ++column)
            table->addColumnWithTitle("Name"_zk, 140);
        table->getColumnAtIndex(0)->setSortingAllowed(true);
        table->setDataSource(sounds);
        table->reloadData();
        scrollView->setDocumentView(table);
        window->displayIfNeeded();
    }

    ZKRef<ZKWindow> window;
    ZKRef<ZKScrollView> scrollView;
    ZKRef<ZKTableView> table;
    ZKRef<SampleSounds> sounds;

private:
    platform::MemoryWindowSystem _desktop;
    // Optional so that the pool can begin after the desktop is installed and end before it is
    // uninstalled.
    std::optional<ZKPoolScope> _pool;
};

} // namespace

ZK_COMPARE("open a table of 100,000 rows, and sort it by a text column", 2) {
    TableWindow sample;
    compare(
        [&] {
            const ZKPoolScope pool;
            sample.openTable();
            sample.table->getColumnAtIndex(0)->setIsSorting(true);
            sample.window->displayIfNeeded();
        },
        [&] {
            const ZKPoolScope pool;
            // Bare pointers are enough here, as the sounds own their names beyond the end of the
            // pool. That also keeps the returned name valid.
            std::vector<ZKString*> names;
            for (ZKObject* sound : *sample.sounds->sounds)
                names.push_back(ZKCast<ZKString>(sound->getValueForKey("name"_zk)));
            std::stable_sort(names.begin(), names.end(), [](ZKString* a, ZKString* b) { return a->compare(b) < 0; });
            return names.back();
        });
}

ZK_COMPARE("scroll a table by a page", 1.5) {
    TableWindow sample;
    sample.openTable();
    ZKClipView* clipView = sample.scrollView->getClipView();
    const ZKRect visible = clipView->getBounds();
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(visible.width, visible.height);
    float place = 0;
    int32_t row = 0;
    compare(
        [&] {
            const ZKPoolScope pool;
            // Goes at most one page beyond 1000000 and then starts again at the top. With a page
            // of 600 the last place is 1000200.
            place = place > 1000000 ? 0 : place + visible.height;
            clipView->scrollToPointAndUpdateScrollers({0, place});
        },
        [&] {
            const ZKPoolScope pool;
            // Other rows in each round, so the same texts are not drawn again at once. The highest
            // start is 50016, which leaves plenty of rows below it for row + line.
            row = row > 50000 ? 0 : row + 32;
            image->lockFocus();
            ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
            context->setColor(ZKAppearance::getCurrentAppearance()->getWhiteColor());
            context->fillRect(image->getBounds());
            context->setColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
            ZKFont* font = ZKFont::getUserFont();
            context->setFont(font);
            // One unit more than the row, for the line drawn beneath it. The loop also draws a
            // last row that is only partly visible: a height of 610 with a pitch of 20 gives 31
            // rows.
            const float pitch = sample.table->getRowHeight() + 1;
            for (int32_t line = 0; static_cast<float>(line) * pitch < visible.height; ++line) {
                const float y = static_cast<float>(line) * pitch;
                for (int column = 0; column < 4; ++column) {
                    // Each cell has its own clip, which must be taken back before the next cell is
                    // drawn.
                    context->saveGraphicsState();
                    context->clipToRect({static_cast<float>(column) * 140, y, 140, pitch - 1});
                    // Adding the ascender turns the top of the text, 3 units below the cell's top,
                    // into the baseline.
                    context->drawString(sample.sounds->shown->getObjectAtIndex<SampleSound>(row + line)->getName(),
                                        static_cast<float>(column) * 140 + 3, y + 3 + font->getAscender());
                    context->restoreGraphicsState();
                }
                context->drawLine(0, y + pitch - 1, visible.width, y + pitch - 1);
            }
            image->unlockFocus();
        });
}

/*
 * Checks what an appearance tells and what it paints. The content is drawn on an image in memory
 * and single pixels are read back, since colors and empty spots show whether the right layer was
 * painted. The chosen style and the preferences are shared by the whole process, so the fixture
 * keeps the preferences in a folder of its own and puts back what the tests change. Notifications
 * wait in a queue: they have to be fired before they can be counted, and leftovers have to be
 * taken away before the step that is measured.
 */
#include "Common/UserInterface/Appearances/SXAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/Common/Model/SampleArchive.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::FloatNear;

namespace {

// A pixel that nothing was drawn on. Colors carry their opacity in the top byte, so an opaque
// black would be 0xFF000000 and not 0.
constexpr platform::Color nothing = 0;

/// Hears of changes, and draws what it is asked for.
class Listener : public ZKObject {
public:
    // Keeps one entry per notification; the tests look only at how many there are.
    void handleNotification(ZKNotification* notification) override { senders.push_back(notification->getSender()); }
    std::vector<ZKObject*> senders;
};

class SXAppearanceTest : public testing::Test {
protected:
    // The file is chosen before a test touches a preference, so that what it sets lands in its own
    // folder.
    SXAppearanceTest() {
        ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.xml"));
        ZKNotificationCenter::getDefaultCenter()->addObserver(listener, "ZKAppearanceDidChangeNotification"_zk);
    }
    // The style and the preferences outlive this object, so they are put back here. Doing so may
    // queue notifications of its own; they are delivered while the listener still exists and do
    // not turn up in the next test's count.
    ~SXAppearanceTest() override {
        for (const char* key : {"SXUnselectedNoteLightness", "SXNoteColor", "SXNoteBorderColor"})
            prefer(key, nullptr);
        SXAppearance::selectAppearanceStyle("Gray"_zk);
        takeChanges();
    }

    // Delivers what is queued, then returns how many notifications came since the last call and
    // empties the list. Calls that ignore the result are there to start a new count.
    size_t takeChanges() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(listener->senders, {}).size();
    }
    // The tests pass null to take a setting back.
    static void prefer(const char* key, ZKObject* value) {
        ZKPreferences::getDefaultPreferences()->setObjectForKey(value, ZKString::createWithCString(key));
    }
    // Returns the appearance in force after the choice. With a name that is unknown this is still
    // the one from before, so the result need not have the style asked for.
    static SXAppearance* select(ZKString* style) {
        SXAppearance::selectAppearanceStyle(style);
        return SXAppearance::getSharedAppearance();
    }

    /// Draws on a clear image.
    template <class Draw>
    ZKRef<ZKImage> draw(float width, float height, Draw drawContent) {
        ZKRef<ZKImage> image = ZKImage::createWithSize(width, height);
        // The content is drawn through the current graphics context, so the image must have the
        // focus for as long as drawContent runs, and must give it back before its pixels are read.
        image->lockFocus();
        drawContent();
        image->unlockFocus();
        return image;
    }

    // Declared first, so it is made before the other members and goes after them. Temporary
    // objects from the constructor and destructor bodies thus have a pool too.
    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<Listener> listener = ZKNew<Listener>();
};

} // namespace

TEST_F(SXAppearanceTest, TellsOfAnotherStyleAndOfWhatChangesIt) {
    SXAppearance* gray = select("Gray"_zk);
    EXPECT_TRUE(gray->isGray());
    takeChanges();
    // An unknown name changes nothing: the same object stays in force and nobody is told.
    EXPECT_EQ(select("Nobody's"_zk), gray);
    EXPECT_EQ(takeChanges(), 0U);
    EXPECT_FALSE(select("Blue"_zk)->isGray());
    EXPECT_EQ(takeChanges(), 1U);

    const struct {
        ZKString* style;
        const char* key;
        // How many notifications the change of the preference brings. Only the custom style takes
        // its note color from the preferences, while the lightness counts for the blue one as
        // well; the zoom is no matter of appearance.
        size_t changes;
    } cases[] = {
        {"Blue"_zk, "SXNoteColor", 0},   {"Blue"_zk, "SXUnselectedNoteLightness", 1},
        {"Custom"_zk, "SXNoteColor", 1}, {"Custom"_zk, "SXUnselectedNoteLightness", 1},
        {"Custom"_zk, "SXZoom", 0},
    };
    for (const auto& [style, key, changes] : cases) {
        select(style);
        // Choosing the style may have queued a notification, as may taking back the preference in
        // the round before. Both are dropped here, so that only the new value is counted.
        takeChanges();
        prefer(key, ZKNumber::createWithFloat(0.5F));
        EXPECT_EQ(takeChanges(), changes) << key;
        prefer(key, nullptr);
    }
}

TEST_F(SXAppearanceTest, ShowsThePlayPositionOnAnyCanvas) {
    for (const char* style : {"Gray", "Flat"}) {
        SXAppearance* appearance = select(ZKString::createWithCString(style));
        // With equal colors the line at the play position could not be seen.
        EXPECT_FALSE(appearance->getPlayPositionColor()->isEqual(appearance->getCanvasColor())) << style;
    }
}

TEST_F(SXAppearanceTest, ColorsNotesFromTheirEdgeToTheirMiddle) {
    // A note 40 pixels high, all of it as loud: the layers lie around its middle.
    const std::vector<float> envelope(30, 20);
    // The image is 42 high, so the middle lies at 21 and the edge of the note at 21 - 20 = 1. That
    // is why the outline is looked for in row 1 and the middle line in row 21.
    const auto drawNote = [&](SXAppearance::NoteState state, bool isMuted = false, bool isActive = true) {
        return draw(30, 42, [&] {
            SXAppearance::getSharedAppearance()->drawNoteBlob({30, 42}, envelope, state, isMuted, isActive, 200, 0.1F);
        });
    };
    select("Gray"_zk);
    const ZKRef<ZKImage> plain = drawNote(SXAppearance::PlainNote);
    keepPicture(*plain->getSurface(), "note-gray");
    EXPECT_EQ(plain->getSurface()->pixel(15, 1), 0xFF7F0000) << "its outline is dark red";
    // The notes are red here, so the green part tells how pale a pixel is: 0 in the dark outline,
    // more towards white.
    const auto getGreen = [](const ZKRef<ZKImage>& image, int y) {
        return image->getSurface()->pixel(15, y) >> 8 & 0xFF;
    };
    // Rows 4, 12 and 20 lead from the edge to the middle, and each is paler than the one before.
    EXPECT_LT(getGreen(plain, 4), getGreen(plain, 12));
    EXPECT_LT(getGreen(plain, 12), getGreen(plain, 20));
    EXPECT_GT(getGreen(drawNote(SXAppearance::NoteOfOtherMelody), 4), getGreen(plain, 4)) << "it is paler";
    EXPECT_LT(getGreen(drawNote(SXAppearance::SelectedNote), 20), getGreen(plain, 20)) << "it is stronger";

    // A muted note loses its filling at row 12 but keeps the line through its middle; an inactive
    // one is also empty there but keeps its outline.
    const ZKRef<ZKImage> muted = drawNote(SXAppearance::PlainNote, true);
    EXPECT_EQ(muted->getSurface()->pixel(15, 12), nothing);
    EXPECT_NE(muted->getSurface()->pixel(15, 21), nothing);
    const ZKRef<ZKImage> inactive = drawNote(SXAppearance::PlainNote, false, false);
    EXPECT_EQ(inactive->getSurface()->pixel(15, 12), nothing);
    EXPECT_NE(inactive->getSurface()->pixel(15, 1), nothing);

    prefer("SXUnselectedNoteLightness", ZKNumber::createWithFloat(7)); // it should lie between 0 and 1
    EXPECT_NE(drawNote(SXAppearance::NoteOfOtherMelody)->getSurface()->pixel(15, 12), nothing);
}

TEST_F(SXAppearanceTest, DrawsNotesOfAnyWidth) {
    const std::vector<float> envelope(100, 5);
    for (const char* style : {"Gray", "Blue", "Custom"})
        for (float width : {0.0F, 0.5F, 1.0F, 2.0F, 3.0F}) {
            // Even a width of 0 must leave a mark in column 0, or a very short note would vanish.
            // The widest, 3, must not reach column 4, though the envelope has far more values than
            // the note has pixels.
            const ZKRef<ZKImage> image = draw(10, 11, [&] {
                SXAppearance* appearance = select(ZKString::createWithCString(style));
                appearance->drawNoteBlob({width, 10}, envelope, SXAppearance::PlainNote, false, true, 200, 0.1F);
                appearance->strokeNoteOutline({width, 10}, {}, 1);
            });
            EXPECT_NE(image->getSurface()->pixel(0, 5), nothing) << style << width;
            EXPECT_EQ(image->getSurface()->pixel(4, 5), nothing) << style << width;
        }
    const ZKRef<ZKImage> image = draw(10, 11, [&] {
        // The visible part starts at x = 10, just where the note of width 10 ends, so there is
        // nothing to draw.
        SXAppearance::getSharedAppearance()->drawNoteBlobInRect({10, 11}, envelope, SXAppearance::PlainNote, false,
                                                                true, 200, 0.1F, {10, 0, 100, 10});
    });
    EXPECT_EQ(image->getSurface()->pixel(5, 5), nothing) << "what is seen begins behind the note";
}

TEST_F(SXAppearanceTest, MakesTilesBrighterFromLeftToRight) {
    const struct {
        ZKString* style;
        SXAppearance::LaneMode mode;
        // The pixel at the lower left; the last one is at the upper right. In the gray style the
        // tile goes from 0xCB to 0xE2, and the lanes of a definition keep green and blue but have
        // full red, which makes them pink.
        platform::Color first;
        platform::Color last;
    } cases[] = {
        {"Gray"_zk, SXAppearance::PlainLanes, 0xFFCBCBCB, 0xFFE2E2E2},
        {"Gray"_zk, SXAppearance::DefinitionLanes, 0xFFFFCBCB, 0xFFFFE2E2},
        {"Blue"_zk, SXAppearance::PlainLanes, 0xFFB8B8FF, 0xFFFDFDFF},
        {"Custom"_zk, SXAppearance::PlainLanes, 0xFF6B77A1, 0xFFFDFDFE},
    };
    for (const auto& [style, mode, first, last] : cases) {
        const ZKRef<ZKImage> image = draw(30, 10, [&, tint = mode] {
            select(style)->drawLaneBackground(30, 10, SXAppearance::DarkShade, false, tint);
        });
        EXPECT_EQ(image->getSurface()->pixel(0, 9), first) << textOf(style) << mode;
        EXPECT_EQ(image->getSurface()->pixel(29, 0), last) << textOf(style) << mode;
    }

    const ZKRef<ZKImage> stripes = draw(30, 20, [&] {
        select("Gray"_zk)->drawLaneBackground(30, 20, SXAppearance::LightShade, false, SXAppearance::AssignmentLanes);
    });
    // Of a tile 20 high the top row stays clear, the gray lines lie in rows 1 and 18, and the
    // space between them is nearly white.
    EXPECT_EQ(stripes->getSurface()->pixel(3, 0), nothing);
    EXPECT_EQ(stripes->getSurface()->pixel(3, 1), 0xFF999999);
    EXPECT_EQ(stripes->getSurface()->pixel(3, 18), 0xFF999999);
    EXPECT_GT(stripes->getSurface()->pixel(3, 10), 0xFFF0F0F0);
}

TEST_F(SXAppearanceTest, HasAKeyboardThatSuitsTheNotes) {
    // The color a little inside the key, away from its edges. Colors are compared as whole numbers
    // below: between opaque grays the greater number is the brighter one.
    const auto getKey = [&](ZKString* style, bool isBlack, bool isSubdued) {
        const auto drawKey = [&] { select(style)->drawRulerKey({0, 0, 40, 10}, isBlack, isSubdued); };
        return draw(40, 10, drawKey)->getSurface()->pixel(10, 5);
    };
    const auto getLane = [&](SXAppearance::Shade shade) {
        const auto drawLane = [&] {
            select("Flat"_zk)->drawLaneBackground(40, 10, shade, false, SXAppearance::PlainLanes);
        };
        return draw(40, 10, drawLane)->getSurface()->pixel(10, 5);
    };
    EXPECT_LT(getKey("Gray"_zk, true, false), getKey("Gray"_zk, false, false));
    EXPECT_LT(getKey("Gray"_zk, false, false), getKey("Gray"_zk, false, true)) << "paler while nothing snaps";
    // In the flat style a white key has the color of a lane of medium shade and a black key that
    // of a dark one, so keys and lanes run into each other.
    EXPECT_EQ(getKey("Flat"_zk, false, false), getLane(SXAppearance::MediumShade));
    EXPECT_EQ(getKey("Flat"_zk, true, false), getLane(SXAppearance::DarkShade));
}

TEST_F(SXAppearanceTest, KeepsWhatIsUsableOfADamagedColorTable) {
    // Packs the floats as raw bytes, the form in which the table reads its color parts.
    const auto getValues = [](const std::vector<float>& values) {
        ZKData* data = ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
        return ZKRef<ZKObject>(data);
    };
    // The count that the archive claims. The three arrays hold 3, 2 and 3 values, so no more than
    // 2 colors are complete: 2000000000 is cut to 2, -1 becomes 0, and 1 stays, being less than
    // there is.
    const struct {
        int32_t count;
        int32_t expected;
    } cases[] = {{2, 2}, {2000000000, 2}, {-1, 0}, {1, 1}};
    for (const auto& [count, expected] : cases) {
        const ZKRef<ZTColorTable> table = ZKNew<ZTColorTable>();
        const ZKRef<SampleArchive> archive = SampleArchive::create(
            0, {getValues({1, 0, 1}), getValues({0, 1}), getValues({0.5F, 0.5F, 0.5F}), count, true});
        table->initWithCoder(archive);
        // Whatever the count, the table must read all its values, or an object behind it in the
        // archive would start at the wrong place.
        EXPECT_TRUE(archive->isReadToItsEnd());
        ASSERT_EQ(table->getNumberOfColors(), expected) << count;
        if (expected == 2) {
            // A fraction above 1 gives the last color. At the second place the arrays hold 0, 1
            // and 0.5, so a green of 1 shows that it is this one.
            EXPECT_EQ(table->getColorAtFraction(9)->getGreen(), 1);
        }
        // A fraction below 0 gives the first color; only an empty table has none to give.
        EXPECT_EQ(table->getColorAtFraction(-9) == nullptr, expected == 0);
    }
}

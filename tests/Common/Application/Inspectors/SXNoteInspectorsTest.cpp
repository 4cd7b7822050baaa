/*
 * Checks what the inspectors of the note tools show and change, on an editor with a sample melody.
 * A test opens an inspector for a kind and a tool, selects notes by index, types into controls
 * found by tool tip, and compares the notes or the melody with what was typed. open() replaces the
 * inspector before it, so one test can go through many kinds. Selecting updates the inspector, but
 * typing and choosing a tool don't, so tests call updateFromSelection() themselves where they read
 * a control afterwards.
 */
#include "Common/Application/Inspectors/SXInspectorMidiSend.h"
#include "Common/Application/Inspectors/SXInspectorPlayAlgo.h"
#include "Common/Application/Inspectors/SXValueMapView.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegment.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numbers>

namespace {

// An editor with the inspector of its tool.
class InspectedEditor : public SampleEditorView {
public:
    using SXEditorView::createInspector;
};

class SXNoteInspectorsTest : public testing::Test {
protected:
    // The inspectors' layouts are looked up in the resource packet, so its root must be on the
    // search path before open() is called.
    SXNoteInspectorsTest() {
        ZKFilePath* packet = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket));
        resources = ZKFileArchive::createWithFilePath(packet);
        ZKUIDLoader::addResourceSearchPath(resources->getRootFilePath());
    }
    ~SXNoteInspectorsTest() override { close(); }

    // The tool is chosen first, because the same kind of inspector can show different values for
    // different tools. ASSERT_TRUE only leaves this function: after a failure the test goes on
    // with no inspector.
    void open(int32_t kind, SXNoteTool tool = SXSelectTool) {
        close();
        view()->chooseTool(tool);
        inspector = view()->createInspector(kind);
        ASSERT_TRUE(inspector);
        inspector->setOwnerView(view());
        inspector->installViewInView(editor.window->getRootView(), {10, 10, 620, 36});
        inspector->updateFromSelection(true);
    }
    // Does nothing if no inspector is open, as at the first open(). Otherwise the view leaves the
    // window and the responder chain is broken before the reference is dropped.
    void close() {
        if (!inspector)
            return;
        inspector->removeViewFromSuperview();
        inspector->breakResponderChain();
        inspector = nullptr;
    }
    // The cast holds because the function given to the editor fixture below creates an
    // InspectedEditor.
    InspectedEditor* view() { return static_cast<InspectedEditor*>(editor.view.get()); }
    void select(const std::vector<int32_t>& indices) {
        editor.select(indices);
        inspector->updateFromSelection(false);
    }
    ZKControl* find(const char* toolTip) { return find(inspector->getView(), toolTip); }
    // Looks at direct subviews and skips those that aren't controls or have no tool tip. A miss is
    // recorded with the tool tip that was sought, then nullptr is returned.
    static ZKControl* find(ZKView* parent, const char* toolTip) {
        for (ZKView* view : ZKEach<ZKView>(parent->getSubviews())) {
            auto* control = ZKCast<ZKControl>(view);
            if (control && control->getToolTip() &&
                control->getToolTip()->isEqual(ZKString::createStaticWithConstCString(toolTip)))
                return control;
        }
        ADD_FAILURE() << toolTip;
        return nullptr;
    }
    std::string textOf(const char* toolTip) { return find(toolTip)->getTitle()->getUTF8String(); }
    // Sends the action as if the text had been entered. The field may keep the typed text until
    // the next update.
    void type(const char* toolTip, const char* text) {
        ZKControl* field = find(toolTip);
        field->setTitle(ZKString::createStaticWithConstCString(text));
        field->sendAction();
    }

    const ZKPoolScope pool;
    ZKRef<ZKFileArchive> resources;
    const ProductLook look;
    EditorFixture editor{8, [] { return ZKRef<SampleEditorView>(ZKNew<InspectedEditor>().get()); }};
    ZKRef<SXInspector> inspector;
};

TEST_F(SXNoteInspectorsTest, TellThePitchOfOneNoteAndMoveIt) {
    open(SXInspector::PitchKind, SXEditPitchTool);
    EXPECT_EQ("---", textOf("Selected Note"));
    EXPECT_FALSE(find("Selected Note")->getIsEnabled());

    select({0});
    SXMelodyNote* note = editor.sample.getNote(0);
    const float pitch = note->getPitch();
    EXPECT_TRUE(find("Selected Note")->getIsEnabled());
    // Pitch is in cents, 100 to a semitone, and the field shows the nearest semitone.
    EXPECT_EQ(std::lround(pitch / 100), find("Selected Note")->getIntValue());
    type("Selected Note Offset (cent)", "50");
    // The offset counts from the nearest semitone and not from the present pitch: a note at 6012
    // goes to 6050, not to 6062.
    EXPECT_NEAR(std::round(pitch / 100) * 100 + 50, note->getPitch(), 1);

    select({0, 1});
    // With two notes there is no single pitch to show, so the text is the same as for none.
    EXPECT_EQ("---", textOf("Selected Note"));
    EXPECT_EQ("---", textOf("Selected Note Pitch (Hz)"));
}

// Passes if nothing crashes. The loop relies on the kinds being consecutive numbers, and the trace
// tells which one failed.
TEST_F(SXNoteInspectorsTest, DoNothingWithoutAView) {
    for (int32_t kind = SXInspector::SelectionKind; kind <= SXInspector::MidiSendKind; ++kind) {
        SCOPED_TRACE(kind);
        open(kind, SXEditPitchTool);
        select({0});
        inspector->setOwnerView(nullptr);
        inspector->updateFromSelection(false);
        inspector->updateFromSelection(true);
    }
}

TEST_F(SXNoteInspectorsTest, DrawFieldsOnlyAroundWhatCanBeEdited) {
    struct {
        int32_t inspector;
        const char* value;
        bool isField;
    } const cases[] = {{SXInspector::SelectionKind, "Selected Note", false},
                       {SXInspector::SelectionKind, "Selected Note Pitch (Hz)", false},
                       {SXInspector::RedetectionKind, "Selected Note", false},
                       {SXInspector::PitchKind, "Selected Note", true},
                       {SXInspector::PitchKind, "Selected Note Pitch (Hz)", false}};
    for (const auto& [kind, value, isField] : cases) {
        open(kind, SXEditPitchTool);
        select({0});
        // The point lies one unit outside the control, at y -1, where the edge of a field is
        // drawn. The same value can be a field in one inspector and plain text in another, as
        // "Selected Note" is.
        EXPECT_EQ(colorAt(find(value), {10, -1}) == skin::edge, isField) << kind << " " << value;
    }
}

TEST_F(SXNoteInspectorsTest, ChangeAllSelectedNotesByAsMuch) {
    open(SXInspector::AmplitudeKind, SXEditAmplitudeTool);
    select({0});
    type("Selected Notes Amplitude Offset", "6.02");
    // 6.02 dB is a factor of 10^(6.02 / 20), about 2.
    EXPECT_NEAR(2, editor.sample.getNote(0)->getAmplitude(), 0.01);
    select({0, 1});
    EXPECT_EQ("---", textOf("Selected Notes Amplitude Offset"));
    type("Selected Notes Amplitude Offset", "-6.02");
    // For several notes the change is relative: halving takes the first from 2 to 1 and the second
    // from 1 to 0.5, so the difference between them stays.
    EXPECT_NEAR(1, editor.sample.getNote(0)->getAmplitude(), 0.01);
    EXPECT_NEAR(0.5, editor.sample.getNote(1)->getAmplitude(), 0.01);

    // The inspector stays open while the tool changes, and the amplitude field is disabled for a
    // tool that edits something else.
    view()->chooseTool(SXEditFormantTool);
    inspector->updateFromSelection(true);
    EXPECT_FALSE(find("Selected Notes Amplitude Offset")->getIsEnabled());
}

TEST_F(SXNoteInspectorsTest, ShowAndChangeTheValueOfTheirTool) {
    struct {
        int32_t inspector;
        SXNoteTool tool;
        const char* field;
        const char* neutralText; ///< for several notes
        // Written just as the field formats it, with sign, decimals and unit, because the same
        // text is expected back after the update.
        const char* typed;
        double (*read)(SXMelodyNote* note);
        // The unit of the note, not of the field: +1200 cent is an octave, so a factor of 2, and
        // +20 dB is a factor of 10. The wide alignment runs the other way, so 75 % is stored as 1
        // - 0.75 = 0.25. An attack of +50 % gives 1.5 times a quarter of pi.
        double expected;
    } const cases[] = {
        {SXInspector::PitchAlignKind, SXPitchAlignTool, "Selected Notes Pitch Alignment", "---", "50.0 %",
         [](SXMelodyNote* note) { return double(note->getNoteCurveAlignRate()); }, 0.5},
        {SXInspector::PitchAlignKind, SXPitchWideAlignTool, "Selected Notes Pitch Alignment", "---", "75.0 %",
         [](SXMelodyNote* note) { return double(note->getNoteCurveWideAlignRate()); }, 0.25},
        {SXInspector::FormantKind, SXEditFormantTool, "Selected Notes Formant Offset", "---", "+1200.0 cent",
         [](SXMelodyNote* note) { return double(note->getFormant()); }, 2},
        {SXInspector::AmplitudeKind, SXEditAmplitudeTool, "Selected Notes Amplitude Offset", "---", "+20.0 db",
         [](SXMelodyNote* note) { return double(note->getAmplitude()); }, 10},
        {SXInspector::TimeHandleKind, SXEditTimeHandleTool, "Selected Notes Attack Modification", "0.0 %", "+50.0 %",
         [](SXMelodyNote* note) { return note->getTimeHandle()->getManualEditedSpeedAngle(); },
         0.375 * std::numbers::pi},
    };
    for (const auto& [kind, tool, field, neutralText, typed, read, expected] : cases) {
        open(kind, tool);
        select({0});
        type(field, typed);
        EXPECT_NEAR(read(editor.sample.getNote(0)), expected, 0.001) << field;
        // Makes the field write its text anew from the note, so the next check doesn't just see
        // what was typed.
        inspector->updateFromSelection(false);
        EXPECT_EQ(textOf(field), typed);
        select({0, 1});
        EXPECT_EQ(textOf(field), neutralText) << field;
    }
}

// The way from tool to tool keeps it.
TEST_F(SXNoteInspectorsTest, TellVibratoAndDriftInOnePlace) {
    open(SXInspector::PitchAlignKind, SXPitchAlignTool);
    // Set on the note directly, past the inspector. The first tool shows another rate and still
    // says 100 %, while the wide one shows 1 - 0.75, which is 25 %.
    editor.sample.getNote(0)->_setNoteCurveWideAlignRate(0.75);
    select({0});
    EXPECT_EQ(textOf("Selected Notes Pitch Alignment"), "100.0 %");
    view()->chooseTool(SXPitchWideAlignTool);
    inspector->updateFromSelection(true);
    EXPECT_EQ(textOf("Selected Notes Pitch Alignment"), "25.0 %");
}

TEST_F(SXNoteInspectorsTest, ChooseTheTrackThatOthersFollow) {
    open(SXInspector::QuantizeKind, SXEditQuantizeTool);
    auto* tracks = ZKCast<ZKPopUpButton>(find("Select Quantize Master Track"));
    ASSERT_TRUE(tracks);
    EXPECT_EQ(2, tracks->getNumberOfItems());
    tracks->selectItemAtIndex(1);
    tracks->sendAction();
    // Item 1 leads to track 0, so the item's index is one higher than the track's.
    EXPECT_EQ(editor.sample.phrase->getCurrentTrack(), editor.sample.phrase->getTrackAtIndex(0));
}

TEST_F(SXNoteInspectorsTest, ChooseHowNotesArePlayed) {
    open(SXInspector::PlayAlgorithmKind);
    // Fetched once and read after each press, so the buttons must change this segment's algorithm
    // and not replace the segment.
    const auto* segment = editor.sample.melody->getWaveSegmentOfFirstNote();
    // These buttons are found by title, not by tool tip. The loop walks a copy of the list of
    // subviews, as an action is sent from within it.
    const auto press = [this](const char* title) {
        for (ZKView* view : ZKEach<ZKView>(ZKList::createWithList(inspector->getView()->getSubviews())))
            if (auto* button = ZKCast<ZKButton>(view);
                button && button->getTitle() &&
                button->getTitle()->isEqual(ZKString::createStaticWithConstCString(title)))
                return button->sendAction();
        ADD_FAILURE() << title;
    };
    press("Processed");
    press("Melodic");
    press("Smooth");
    // The names of the modes read opposite to the titles of the buttons: Smooth gives PeriodCrisp,
    // and Crisp gives PeriodSmooth.
    EXPECT_EQ(SXPlaySegment::PeriodCrisp, segment->getPlayAlgorithm()->getPlayMode()) << "whose attacks are smooth";
    press("Crisp");
    EXPECT_EQ(SXPlaySegment::PeriodSmooth, segment->getPlayAlgorithm()->getPlayMode()) << "whose attacks are crisp";
    type("Period Multiplication", "3");
    EXPECT_EQ(3, segment->getPlayAlgorithm()->_periodMultiple);
    press("Plain");
    EXPECT_EQ(1, segment->getPlayAlgorithm()->_playbackMode);
}

TEST_F(SXNoteInspectorsTest, SendTheMelodyAsMidi) {
    open(SXInspector::MidiSendKind);
    type("Channel", "16");
    // Channels are shown from 1 but stored from 0, so 16 becomes 15. The controller number below
    // is stored as typed.
    EXPECT_EQ(15, editor.sample.melody->getMidiOutput()->getMidiSendChannel());
    type("Controller", "11");
    EXPECT_EQ(11, editor.sample.melody->getMidiOutput()->getEnvelopeCtrlNum());
    auto* map = ZKCast<SXValueMapView>(find("Velocity"));
    ASSERT_TRUE(map);
    const ZKRect bounds = map->getBounds();
    // One point on each of the four sides. This edge lies within the bounds, hence height - 1 and
    // width - 1, while the fields above have theirs outside.
    for (const ZKPoint point : {ZKPoint{10, 0}, {0, 10}, {10, bounds.height - 1}, {bounds.width - 1, 10}})
        EXPECT_EQ(colorAt(map, point), skin::edge) << point.x << " " << point.y;
    map->setMap(0.25, 0.75, 2);
    // The action carries the map to the melody's MIDI output, with the low limit, high limit and
    // power in the order given to setMap().
    map->sendAction();
    EXPECT_FLOAT_EQ(0.25f, editor.sample.melody->getMidiOutput()->getVelocityMapLowLimit());
    EXPECT_FLOAT_EQ(0.75f, editor.sample.melody->getMidiOutput()->getVelocityMapHighLimit());
    EXPECT_FLOAT_EQ(2, editor.sample.melody->getMidiOutput()->getVelocityMapPower());
}

// To be looked at.
TEST_F(SXNoteInspectorsTest, FitIntoTheirStrip) {
    for (const int32_t kind : {SXInspector::SelectionKind, SXInspector::PitchKind, SXInspector::PitchAlignKind,
                               SXInspector::PitchTransitionKind, SXInspector::FormantKind, SXInspector::AmplitudeKind,
                               SXInspector::TimeKind, SXInspector::TimeHandleKind, SXInspector::QuantizeKind,
                               SXInspector::SeparationKind, SXInspector::DefinitionKind, SXInspector::RedetectionKind,
                               SXInspector::PlayAlgorithmKind, SXInspector::MidiSendKind}) {
        open(kind, SXEditPitchTool);
        EXPECT_EQ(kind, inspector->getInspectorKind());
        select({1});
        inspector->updateFromSelection(true);
        editor.draw();
        // The number of the kind is in the name, so the pictures of one run don't overwrite each
        // other.
        editor.keepPicture("Inspector" + std::to_string(kind));
    }
}

} // namespace

/*
 * Runs a modal panel on which the user picks the whole sound file or one of the regions listed in
 * its info dictionary. runModalForSoundFile clears the earlier results, reads the regions, and
 * returns at once if there is no real choice; otherwise it fills the window and waits.
 * performAction keeps the shown times up to date and, on OK, either notes the region's time stamps
 * or, in copy mode, writes the region to a new file. The caller then reads the results from the
 * panel, where they stay until the next run.
 */
#include "ZKAudio/UserInterface/ZKSoundFileRegionPanel.h"

#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <optional>

ZK_DESCRIBE(ZKSoundFileRegionPanel)
    .toOne<&ZKSoundFileRegionPanel::_openMatrix>("_openMatrix", "ZKControl")
    .toOne<&ZKSoundFileRegionPanel::_rangePullDownButton>("_rangePullDownButton", "ZKControl")
    .toOne<&ZKSoundFileRegionPanel::_rangeStartField>("_rangeStartField", "ZKControl")
    .toOne<&ZKSoundFileRegionPanel::_rangeEndField>("_rangeEndField", "ZKControl")
    .toOne<&ZKSoundFileRegionPanel::_userTimeField>("_userTimeField", "ZKControl");

namespace {

// These are at once the tags of the matrix's cells, its integer value and the indices of the texts
// in updateChoices.
enum Choice : int32_t { WholeFile = 0, OneRegion = 1 };

ZKRef<ZKString>& getCopySuffix() {
    static ZKRef<ZKString>& suffix = *new ZKRef<ZKString>("copy"_zk);
    return suffix;
}

// Keeps a missing entry apart from frame 0, so that each caller can choose its own default.
std::optional<int64_t> getFrame(ZKDictionary* region, ZKString* key) {
    auto* number = region->getObjectForKey<ZKNumber>(key);
    return number ? std::optional(number->getInt64Value()) : std::nullopt;
}

// Null where the file names none.
ZKList* getRegionsOf(ZKSoundFile* soundFile) {
    ZKDictionary* level = soundFile->getInfoDictionary();
    // Goes down from "chunks" to "regionList". Once a level is missing, the null is carried
    // through to the end.
    for (ZKString* key : {"chunks"_zk, "regionList"_zk})
        level = level ? level->getObjectForKey<ZKDictionary>(key) : nullptr;
    return level ? level->getObjectForKey<ZKList>("regions"_zk) : nullptr;
}

// Missing entries count as 0. Only the start and the user time are compared; "stopFrame" plays no
// part.
bool isWholeFile(ZKDictionary* region) {
    return getFrame(region, "startFrame"_zk).value_or(0) == 0 && getFrame(region, "userTimeStamp"_zk).value_or(0) == 0;
}

} // namespace

ZKSoundFileRegionPanel* ZKSoundFileRegionPanel::create() { return ZKNew<ZKSoundFileRegionPanel>().autorelease(); }

void ZKSoundFileRegionPanel::setCopySuffix(ZKString* suffix) { getCopySuffix() = suffix; }

// -- Asking

int32_t ZKSoundFileRegionPanel::runModalForSoundFile(ZKSoundFile* soundFile) {
    // Keeps the panel alive while the modal loop runs other code.
    const ZKRef<ZKSoundFileRegionPanel> self = this;
    forgetResults();
    _soundFile = ZKSoundFile::soundFileWithPath(soundFile->getFilePath());
    if (!_soundFile)
        return NothingToChoose;
    _duration = _soundFile->getDuration();
    _regions = getRegionsOf(_soundFile);
    // A single region that counts as the whole file would offer the same thing twice, so the panel
    // is not shown for it.
    if (!_regions || _regions->getCount() == 0 ||
        (_regions->getCount() == 1 && isWholeFile(_regions->getObjectAtIndex<ZKDictionary>(0))))
        return NothingToChoose;
    if (!getWindow())
        openWindow();
    ZKAssertNamed(getWindow(), "_window");
    fillRegionPopUp();
    getWindow()->makeKeyAndOrderFront();
    // Must be set before the modal run: closing the window does not pass through endWithAnswer, so
    // this value is what remains.
    _answer = Cancelled; // also for who closes the window
    ZKAskBeforeStep([this] { ZKApplication::getApplication()->runModalForWindow(getWindow()); });
    closeWindow();
    return _answer;
}

// Without this, a run that ends early or is cancelled would still show the results of the one
// before. The copy mode is a setting and stays.
void ZKSoundFileRegionPanel::forgetResults() {
    _userTimeStamp = _startTimeStamp = _stopTimeStamp = nullptr;
    _resultPath = _rightResultPath = nullptr;
    _regions = nullptr;
    _soundFile = nullptr;
    _duration = 0;
    _hasMadeCopy = false;
}

void ZKSoundFileRegionPanel::openWindow() {
    openWindowFromUserInterface("OpenSoundFileRegionPanel"_zk);
    getWindow()->center();
    // setCopyMode may have been called before the matrix existed, when updateChoices does nothing,
    // so the texts are set again here.
    updateChoices();
    _openMatrix->setIntValue(OneRegion);
}

void ZKSoundFileRegionPanel::endWithAnswer(int32_t answer) {
    // runModalForSoundFile returns this field and not what the modal run gives back, so it has to
    // be set along with the stop.
    _answer = answer;
    ZKApplication::getApplication()->stopModal(answer);
}

void ZKSoundFileRegionPanel::performAction(ZKAction* action) {
    const auto is = [name = action->getName()](const char* other) { return name && name->isEqualToCString(other); };
    if (is("ZKSoundFileChooseRegionAction")) {
        updateRangeFields();
    } else if (is("performCancel")) {
        endWithAnswer(Cancelled);
    } else if (is("performOK")) {
        // The whole file needs no further work, and its time stamps stay null. For a region, a
        // copy that fails ends the panel as if it had been cancelled.
        const bool isDone = !getChosenRegion() || (_isCopyMode ? copyRegion() : takeRegion());
        endWithAnswer(isDone ? Confirmed : Cancelled);
    } else {
        Inherited::performAction(action);
    }
}

// -- What there is to choose

void ZKSoundFileRegionPanel::setCopyMode(bool isCopyMode) {
    _isCopyMode = isCopyMode;
    updateChoices();
}

void ZKSoundFileRegionPanel::updateChoices() {
    if (!_openMatrix)
        return;
    const char* const texts[] = {_isCopyMode ? "Open original file (edit destructively)" : "Open entire file",
                                 _isCopyMode ? "Create new file by copy:" : "Open region:"};
    for (const int32_t choice : {WholeFile, OneRegion})
        if (ZKControl* cell = _openMatrix->getCellWithTag(choice))
            cell->setTitle(ZKLocalizedString(texts[choice], "OpenRegion"));
}

ZKString* ZKSoundFileRegionPanel::getNameOfRegion(int32_t index) {
    auto* name = _regions->getObjectAtIndex<ZKDictionary>(index)->getObjectForKey<ZKString>("name"_zk);
    // Regions without a name are counted from 1: index 0 becomes "Region 1". copyRegion uses the
    // same name for the new file.
    return name ? name : ZKString::createWithFormatString(ZKLocalizedString("Region %i", "OpenRegion"), index + 1);
}

void ZKSoundFileRegionPanel::fillRegionPopUp() {
    _rangePullDownButton->removeAllItems();
    for (int32_t index = 0; index < _regions->getCount(); ++index)
        _rangePullDownButton->addItemWithTitle(getNameOfRegion(index));
    // The first region is selected and its times shown straight away, without waiting for an
    // action from the user.
    _rangePullDownButton->selectItemAtIndex(0);
    updateRangeFields();
}

// Also null when the button's value is not the index of a region. Callers treat that like the
// choice of the whole file.
ZKDictionary* ZKSoundFileRegionPanel::getChosenRegion() {
    const int32_t index = _rangePullDownButton->getIntValue();
    const bool isChosen = _openMatrix->getIntValue() == OneRegion && index >= 0 && index < _regions->getCount();
    return isChosen ? _regions->getObjectAtIndex<ZKDictionary>(index) : nullptr;
}

void ZKSoundFileRegionPanel::updateRangeFields() {
    ZKDictionary* region = getChosenRegion();
    _rangePullDownButton->setIsEnabled(region != nullptr);
    // For the whole file the fields show 0, the sample count and 0. For a region, an entry that it
    // lacks leaves its field empty instead of showing a time that nobody set.
    const auto show = [&](ZKTextField* field, ZKString* key, int64_t valueOfFile) {
        const std::optional<int64_t> frame = region ? getFrame(region, key) : valueOfFile;
        field->setTitle(frame ? formatTime(*frame) : ZKString::getEmptyString());
    };
    show(_rangeStartField, "startFrame"_zk, 0);
    show(_rangeEndField, "stopFrame"_zk, _soundFile->getSampleCount());
    show(_userTimeField, "userTimeStamp"_zk, 0);
}

ZKString* ZKSoundFileRegionPanel::formatTime(int64_t frame) {
    const double seconds = static_cast<double>(frame) / _soundFile->getSampleRate();
    // At 44100 frames a second, frame 3329550 is 75.5 seconds: 75 / 60 gives 1 minute, and 75.5 -
    // 60 leaves 15.5.
    const int32_t minutes = ZKTruncate(seconds) / 60;
    return ZKString::createWithFormat("%i:%02f", minutes, seconds - 60.0 * minutes);
}

// -- What was chosen

ZKAudioTimeStamp* ZKSoundFileRegionPanel::createTimeStamp(ZKString* key) {
    const std::optional<int64_t> frame = getFrame(getChosenRegion(), key);
    if (!frame)
        return nullptr;
    ZKAudioTimeStamp* timeStamp =
        ZKAudioTimeStamp::createWithSongTime(static_cast<double>(*frame) / _soundFile->getSampleRate());
    timeStamp->setSampleIndex(*frame);
    return timeStamp;
}

// Cannot fail, for an entry that the region lacks just gives a null time stamp. The result is
// there to match copyRegion.
bool ZKSoundFileRegionPanel::takeRegion() {
    _userTimeStamp = createTimeStamp("userTimeStamp"_zk);
    _startTimeStamp = createTimeStamp("startFrame"_zk);
    _stopTimeStamp = createTimeStamp("stopFrame"_zk);
    return true;
}

bool ZKSoundFileRegionPanel::copyRegion() {
    constexpr int32_t reservedLength = 4; // of the name
    ZKDictionary* region = getChosenRegion();
    ZKString* name = getNameOfRegion(_rangePullDownButton->getIntValue());
    if (_soundFile->isSplitStereo()) // so that the files of both sides are new
        name = ZKString::createWithFormat("%@.L", name);
    const ZKRef<ZKFilePath> path =
        ZKSoundFile::createUniqueFilePath(_soundFile->getFilePath(), name, getCopySuffix(), reservedLength, true);
    // Without a free path the panel ends as cancelled, and no alert is shown.
    if (!path)
        return false;
    // The file may name frames that it does not have.
    const int64_t count = _soundFile->getSampleCount();
    // A missing start means 0 and a missing stop the end of the file. In a file of 1000 frames,
    // 200 to 5000 becomes 200 to 1000. The stop is held at or above the start, so 200 to 100
    // becomes 200 to 200 and the length is never negative.
    const int64_t start = std::clamp<int64_t>(getFrame(region, "startFrame"_zk).value_or(0), 0, count);
    const int64_t stop = std::clamp<int64_t>(getFrame(region, "stopFrame"_zk).value_or(count), start, count);
    const ZKRef<ZKSoundFile> copy = ZKNew<ZKSoundFile>();
    try {
        copy->writeCopyOfFile(_soundFile, path, start, stop);
    } catch (ZKException* exception) {
        discardCopy(copy, path);
        tellOfFailure(exception);
        return false;
    }
    // Results are set only after the whole copy is written, so a failure leaves none behind. The
    // paths are asked of the copy, since a split one has a file for each side.
    _resultPath = copy->getFilePathOfChannel(0);
    _rightResultPath = copy->isSplitStereo() ? copy->getFilePathOfChannel(1) : nullptr;
    _duration = static_cast<double>(stop - start) / _soundFile->getSampleRate();
    // Start and stop stay null here: the copy holds nothing but the region, so there is no part of
    // it to mark. The user time still comes from the region in the source file.
    _userTimeStamp = createTimeStamp("userTimeStamp"_zk);
    _hasMadeCopy = true;
    return true;
}

// Nobody must take a part of the region, or something else, for the whole.
void ZKSoundFileRegionPanel::discardCopy(ZKSoundFile* copy, ZKFilePath* path) {
    try {
        // Closed before its files are deleted. If closing fails, that is only logged, so that the
        // deletion still takes place.
        copy->close();
    } catch (ZKException* exception) {
        exception->log();
    }
    // The paths may be null or name the same file twice; testing each just before deleting it
    // covers both.
    for (ZKFilePath* file : {path, copy->getFilePathOfChannel(0), copy->getFilePathOfChannel(1)})
        if (file && file->isFile())
            file->deleteFile();
}

void ZKSoundFileRegionPanel::tellOfFailure(ZKException* exception) {
    // Logged before the alert, which holds things up until the user answers it.
    exception->log();
    ZKApplication::getApplication()->runAlertPanel(
        ZKLocalizedString("Open Region", "OpenRegion"),
        ZKString::createWithFormatString(ZKLocalizedString("The region could not be copied.\n\n%@", "OpenRegion"),
                                         exception->getReason()));
}

/*
 * Opens a sound file for reading or writing, joins or creates the two mono files of a stereo pair,
 * and settles in close() whether what was written takes the place of a former file. Opening sets
 * the format fields from the reader or the arguments and enters the object in ZKKnownSoundFiles,
 * where it stays until releaseObjects. For a pair, _reader and _writer are those of the left side,
 * so code for both sides goes through them and _sides[Right]. discard() and keepFormerFile() only
 * set a flag, which takes effect in close().
 */
#include "ZKAudio/SoundFiles/ZKSoundFile.h"

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"
#include "ZKAudio/SoundFiles/ZKKnownSoundFiles.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <utility>

ZK_DESCRIBE(ZKSoundFile)
    .method<&ZKSoundFile::getFormatDescription>("getFormatDescription")
    .method<&ZKSoundFile::getFilePath>("getFilePath")
    .method<&ZKSoundFile::getSampleRate>("getSampleRate")
    .method<&ZKSoundFile::getDuration>("getDuration")
    .method<&ZKSoundFile::getChannelCount>("getChannelCount")
    .method<&ZKSoundFile::getSampleCount>("getSampleCount");

void ZKSoundFile::initObject() {
    Inherited::initObject();
    _clients = ZKNew<ZKList>();
    _chunkDictionary = ZKNew<ZKDictionary>();
}

void ZKSoundFile::releaseObjects() {
    // This also runs for a file whose opening failed before add(); erasing a pointer that is not
    // in the set does nothing.
    ZKKnownSoundFiles::remove(this);
    // discard() spares a former file and drops a new one that can be repeated. For any other new
    // file it leaves the flag false, and close() completes it with what it has.
    if (_writer)
        discard(); // who has not come to close it has failed
    try {
        close();
    } catch (ZKException* exception) {
        exception->log();
    }
    Inherited::releaseObjects();
}

// -- Opening

ZKSoundFile* ZKSoundFile::soundFileWithPath(ZKFilePath* path) {
    if (!path)
        return nullptr;
    // The reference owns the object while it is being opened, so a failure lets it go on return;
    // autorelease hands it to the caller otherwise.
    ZKRef<ZKSoundFile> soundFile = ZKNew<ZKSoundFile>();
    try {
        soundFile->openForReading(path);
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
    return soundFile.autorelease();
}

ZKSoundFile* ZKSoundFile::soundFileForWriting(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat,
                                              double sampleRate, int32_t sampleFormat, bool splitStereo,
                                              ZKDictionary* chunks) {
    if (!path)
        return nullptr;
    ZKRef<ZKSoundFile> soundFile = ZKNew<ZKSoundFile>();
    try {
        soundFile->openForWriting(path, fileFormat, channelFormat, sampleRate, sampleFormat, splitStereo, chunks);
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
    return soundFile.autorelease();
}

void ZKSoundFile::openForReading(ZKFilePath* path) {
    ZKAssert(_reader == 0);
    _reader = ZKSoundFileReader::readerForPath(path);
    _channelFormat = _reader->getChannelFormat();
    _sampleRate = _reader->getSampleRate();
    _sampleFormat = _reader->getSampleFormat();
    _fileFormat = _reader->getFileFormat();
    _reader->copyChunks(_chunkDictionary);
    _filePath = path;
    // Only after a reader was found, so that a path that could not be opened does not count as
    // known.
    ZKKnownSoundFiles::add(this);
    if (_channelFormat == ZKAudioMono)
        joinPartner();
}

namespace {

// Null for a file that no reader accepts.
ZKSoundFileReader* openPartner(ZKFilePath* path) {
    if (!path || !path->isFile())
        return nullptr;
    try {
        // An unreadable partner is no error of the file that was opened, which then simply stays
        // mono.
        return ZKSoundFileReader::readerForPath(path);
    } catch (ZKException*) {
        return nullptr;
    }
}

// Does not check that the left one is mono, as openForReading joins only then. Lengths must match
// exactly: files of 44100 and 44101 samples stay two mono sounds.
bool belongTogether(ZKSoundFileReader* left, ZKSoundFileReader* right) {
    return right->getChannelFormat() == ZKAudioMono && left->getSampleRate() == right->getSampleRate() &&
           left->getSampleFormat() == right->getSampleFormat() && left->getSampleCount() == right->getSampleCount();
}

} // namespace

// The file that was opened is the left one, whichever side its name tells.
void ZKSoundFile::joinPartner() {
    ZKFilePath* partnerPath = getPartnerFilePath(_filePath, nullptr, false);
    ZKSoundFileReader* partner = openPartner(partnerPath);
    if (!partner || !belongTogether(_reader, partner))
        return;
    _sides[Left] = {_filePath, _reader, nullptr};
    _sides[Right] = {partnerPath, partner, nullptr};
    _isSplitStereo = true;
    // Each reader still delivers one channel; only the sound as a whole is stereo from here on.
    _channelFormat = ZKAudioStereo;
}

namespace {

bool isGone(const ZKSoundFileReader* reader) { return reader && reader->isDeleted(); }

// Now: a path remembers what it found when it was asked before.
bool isThere(ZKFilePath* path) { return ZKFilePath::createWithPosixPath(path->getPosixPath())->isFile(); }

} // namespace

void ZKSoundFile::openForWriting(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                 int32_t sampleFormat, bool splitStereo, ZKDictionary* chunks) {
    if (chunks)
        _chunkDictionary = chunks;
    // The wish for split files counts only with two channels; anything else goes into one file.
    _isSplitStereo = splitStereo && ZKAudioGetChannelCount(channelFormat) == 2;
    if (_isSplitStereo)
        chooseSidePaths(path);
    // Asked before any writer is created, so that only files from before count. One existing side
    // is enough to treat the whole pair as a replacement.
    _isReplacing = _isSplitStereo ? isThere(_sides[Left].path) || isThere(_sides[Right].path) : isThere(path);
    const auto createWriter = [&](ZKFilePath* writerPath, int32_t writerChannelFormat) {
        return ZKSoundFileWriter::writerForFormat(writerPath, fileFormat, writerChannelFormat, sampleRate, sampleFormat,
                                                  _chunkDictionary, _isReplacing || _canRepeat);
    };
    if (_isSplitStereo) {
        _sides[Left].writer = createWriter(_sides[Left].path, ZKAudioMono);
        try {
            _sides[Right].writer = createWriter(_sides[Right].path, ZKAudioMono);
        } catch (ZKException*) {
            // _writer is still null here, so close() would neither complete nor discard the left
            // file; its new file has to be removed now.
            _sides[Left].writer->removeNewFile();
            throw;
        }
        _writer = _sides[Left].writer;
    } else {
        _writer = createWriter(path, channelFormat);
    }
    // Set only once all writers exist, so a failed opening leaves these fields as they were and
    // the file unknown.
    _fileFormat = fileFormat;
    _sampleFormat = sampleFormat;
    _sampleRate = sampleRate;
    _channelFormat = channelFormat;
    _filePath = path;
    ZKKnownSoundFiles::add(this);
}

// A name that tells its side stands for the file of that side; else both get a name that tells it.
void ZKSoundFile::chooseSidePaths(ZKFilePath* path) {
    // For "Take.R.wav" the side becomes Right, the given path goes there and "Take.L.wav" becomes
    // the left one. A name without a mark gives null and goes on to the loop below.
    int32_t side = Left;
    if (ZKFilePath* partnerPath = getPartnerFilePath(path, &side, false)) {
        _sides[side].path = path;
        _sides[side == Left ? Right : Left].path = partnerPath;
        return;
    }
    for (int32_t channel : {Left, Right})
        _sides[channel].path = getPartnerFilePath(path, &channel, true);
    ZKAssertNamed(_sides[Right].path, "pathR");
    ZKAssertNamed(_sides[Left].path, "pathL");
}

void ZKSoundFile::close() {
    // Whatever fails, no file stays open: a reader or writer that goes closes its own.
    const ZKScopeExit letGo([this] {
        // The paths stay, so that getFilePathOfChannel and deleteFiles still work on a closed
        // file.
        for (SplitFile& side : _sides)
            side = {side.path, nullptr, nullptr};
        _reader = nullptr;
        _writer = nullptr;
    });
    // Read before discard() below changes the flag: it tells whether the caller gave the file up,
    // not whether the former file still stands at this moment.
    const bool isDiscarded = _keepsFormerFile;
    if (_writer)
        discard(); // unless the first file takes its place
    closeWriteBuffers();
    for (const auto& reader : {_reader, _sides[Right].reader})
        if (reader)
            reader->close();
    // A write failure stops the completion only where a former file or a repetition can make up
    // for it. A new file that cannot be repeated is completed with the samples it got.
    if (isDiscarded || (_keepsFormerFile && _writeFailure)) {
        // Taken out of the member before it is raised, so that the close() in releaseObjects does
        // not raise it again.
        if (ZKRef<ZKException> failure = std::exchange(_writeFailure, nullptr))
            failure.autorelease()->raise();
        return;
    }
    // Compared before the count is limited, or it could never be too long. With 1000 samples
    // written and a limit of 900, the writers are cut to 900 and getSampleCount answers 900.
    const bool isTooLong = _writtenSampleCount > _writtenSampleLimit;
    _writtenSampleCount = std::min(_writtenSampleCount, _writtenSampleLimit);
    for (const auto& writer : {_writer, _sides[Right].writer})
        if (writer) {
            if (isTooLong)
                writer->cutToFrameCount(_writtenSampleCount);
            writer->close();
            // Cleared after the first writer that succeeds: if the right side then fails,
            // hasKeptFormerFile() rightly says that something new is in place.
            _keepsFormerFile = false;
        }
}

// -- What the file is

ZKFilePath* ZKSoundFile::getFilePathOfChannel(int32_t channel) {
    // A pair written as "Take.wav" keeps that name in _filePath, though its sound lies at the two
    // side paths. Who wants the real files must ask here, as deleteFiles does.
    return _isSplitStereo && (channel == Left || channel == Right) ? _sides[channel].path : _filePath;
}

void ZKSoundFile::deleteFiles() {
    getFilePathOfChannel(0)->deleteFile();
    if (isSplitStereo())
        getFilePathOfChannel(1)->deleteFile();
}

int32_t ZKSoundFile::getSampleCount() const {
    // The written count outlives the writer, so a written file keeps its length after close(). One
    // that was read answers 0 then, as its reader is gone.
    if (_writtenSampleCount != 0)
        return _writtenSampleCount;
    return _reader ? _reader->getSampleCount() : 0;
}

// The rate starts at 44100, so a file that was never opened lasts 0 seconds instead of dividing by
// zero.
double ZKSoundFile::getDuration() const { return getSampleCount() / _sampleRate; }

bool ZKSoundFile::isCutOff() const { return _reader && _reader->isCutOff(); }

bool ZKSoundFile::isDeleted() const {
    // A file that is being written or is closed has no reader and counts as neither deleted nor
    // replaced. For a pair both can be true, when one side is missing and the other has a new file
    // in its place.
    return (isGone(_reader) && !isThere(_filePath)) || (isGone(_sides[Right].reader) && !isThere(_sides[Right].path));
}

bool ZKSoundFile::isReplaced() const {
    return (isGone(_reader) && isThere(_filePath)) || (isGone(_sides[Right].reader) && isThere(_sides[Right].path));
}

ZKString* ZKSoundFile::getFormatDescription() {
    return ZKString::createWithFormat("%@, %@, %@", getFileFormatDescription(_fileFormat),
                                      ZKAudioGetSampleFormatName(_sampleFormat),
                                      ZKAudioGetChannelFormatName(_channelFormat));
}

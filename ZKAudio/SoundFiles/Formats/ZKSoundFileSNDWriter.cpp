/*
 * Writes the SND header with an empty length, and fills the length in when the file is closed.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSNDWriter.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <utility>

ZK_DESCRIBE(ZKSoundFileSNDWriter);

void ZKSoundFileSNDWriter::openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                        int32_t sampleFormat, ZKDictionary* chunks) {
    constexpr int32_t headerLength = 28;
    _sampleFormat = getBigEndianFormat(sampleFormat);
    // Floats have four bytes, too, and would get the encoding of 32-bit integers below.
    if (_sampleFormat == ZKAudioNoSampleFormat || _sampleFormat == ZKAudioFloat32BigEndian)
        refuseFormat(path, sampleFormat);
    _channelCount = ZKAudioGetChannelCount(channelFormat);

    createFile(path, std::endian::big);
    ZKSoundFileContent header(std::endian::big);
    header.writeText(".snd"_zk, 4);
    // Seven fields of four bytes; the sound starts right behind them.
    header.writeInt(headerLength);
    header.writeInt(0); // the length of the sound, until there is some
    // The integer encodings run one ahead of the width in bytes: 16 bits give 2 + 1 = 3.
    header.writeInt(ZKAudioGetBytesPerSample(_sampleFormat) + 1);
    header.writeInt(ZKTruncate(sampleRate));
    header.writeInt(_channelCount);
    header.writeText("    "_zk, 4); // nothing to tell
    writeHeader(header.getData());
}

void ZKSoundFileSNDWriter::writeLengths(ZKFile* file) {
    // Behind the ID and the header length, of four bytes each.
    constexpr int32_t dataLengthPosition = 8;
    writeIntAtPosition(getDataLength(), dataLengthPosition, file);
}

void ZKSoundFileSNDWriter::close() {
    if (!_file)
        return;
    // _file is emptied first, so a second close() does nothing, even when writing the length has
    // raised. The local reference keeps the file until the end.
    const ZKRef<ZKFile> file = std::exchange(_file, nullptr);
    writeLengths(file);
    if (!file->close())
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
}

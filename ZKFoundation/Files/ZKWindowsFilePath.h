#pragma once

#include "Platform/Files.h"
#include "ZKFoundation/Files/ZKFilePath.h"

#include <optional>
#include <string>

/// A path on the disk. It is given with "/" or "\" between its names and keeps "/".
class ZKWindowsFilePath : public ZKFilePath {
    ZK_OBJECT(ZKWindowsFilePath, ZKFilePath)
public:
    static ZKWindowsFilePath* getWindowsDirectory();
    static ZKWindowsFilePath* getTemporaryDirectory();
    /// Where the user's documents lie.
    static ZKWindowsFilePath* getHomeDirectory();
    static ZKWindowsFilePath* getApplicationDataDirectory();

    virtual ZKWindowsFilePath* initWithWindowsPath(ZKString* windowsPath);
    /// The posix path with "\" in place of "/".
    virtual ZKString* getWindowsPath();
    /// The path as the platform layer takes it.
    std::string getPlatformPath();

    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;

    ZKFilePath* initWithPosixPath(ZKString* posixPath) override;
    void decodePathWithCoder(ZKCoder* coder) override;
    void encodePathWithCoder(ZKCoder* coder) override;
    ZKFilePath* initWithFilePathDictionary(ZKDictionary* dictionary) override;
    ZKDictionary* getFilePathDictionary() override;
    ZKString* getPosixPath() override;

    bool isFile() override;
    bool isDirectory() override;
    int64_t getFileSize() override;
    ZKDate* getCreationDate() override;
    ZKDate* getModificationDate() override;
    /// Both create a missing file.
    bool setCreationDate(ZKDate* date) override;
    bool setModificationDate(ZKDate* date) override;

    ZKList* getDirectoryContent() override;
    ZKFilePath* getDirectory() override;
    ZKFilePath* getPathToFileWithNameAndType(ZKString* name, ZKString* extension) override;
    ZKFilePath* getPathToFileWithName(ZKString* name) override;

    bool deleteFile() override;
    bool deleteDirectory() override;
    bool deleteDirectoryContent() override;
    bool createDirectory() override;
    bool moveToRecycler() override;
    /// Never replaces a file. Afterwards this object names the moved one.
    bool moveToPath(ZKFilePath* destination) override;
    bool copyToPath(ZKFilePath* destination) override;
    ZKFilePath* findFileNextTo(ZKFilePath* other) override;

    ZKString* getDisplayName() override;
    /// "ZKWindowsFileHidden", "ZKWindowsFileOwnerKey" and "ZKWindowsFileRightsKey".
    ZKDictionary* getFileSecurityInfo() override;
    bool setFileSecurityInfo(ZKDictionary* info) override;

protected:
    bool leadsBackUp() override;

private:
    enum class Answer : int8_t { Unknown = -1, No, Yes };

    static ZKWindowsFilePath* createWithPlatformPath(const std::string& path);
    void forgetAnswers();
    std::optional<platform::FileInfo> getInfoOfFile();
    ZKFilePath* findFileIgnoringCase(ZKFilePath* directory, ZKString* name);

    ZKRef<ZKString> _posixPath;
    Answer _isDirectory = Answer::Unknown;
    Answer _isFile = Answer::Unknown;
};

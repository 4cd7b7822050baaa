#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// The name of a file or folder, wherever it lies: on the disk (ZKWindowsFilePath) or inside an archive
/// (ZKFileArchiveFilePath). Its posix path separates names with "/".
///
/// This class builds copies, moves, deletions and searches from what the subclasses tell about single files.
class ZKFilePath : public ZKObject {
    ZK_OBJECT(ZKFilePath, ZKObject)
public:
    // -- Paths on the disk

    static ZKFilePath* createWithPosixPath(ZKString* posixPath);
    /// The text without the characters that separate names.
    static ZKString* createFileNameFromString(ZKString* string);
    /// Creates every folder of the path that is missing.
    static bool createDirectoryPathForString(ZKString* path);
    /// The volumes whose kind is in the mask: 1 fixed, 2 CD, 4 removable, 8 remote, 0x10 memory, 0x20 unknown; 0 stands
    /// for all. 0x40 leaves out removable ones that come before the first fixed one.
    static ZKList* getVolumes(int32_t kindMask);
    static ZKFilePath* getWindowsDirectory();
    static ZKFilePath* getTemporaryDirectory();
    static ZKFilePath* getHomeDirectory();

    // -- Forms of the path

    virtual ZKFilePath* initWithPosixPath(ZKString* posixPath);
    virtual void decodePathWithCoder(ZKCoder* coder);
    virtual void encodePathWithCoder(ZKCoder* coder);
    /// The dictionary has one entry, "posixPath".
    virtual void setFilePathDictionary(ZKDictionary* dictionary);
    virtual ZKFilePath* initWithFilePathDictionary(ZKDictionary* dictionary);
    virtual ZKDictionary* getFilePathDictionary();
    virtual ZKString* getPosixPath();

    // -- What the path names

    /// Never null: a file of an unknown kind has a type of its own.
    virtual ZKFileType* getFileType();
    virtual ZKString* getFileExtension();
    virtual ZKString* getLastPathComponent();
    virtual ZKString* getLastPathComponentWithoutExtension();
    virtual bool isFile();
    virtual bool isDirectory();
    virtual int64_t getFileSize();
    virtual int64_t getDirectorySize();
    virtual ZKDate* getCreationDate();
    virtual ZKDate* getModificationDate();
    virtual ZKString* getCopiedAttribute();
    virtual void setCopiedAttribute(ZKString* attribute);
    virtual bool setCreationDate(ZKDate* date);
    virtual bool setModificationDate(ZKDate* date);
    virtual bool isSpecialFile();
    virtual ZKFilePath* getSpecialFilePath();

    // -- Other paths

    /// Null for what is no folder.
    virtual ZKList* getDirectoryContent();
    virtual ZKFilePath* getDirectory();
    virtual ZKFilePath* getRootDirectory();
    /// The extension may be null.
    virtual ZKFilePath* getPathToFileWithNameAndType(ZKString* name, ZKString* extension);
    virtual ZKFilePath* getPathToFileWithName(ZKString* name);
    virtual ZKFilePath* getFilePathForRelativePath(ZKString* relativePath);
    virtual ZKFilePath* getPathToFileWithNameAndFileType(ZKString* name, ZKFileType* fileType);

    // -- Changes. They answer false when they could not be done as a whole; what was done by then stays.

    virtual bool deleteFile();
    /// Deletes an empty folder.
    virtual bool deleteDirectory();
    /// Deletes all that the folder holds. Links are deleted, never followed.
    virtual bool deleteDirectoryContent();
    virtual bool createDirectory();
    /// Creates the folder and every missing one above it.
    virtual bool createDirectoryPath();
    virtual bool moveToRecycler();
    /// Both go into the destination when it is a folder, else to that very path.
    virtual bool moveToPath(ZKFilePath* destination);
    virtual bool copyToPath(ZKFilePath* destination);

    // -- Searches

    /// The file of the same name in the folder where the other one lies.
    virtual ZKFilePath* findFileNextTo(ZKFilePath* other);
    virtual ZKFilePath* findFileWithNameAndType(ZKString* name, ZKString* extension);
    virtual ZKList* findFilesWithType(ZKFileType* fileType);

    // -- Content; null when the file cannot be opened

    virtual ZKFile* openFileForReading();
    /// Creates or empties the file. To save a document use openFileForReplacing.
    virtual ZKFile* openFileForWriting();
    virtual ZKFile* openFileForAppending();

    virtual int32_t getSizeLimit();
    virtual ZKString* getDisplayName();
    virtual ZKDictionary* getFileSecurityInfo();
    virtual bool setFileSecurityInfo(ZKDictionary* info);

    /// For saving: what is written takes the place of the present file when ZKFile::close has answered true. Until
    /// then, and whatever happens, the present file stands.
    virtual ZKFile* openFileForReplacing();

    /// A free name beside this path, such as "Song.sar~1". A maximum length of 0 sets no limit.
    ZKFilePath* getTemporarySiblingPath(int32_t maximumNameLength, bool mustNotExist);

    ZKString* getObjectDescription() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    /// ZKFilePath for every subclass: a path comes back as one on the disk.
    ZKClassDescription* getClassDescriptionForArchiving() override;
    bool hasInstanceVariables() override;
    void decodeAttributesWithCoder(ZKCoder* coder) override;
    void encodeAttributesWithCoder(ZKCoder* coder) override;

protected:
    /// Whether the folder is a link to one that it lies in: who went on below it would never end.
    virtual bool leadsBackUp();
    /// The name with the extension behind it, unless it ends with that already. The extension may be null.
    static ZKString* getNameWithExtension(ZKString* name, ZKString* extension);
    /// Where a copy of this file goes: into the destination when it is a folder, else to that very path.
    ZKFilePath* getTargetInDestination(ZKFilePath* destination);

    ZKRef<ZKDictionary> _filePathDictionary;

private:
    bool copyFileToPath(ZKFilePath* destination);
    bool copyDirectoryToPath(ZKFilePath* destination);
};

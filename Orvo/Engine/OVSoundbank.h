#pragma once

#include "Platform/FileVersion.h"
#include "ZKFoundation/Runtime/ZKRef.h"

/// A library of phrases in one file: sounds with their analysis files, a property list that names the library, and the
/// agreement that the user accepts when adding it.
class OVSoundbank : public ZKObject {
    ZK_OBJECT(OVSoundbank, ZKObject)
public:
    static ZKFileType* getSoundbankFileType();
    /// Null for a file of another kind, and for one that cannot be opened, which the user is told.
    static OVSoundbank* createSoundbankWithPath(ZKFilePath* filePath);

    /// Opened at the first call; null when that fails. What follows is known from then on.
    ZKFileArchive* openFileArchive();
    /// One that was moved or deleted stays open all the same.
    bool isFileThere() const { return findFileVersion().has_value(); }
    /// Takes over what has been written to its path since, which may be another soundbank. Who plays from the former
    /// one keeps that.
    void followFile();
    /// The path of the file where the library gives itself no identifier.
    ZKString* getIdentifier() const { return _identifier; }
    void setIdentifier(ZKString* identifier);
    /// The name of the file where the library has no title.
    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title);
    /// The name of the colour in which the instrument shows itself, or null.
    ZKString* getColor() const { return _color; }

    /// The next call of `openFileArchive` opens the new file.
    void setSourceFilePosixPath(ZKString* path);
    ZKString* getSourceFilePosixPath() const { return _sourceFilePosixPath; }

    /// Null when the library has none.
    ZKString* getAgreementText();

    /// Tables show the path of a file that cannot be opened in another colour.
    ZKObject* getDisplayColorForKey(ZKString* key, bool isBackgroundColor) override;

private:
    void readInfo(ZKFilePath* filePath);
    std::optional<platform::FileVersion> findFileVersion() const;

    ZKRef<ZKString> _title;
    ZKRef<ZKString> _identifier;
    ZKRef<ZKString> _sourceFilePosixPath;
    ZKRef<ZKFilePath> _rootFilePath;
    ZKRef<ZKFileArchive> _fileArchive;
    std::optional<platform::FileVersion> _fileVersion; ///< when it was last looked at
    ZKRef<ZKString> _color;
};

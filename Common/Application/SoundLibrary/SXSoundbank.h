#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKFileType;
class ZKURL;

/// A sound library that the user has added: one file, an archive of sounds and their analyses, whose "Info.plist" says
/// what it is called.
///
/// All of them are the catalogue, which is kept in the preferences.
class SXSoundbank : public ZKObject {
    ZK_OBJECT(SXSoundbank, ZKObject)
public:
    // -- The catalogue

    /// SXSoundbanks, in the order in which they came.
    static ZKList* getSoundbanks();
    /// The first one of that identifier, or null.
    static SXSoundbank* getSoundbankWithIdentifier(ZKString* identifier);
    /// Null for a file that is no library, or none of the catalogue.
    static SXSoundbank* getSoundbankForFilePath(ZKFilePath* path);
    /// Takes the file into the catalogue, or into the library of the catalogue that it belongs to. Null when the file
    /// is no library.
    static SXSoundbank* addSoundbankWithFilePath(ZKFilePath* path);
    static void removeSoundbanks(ZKList* soundbanks);
    static void storeSoundbanks();
    /// Only when the catalogue has changed since. Answers whether it had.
    static bool storeChangedSoundbanks();
    /// At launch: what was stored, with each library's sounds ready to be opened.
    static void loadSoundbanks();
    /// Takes over what another program has stored since, and lets the sounds of all libraries be opened whose files are
    /// there now.
    static void lookForSoundbanks();

    // -- Files

    static ZKFileType* getSoundbankFileType();
    /// Whether it is a library by its name, that of the Kestrelhorn instrument included.
    static bool isSoundbankFile(ZKFilePath* path);
    /// What the library's "Info.plist" holds; null for any other file.
    static ZKDictionary* readInfoDictionary(ZKFilePath* path);
    /// The same for the words in the user's language, where the library has them.
    static ZKDictionary* readLocalizedInfoDictionary(ZKFilePath* path);

    // -- One library

    ZKFilePath* getFilePath() const { return _filePath; }
    /// A file that is no library changes nothing.
    virtual void setFilePath(ZKFilePath* path);
    /// The same, and its sounds can then be opened.
    virtual void setFilePathAndRegister(ZKFilePath* path);
    /// Lets the pool of source waves open the library's sounds. Those that are open go on from here when the library is
    /// no longer where they were opened. Who shows the library's folders hears of it.
    void registerArchive();

    /// Null where the library does not say.
    ZKString* getTitle();
    ZKString* getIdentifier();
    virtual ZKString* getVendorTitle();
    /// False when the file is gone, or another library has taken its name.
    bool isInPlace();
    /// Whether the file is still there.
    virtual ZKString* getStatusDescription();
    /// Null when there is none.
    virtual ZKURL* getProductWebSiteURL() { return nullptr; }

    void initObject() override;

private:
    static void readStoredSoundbanks();
    static void registerArchives();
    bool hasFile() const;
    bool openArchive();

    ZKRef<ZKFilePath> _filePath;
    ZKRef<ZKDictionary> _infoDictionary;
};

/*
 * Gives the sample models names under which bindings can reach their fields and methods, and
 * builds them for the tests. A piece also judges new values for its level, which lets tests see
 * what happens to a refused edit.
 */
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"

ZK_DESCRIBE(SamplePiece)
    .field<&SamplePiece::_title>("_title")
    .field<&SamplePiece::_level>("_level")
    .field<&SamplePiece::_length>("_length")
    .field<&SamplePiece::_isLoud>("_isLoud")
    .method<&SamplePiece::play>("play");

ZK_DESCRIBE(SampleAlbum)
    .toMany<&SampleAlbum::_pieces>("_pieces", "SamplePiece")
    .toOne<&SampleAlbum::_openingPiece>("_openingPiece", "SamplePiece");

ZK_DESCRIBE(SampleAssociation);

ZKRef<SamplePiece> SamplePiece::newWithTitle(const std::string& title, int32_t level) {
    ZKRef<SamplePiece> piece = ZKNew<SamplePiece>();
    piece->_title = ZKString::createWithCString(title.c_str());
    piece->_level = level;
    return piece;
}

bool SamplePiece::validateValueForKey(ZKObject* value, ZKString* key, ZKDictionary** errorInfo) {
    // Every other key passes. For "level" 10 passes, 11 does not, and neither does a missing
    // value.
    if (!key->isEqual("level"_zk) || (value && ZKIntFromObject(value) <= 10))
        return true;
    // The caller may pass null if it does not want the reason.
    if (errorInfo)
        *errorInfo = ZKDictionary::createWithObjectsAndKeys("10 is the loudest."_zk, "description"_zk);
    return false;
}

ZKRef<SampleAlbum> SampleAlbum::newWithTitles(std::initializer_list<const char*> titles) {
    ZKRef<SampleAlbum> album = ZKNew<SampleAlbum>();
    for (const char* title : titles)
        album->_pieces.add(SamplePiece::newWithTitle(title));
    return album;
}

std::string titlesOf(ZKList* pieces) {
    std::string titles;
    // The space goes before each title but the first, and a piece without a title counts as
    // "Untitled".
    for (SamplePiece* piece : ZKEach<SamplePiece>(pieces))
        titles += (titles.empty() ? "" : " ") + (piece->_title ? piece->_title->getUTF8String() : "Untitled");
    return titles;
}

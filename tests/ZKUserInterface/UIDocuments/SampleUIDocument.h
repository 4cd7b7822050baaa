#pragma once

#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// A folder with UI documents, written by hand in the text form.
class UIDocumentFixture : protected WindowFixture {
protected:
    UIDocumentFixture() { ZKUIDLoader::addResourceSearchPath(product.pathOf("Interfaces")); }

    /// The objects follow the document, which is the first one and has the id 0.
    void write(const std::string& name, const std::string& document, const std::string& objects,
               const std::string& otherEntries = "") {
        product.write("Interfaces/" + name + ".zkui", "{objects = ({\"@id\" = 0; \"@isa\" = ZKUIDesignerDoc; " +
                                                          document + "}, " + objects + "); " + otherEntries + "}");
    }
    bool load(const std::string& name) {
        return ZKUIDLoader::loadUserInterface(ZKString::createWithUTF8String(name), names);
    }
    template <class T>
    T* find(const char* name) {
        return names->getObjectForKey<T>(ZKString::createWithUTF8String(name));
    }

    SampleProductFolder product;
    ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
};

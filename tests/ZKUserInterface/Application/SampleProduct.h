/*
 * Gives tests an application whose directory is a test folder, and helpers that put files there
 * and name them by paths relative to it.
 */
#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/Platform/TestFolder.h"

/// An application that lies in a folder of its own, made for one test.
class SampleProduct : public ZKApplication {
public:
    explicit SampleProduct(std::string folder) : _folder(std::move(folder)) {}
    ZKFilePath* getApplicationDirectory() override {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_folder));
    }
    ZKDictionary* getInfoDictionary() override { return info; }

    // Null until a test sets it, and getInfoDictionary then returns null as well.
    ZKRef<ZKDictionary> info;

private:
    std::string _folder;
};

/// The folder with the product in it.
class SampleProductFolder {
public:
    void write(const std::string& name, const std::string& content) {
        // Makes the folders above the file first, so the name may contain some.
        std::filesystem::create_directories(std::filesystem::path(folder / name).parent_path());
        folder.write(name, content);
    }
    void writeBytes(const std::string& name, std::initializer_list<uint8_t> bytes) {
        write(name, std::string(bytes.begin(), bytes.end()));
    }
    ZKFilePath* pathOf(const std::string& name) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }

    TestFolder folder;
    // Declared after folder, since it is made with its path.
    ZKRef<SampleProduct> application = ZKNew<SampleProduct>(folder.path());
};

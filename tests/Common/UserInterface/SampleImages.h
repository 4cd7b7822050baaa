#pragma once

#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"

/// An application with the images of the resource packet. Images that a test has loaded stay in its process.
class SampleImages {
public:
    SampleImages() {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    }
    ~SampleImages() {
        ZKImage::releaseCaches();
        ZKApplication::setResourcePacket(nullptr);
    }
    SampleImages(const SampleImages&) = delete;
    SampleImages& operator=(const SampleImages&) = delete;

private:
    SampleProductFolder _product;
};

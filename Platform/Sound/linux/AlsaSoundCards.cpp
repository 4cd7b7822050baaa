#include "Platform/Sound/linux/AlsaSoundCards.h"

#include "Platform/Sound/linux/AlsaMessages.h"
#include "Platform/Sound/linux/AlsaSoundCard.h"
#include "Platform/Sound/linux/DeviceNames.h"

#include <algorithm>

namespace platform {

namespace {

bool hasStream(snd_ctl_t* control, unsigned device, snd_pcm_stream_t stream, std::string& name) {
    snd_pcm_info_t* info;
    snd_pcm_info_alloca(&info);
    snd_pcm_info_set_device(info, device);
    snd_pcm_info_set_stream(info, stream);
    if (snd_ctl_pcm_info(control, info) < 0)
        return false;
    name = snd_pcm_info_get_name(info);
    return true;
}

void addDevicesOfCard(int card, std::vector<AlsaDevice>& devices) {
    const std::string address = "hw:" + std::to_string(card);
    snd_ctl_t* control = nullptr;
    if (snd_ctl_open(&control, address.c_str(), SND_CTL_NONBLOCK) < 0)
        return;
    char* cardName = nullptr;
    snd_card_get_name(card, &cardName);
    for (int number = -1; snd_ctl_pcm_next_device(control, &number) >= 0 && number >= 0;) {
        AlsaDevice device{.address = address + ',' + std::to_string(number)};
        device.hasInput = hasStream(control, static_cast<unsigned>(number), SND_PCM_STREAM_CAPTURE, device.name);
        device.hasOutput = hasStream(control, static_cast<unsigned>(number), SND_PCM_STREAM_PLAYBACK, device.name);
        if (cardName && !device.name.starts_with(cardName))
            device.name = std::string(cardName) + ": " + device.name;
        devices.push_back(std::move(device));
    }
    free(cardName);
    snd_ctl_close(control);
}

std::vector<AlsaDevice> findDevices() {
    silenceAlsaMessages();
    std::vector<AlsaDevice> devices = {{.name = "Desktop Sound", .isOfDesktop = true}};
    for (int card = -1; snd_card_next(&card) >= 0 && card >= 0;)
        addDevicesOfCard(card, devices);
    static DeviceNames names;
    names.giveTo(devices, [](const AlsaDevice& device) { return device.address; });
    return devices;
}

} // namespace

SoundCards& SoundCards::ofMachine() {
    static AlsaSoundCards cards;
    return cards;
}

std::vector<std::string> AlsaSoundCards::names() {
    std::vector<std::string> names;
    for (const AlsaDevice& device : findDevices())
        names.push_back(device.name);
    return names;
}

std::unique_ptr<SoundCard> AlsaSoundCards::open(const std::string& name, SoundCard::Error& error) {
    const std::vector<AlsaDevice> devices = findDevices();
    const auto device = std::ranges::find(devices, name, &AlsaDevice::name);
    return device == devices.end() ? nullptr : AlsaSoundCard::open(*device, error);
}

} // namespace platform

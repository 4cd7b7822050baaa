#pragma once

#include <filesystem>

/// Writes the UI document that ZKUIDLoader loads, "Mixer.zkui", from a text that people write. False, with the place
/// and the reason on the screen, when there is a mistake in the text.
///
/// An object is its class, a name if it needs one, and in braces what differs from a new object of that class: the keys
/// are those under which the class describes its fields. Objects stand where they belong, or once and elsewhere by
/// their names. Lines and further space have no meaning.
///
///     // Asks how loud it shall be.
///     ZKWindow window {
///         title = "Volume"
///         contentSize = 200 80
///         rootView = ZKRootView {
///             frame = 0 0 200 80
///             subviews = [
///                 ZKSlider volume { frame = 20 20 160 16  maxFloatValue = 1.3  actionName = takeVolume }
///                 ZKPopUpButton {
///                     frame = 20 50 60 18
///                     menu = ZKMenu { items = [ ZKMenuItem { title = "Multi" } ZKMenuItem { title = "Solo" } ] }
///                 }
///                 ZKScrollView { frame = 90 40 90 30  set documentView = ZKView { frame = 0 0 300 300 } }
///             ]
///         }
///     }
///     MixerController owner {
///         window = @window
///         volumeSlider = @volume
///     }
///
/// A control shows what the objects of a display group have, and changes it, where it says so:
///
///     ZKDisplayGroup settings { objectClassDescripton = ZKClassDescription { classname = MixerSettings } }
///     ZKSwitchButton { frame = 20 50 60 18  title = "Mute"  bind ZKControlAssoc.value = @settings.isMuted }
///
/// What follows `set` is given to the object's setter when everything has been read. The owner is whoever loads the
/// document: all that it gets comes in this way.
bool writeInterface(const std::filesystem::path& text, const std::filesystem::path& document);

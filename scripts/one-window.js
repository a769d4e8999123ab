const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

/**
 * Settings of the whole phone, and what changes with its SIM card or with a device that is plugged in.
 * "assetsPaths" changes with the colours that the phone takes from its wallpaper.
 */
const CHANGES = [
  "fontScale",
  "fontWeightAdjustment",
  "density",
  "colorMode",
  "assetsPaths",
  "locale",
  "layoutDirection",
  "grammaticalGender",
  "mcc",
  "mnc",
  "navigation",
  "touchscreen",
];

/**
 * When one of these changes, Android closes the app's window and makes a new one, unless the app says that it
 * handles the change. From a new window, neither the camera nor the photo library opens until the app is
 * closed.
 */
module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: window } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    const taken = window["android:configChanges"].split("|");
    window["android:configChanges"] = Array.from(new Set([...taken, ...CHANGES])).join("|");
    return project;
  });

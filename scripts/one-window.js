const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

/**
 * What people set for the whole phone, and what it learns of its SIM card and of what is plugged into it. The assets'
 * paths change with the colours that the phone takes from its wallpaper.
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
 * After any change that the app's window doesn't take itself, Android makes the window anew, and neither the camera
 * nor the photo library opens from the new one until the app is closed.
 */
module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: window } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    const taken = window["android:configChanges"].split("|");
    window["android:configChanges"] = Array.from(new Set([...taken, ...CHANGES])).join("|");
    return project;
  });

const { existsSync, readFileSync } = require("node:fs");
const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

/** Settings of the whole phone, and what changes with its SIM card or with a device that is plugged in. */
const CHANGES = [
  "fontScale",
  "fontWeightAdjustment",
  "density",
  "colorMode",
  "locale",
  "layoutDirection",
  "grammaticalGender",
  "mcc",
  "mnc",
  "navigation",
  "touchscreen",
];

/** Changes with the colours that the phone takes from its wallpaper. */
const WALLPAPER = "assetsPaths";

/** Not every Android SDK has a name for that change, and a package can't be built with a name that its SDK lacks. */
function sdkKnows(change) {
  const sdk = process.env.ANDROID_HOME ?? process.env.ANDROID_SDK_ROOT;
  const names = `${sdk}/platforms/android-36/data/res/values/attrs_manifest.xml`;
  return existsSync(names) && readFileSync(names, "utf8").includes(`name="${change}"`);
}

/**
 * When one of these changes, Android closes the app's window and makes a new one, unless the app says that it
 * handles the change. From a new window, neither the camera nor the photo library opens until the app is
 * closed.
 */
module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: window } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    const taken = window["android:configChanges"].split("|");
    const all = [...taken, ...CHANGES, ...(sdkKnows(WALLPAPER) ? [WALLPAPER] : [])];
    window["android:configChanges"] = Array.from(new Set(all)).join("|");
    return project;
  });

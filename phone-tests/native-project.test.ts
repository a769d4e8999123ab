import { execFileSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { expect, onTestFinished, test } from "vitest";

/** What a release is made of, without the app's own code. */
const PROJECT = ["package.json", "app.json", "app.config.js", "scripts", "assets", "tsconfig.json"];

/**
 * All changes of the phone's settings that Android 16 knows. For one that isn't listed in the manifest, Android
 * would open the app's window anew.
 */
const CHANGES = `assetsPaths colorMode density fontScale fontWeightAdjustment grammaticalGender keyboard keyboardHidden
  layoutDirection locale mcc mnc navigation orientation screenLayout screenSize smallestScreenSize touchscreen uiMode`;

test("the Android project signs no release by itself, starts one engine alone, keeps its window, and gives each request a connection", () => {
  const folder = mkdtempSync(join(tmpdir(), "pantrova-android-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of PROJECT) cpSync(name, join(folder, name), { recursive: true });
  symlinkSync(resolve("node_modules"), join(folder, "node_modules"));
  const names = join(folder, "sdk/platforms/android-36/data/res/values");
  mkdirSync(names, { recursive: true });
  writeFileSync(join(names, "attrs_manifest.xml"), '<flag name="assetsPaths" value="0x80000000" />');
  const env = { ...process.env, ANDROID_HOME: join(folder, "sdk") };
  const run = (program: string, ...parameters: string[]) =>
    execFileSync(program, parameters, {
      cwd: folder,
      env,
      encoding: "utf8",
      stdio: ["ignore", "pipe", "pipe"],
    });
  // The project's generator takes its template as a file alone.
  const template = run("npm", "pack", "--silent", resolve("node_modules/expo-template-bare-minimum")).trim();
  run("npx", "expo", "prebuild", "--platform", "android", "--no-install", "--template", template);

  const gradle = readFileSync(join(folder, "android/app/build.gradle"), "utf8");
  const [, types] = gradle.split("buildTypes {");
  const [debug, release] = types!.split("release {");
  expect(debug).toContain("signingConfig signingConfigs.debug");
  expect(release!.split("packagingOptions")[0]).not.toContain("signingConfig ");

  const manifest = readFileSync(join(folder, "android/app/src/main/AndroidManifest.xml"), "utf8");
  const [, taken] = /android:configChanges="([^"]*)"/.exec(manifest)!;
  expect(taken!.split("|").toSorted()).toEqual(CHANGES.split(/\s+/));

  const start = readFileSync(
    join(folder, "android/app/src/main/java/ph/pantrova/app/MainApplication.kt"),
    "utf8",
  );
  expect(start.replace(/\s+/g, "")).toContain(
    "createClientBuilder(this).protocols(listOf(okhttp3.Protocol.HTTP_1_1)).build()}loadReactNative(this)",
  );

  const linked = run(
    "npx",
    "expo-modules-autolinking",
    "react-native-config",
    "--platform",
    "android",
    "--json",
  );
  expect(Object.keys((JSON.parse(linked) as { dependencies: object }).dependencies)).toEqual([
    "@react-native-google-signin/google-signin",
    "@react-native-masked-view/masked-view",
    "expo",
    "react-native-safe-area-context",
    "react-native-screens",
  ]);
});

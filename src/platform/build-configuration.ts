import Constants from "expo-constants";

const { expoConfig } = Constants;

/**
 * The settings that this build was made with. They are read as this module loads, since other modules need
 * them at once.
 */
export const buildConfiguration: BuildConfiguration = {
  session: expoConfig?.extra?.["session"],
  preview: expoConfig?.extra?.["preview"],
  versionName: expoConfig?.version,
  versionCode: expoConfig?.android?.versionCode,
};

export interface BuildConfiguration {
  /** The session settings as they were written, unchecked; undefined in a preview build. */
  session: unknown;
  /** What a preview build is to do differently from its defaults, unchecked. */
  preview: unknown;
  versionName: string | undefined;
  versionCode: number | undefined;
}

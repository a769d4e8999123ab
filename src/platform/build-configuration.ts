import Constants from "expo-constants";

const { expoConfig } = Constants;

/** What the build was given. It is read when this module loads, because everything else hangs on it. */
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

const { withAppBuildGradle } = require("expo/config-plugins");

const RELEASE = /(\n {8}release \{)([^{}]*)\}/;
const PUBLIC_KEY = /\n *signingConfig signingConfigs\.debug/;

/**
 * The generated project signs releases with a key that everybody has, so that anybody could make an "update"
 * that reads what the app keeps. This removes it: releases stay unsigned until Gradle is given the company's
 * own key.
 */
module.exports = (config) =>
  withAppBuildGradle(config, ({ modResults, ...project }) => {
    const contents = modResults.contents.replace(RELEASE, (release) => release.replace(PUBLIC_KEY, ""));
    const [release] = RELEASE.exec(contents) ?? [];
    if (!release || release.includes("signingConfig ")) {
      throw new Error(
        "The generated project signs its releases in a new way: mend scripts/own-signature.js.",
      );
    }
    return { ...project, modResults: { ...modResults, contents } };
  });

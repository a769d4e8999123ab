const { AndroidConfig, withAndroidStyles } = require("expo/config-plugins");

/**
 * Removes the pattern that the generated Android project shows while the app starts. The phone then shows the
 * app's own background colour, and newer phones its icon, too.
 */
module.exports = (config) =>
  withAndroidStyles(config, (project) => {
    project.modResults = AndroidConfig.Styles.removeStylesItem({
      xml: project.modResults,
      parent: { name: "Theme.App.SplashScreen", parent: "AppTheme" },
      name: "android:windowBackground",
    });
    return project;
  });

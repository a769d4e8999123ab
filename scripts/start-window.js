const { AndroidConfig, withAndroidStyles } = require("expo/config-plugins");

/**
 * While the app starts, its Android project would show a pattern that it is generated with. Without that,
 * the phone shows the app's own ground colour, and newer ones its icon too.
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

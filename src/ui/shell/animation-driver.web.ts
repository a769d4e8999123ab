import { Animated } from "react-native";

/**
 * The component kit and the router ask for the phone's animation driver. A browser has none, and says
 * so in the console at the first animation: here every animation asks for the browser's own.
 */
export function installAnimationDriver() {
  const { timing, spring, decay } = Animated;
  Object.assign(Animated, {
    timing: (...[value, config]: Parameters<typeof timing>) => timing(value, inBrowser(config)),
    spring: (...[value, config]: Parameters<typeof spring>) => spring(value, inBrowser(config)),
    decay: (...[value, config]: Parameters<typeof decay>) => decay(value, inBrowser(config)),
  });
}

const inBrowser = <Config>(config: Config) => ({ ...config, useNativeDriver: false });

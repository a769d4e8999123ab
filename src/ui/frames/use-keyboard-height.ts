import { useEffect, useState } from "react";
import { Keyboard } from "react-native";

/**
 * How far the phone's keyboard reaches above the system's own bar at the bottom. It lies over the app,
 * whose window keeps its size: what people type in must leave this much room below.
 */
export function useKeyboardHeight(): number {
  const [height, setHeight] = useState(0);
  useEffect(() => {
    const shown = Keyboard.addListener("keyboardDidShow", ({ endCoordinates }) =>
      // A keyboard that floats covers less than the bar.
      setHeight(Math.max(0, endCoordinates.height)),
    );
    const hidden = Keyboard.addListener("keyboardDidHide", () => setHeight(0));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return height;
}

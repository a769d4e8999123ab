import { INSETS, WINDOW } from "./drawn-screen";
import type { Surroundings } from "./surroundings";

type Answer = (...answers: unknown[]) => void;

const ALERT_BUTTONS = { buttonPositive: -1, buttonNegative: -2, buttonNeutral: -3 };

/** Stands in for the modules that the framework finds on a phone, by the names that it asks for. */
export function frameworkModules(surroundings: Surroundings): Record<string, object> {
  const { screen, version, alert, openedBy, googleToken, appState, whileAway } = surroundings;
  const window = { ...WINDOW, scale: 2, fontScale: 1 };
  const frame = { x: 0, y: 0, ...WINDOW };
  return {
    NativeReactNativeFeatureFlagsCxx: {},
    NativeMicrotasksCxx: { queueMicrotask },
    NativeDOMCxx: screen.elements,
    PlatformConstants: constants({
      Version: version,
      uiMode: "normal",
      reactNativeVersion: { major: 0, minor: 85 },
    }),
    DeviceInfo: constants({ Dimensions: { window, screen: window }, isEdgeToEdge: true }),
    SourceCode: constants({ scriptURL: "assets://index.android.bundle" }),
    RNCSafeAreaContext: constants({ initialWindowMetrics: { frame, insets: INSETS } }),
    RNSModule: {},
    RNGoogleSignin: {
      ...constants({}),
      configure: async () => {},
      playServicesAvailable: async () => true,
      signIn: () => whileAway(() => ({ idToken: googleToken })),
      signOut: async () => null,
    },
    I18nManager: constants({ isRTL: false }),
    AppState: {
      ...events,
      getConstants: () => ({ initialAppState: appState() }),
      getCurrentAppState: (answer: Answer) => answer({ app_state: appState() }),
    },
    Appearance: { ...events, getColorScheme: () => "light" },
    StatusBarManager: {
      ...constants({ HEIGHT: INSETS.top }),
      ...silent("setColor setTranslucent setStyle setHidden"),
    },
    IntentAndroid: { getInitialURL: async () => openedBy ?? null, ...silent("openURL openSettings") },
    ImageLoader: silent("abortRequest"),
    DialogManagerAndroid: {
      ...constants({ buttonClicked: "pressed", ...ALERT_BUTTONS }),
      showAlert(shown: Record<string, string>, _failed: Answer, onAction: Answer) {
        for (const [place, key] of Object.entries(ALERT_BUTTONS))
          if (shown[place]) alert.set(shown[place], () => onAction("pressed", key));
      },
    },
    KeyboardObserver: events,
    SoundManager: silent("playTouchSound"),
    DeviceEventManager: silent("invokeDefaultBackPressHandler"),
    AccessibilityInfo: {
      isReduceMotionEnabled: (answer: Answer) => answer(false),
      isTouchExplorationEnabled: (answer: Answer) => answer(false),
    },
    NativeAnimatedModule: {
      ...events,
      ...silent(
        `startOperationBatch finishOperationBatch createAnimatedNode updateAnimatedNodeConfig dropAnimatedNode
        connectAnimatedNodes disconnectAnimatedNodes connectAnimatedNodeToView disconnectAnimatedNodeFromView
        connectAnimatedNodeToShadowNodeFamily restoreDefaultValues setAnimatedNodeValue setAnimatedNodeOffset
        flattenAnimatedNodeOffset extractAnimatedNodeOffset startListeningToAnimatedNodeValue
        stopListeningToAnimatedNodeValue addAnimatedEventToView removeAnimatedEventFromView stopAnimation`,
      ),
      getValue: (_node: number, answer: Answer) => answer(0),
      startAnimatingNode: (_id: number, _node: number, _config: object, ended: Answer) =>
        void setTimeout(ended, 0, { finished: true }),
    },
  };
}

const constants = (values: object) => ({ getConstants: () => values });
const silent = (names: string) => Object.fromEntries(names.split(/\s+/).map((name) => [name, () => {}]));
const events = silent("addListener removeListeners");

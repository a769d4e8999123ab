import { SharedObject } from "./shared-object";

const ANDROID_10 = 29;
const ANDROID_13 = 33;
const CONNECTED = { type: "CELLULAR", isInternetReachable: true, isConnected: true };
const NONE = { type: "NONE", isInternetReachable: false, isConnected: false };

/** The native side of what the phone says of its connection, which depends on its version of Android. */
export class ExpoNetwork extends SharedObject {
  private state: object;
  constructor(
    private readonly version: number,
    hasSignal: boolean,
  ) {
    super();
    this.state = hasSignal ? CONNECTED : this.none();
  }
  getNetworkStateAsync = async () => this.state;
  loseSignal() {
    // Right after the connection was lost, newer phones still answer that it is there.
    if (this.version < ANDROID_13) this.state = this.none();
    this.emit("onNetworkStateChanged", NONE);
  }
  /**
   * The phone saves power, and takes the connection from an app that is away. It doesn't tell when it gives it back.
   */
  takeFromAppAway() {
    this.emit("onNetworkStateChanged", NONE);
  }
  private none() {
    return this.version < ANDROID_10 ? { ...NONE, type: "UNKNOWN" } : NONE;
  }
}

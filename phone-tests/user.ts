import { PATIENCE_MS } from "../test-support/patience";
import type { View } from "./drawn-screen";
import type { Surroundings } from "./surroundings";

const ICON = /\p{Private_Use}/gu;

export type User = ReturnType<typeof createUser>;

/** What somebody sees and does on the app's top screen. They wait for what isn't there yet. */
export function createUser({ screen, alert }: Pick<Surroundings, "screen" | "alert">) {
  function topViews(): View[] {
    const stack = screen.views().find(({ name }) => name === "RNSScreenStack");
    return stack ? screen.views(stack.children.slice(-1)) : screen.views();
  }
  const textOf = (view: View): string =>
    screen
      .views([view])
      .map(({ props }) => (typeof props["text"] === "string" ? props["text"] : ""))
      .join("");
  function nameOf(view: View): string {
    const label = view.props["accessibilityLabel"];
    return typeof label === "string" ? label : textOf(view).replace(ICON, "").trim();
  }
  const isEnabled = ({ props }: View) =>
    !(props["accessibilityState"] as { disabled?: boolean } | undefined)?.disabled;
  const words = () =>
    topViews()
      .filter(({ name }) => name === "RCTText")
      .map(textOf);

  async function waitFor<Found>(what: string, look: () => Found | undefined): Promise<Found> {
    const deadline = Date.now() + PATIENCE_MS;
    for (;;) {
      const found = look();
      if (found !== undefined) return found;
      if (Date.now() > deadline) throw new Error(`The screen has no ${what}:\n${words().join("\n")}`);
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
  }
  const field = (label: string) =>
    waitFor(`field "${label}"`, () =>
      topViews().find((view) => view.name === "AndroidTextInput" && nameOf(view) === label),
    );

  return {
    /** Waits until the work has changed what can be read. */
    seeChange(work: () => void) {
      const before = words().join();
      work();
      return waitFor("change", () => words().join() !== before || undefined);
    },
    see: (text: string) => waitFor(`"${text}"`, () => words().find((line) => line === text)),
    async press(name: string) {
      const button = await waitFor(`button "${name}"`, () =>
        topViews().find((view) => view.props["accessible"] && nameOf(view) === name && isEnabled(view)),
      );
      const touch = { identifier: 0, target: button.tag, pageX: 0, pageY: 0, timestamp: performance.now() };
      screen.send(button, "topTouchStart", { ...touch, touches: [touch], changedTouches: [touch] });
      screen.send(button, "topTouchEnd", { ...touch, touches: [], changedTouches: [touch] });
    },
    async answer(name: string) {
      const press = await waitFor(`alert with "${name}"`, () => alert.get(name));
      alert.clear();
      press();
    },
    async fill(label: string, text: string) {
      const input = await field(label);
      screen.send(input, "topFocus");
      screen.send(input, "topChange", { text, eventCount: 1 });
      screen.send(input, "topBlur");
    },
    /** Waits until the app has sent the screen reader to this text. */
    hear: (text: string) =>
      waitFor(`focus on "${text}"`, () => {
        const view = screen.focused();
        return (view && textOf(view) === text) || undefined;
      }),
    entryIn: async (label: string) => (await field(label)).props["text"],
  };
}

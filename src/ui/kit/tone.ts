/** What a state means to the reader: settled, overdue or refused, waiting for somebody, or just so. */
export type Tone = "ok" | "due" | "wait" | "info";

/** A tone is told by a shape too: in the sun, and to many people, the colours look alike. */
export const stampIcons: Readonly<Record<Tone, string>> = {
  ok: "check-decagram-outline",
  due: "alert-octagon-outline",
  wait: "clock-outline",
  info: "information-outline",
};

export const taskIcons: Readonly<Record<Tone, string>> = {
  ok: "check-circle-outline",
  due: "alert-circle-outline",
  wait: "clipboard-check-outline",
  info: "information-outline",
};

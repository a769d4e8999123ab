/** Times as people in the Philippines write them. The phone's own data decide on commas and the like: show these, never compare them. */
const format = (options: Intl.DateTimeFormatOptions) => {
  // Made only when the first time is shown, and once: a phone takes long to make a formatter.
  let formatter: Intl.DateTimeFormat | undefined;
  return (time: string | number): string => {
    formatter ??= new Intl.DateTimeFormat("en-PH", { timeZone: "Asia/Manila", ...options });
    return formatter.format(new Date(time));
  };
};

/** "Mar 11, 2024, 12:30 AM" */
export const manilaTime = format({
  year: "numeric",
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

/** "12:30 AM" */
export const manilaHour = format({ hour: "numeric", minute: "2-digit" });

/** "Mon, Mar 11" */
export const manilaDay = format({ weekday: "short", month: "short", day: "numeric" });

/** "Monday, March 11" */
export const manilaDayInWords = format({ weekday: "long", month: "long", day: "numeric" });

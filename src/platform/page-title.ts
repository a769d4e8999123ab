/** The phone shows an app by its name alone. */
export function setPageTitle(_title: string) {}

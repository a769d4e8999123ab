/** What the browser's tab, its history and its bookmarks call the page. */
export function setPageTitle(title: string) {
  document.title = title;
}

/** Stands in for the icon components: their fonts say nothing in a test. */
export default function NoIcon() {
  return null;
}

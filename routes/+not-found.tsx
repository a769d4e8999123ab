import { Redirect } from "expo-router";

/** An address that leads nowhere, such as a link from an older version, opens the app all the same. */
export default function NotFound() {
  return <Redirect href="/" />;
}

import { FieldWorkspace } from "../src/screens/field/entry/field-workspace";
import { Today } from "../src/screens/field/home/today";
import { isSessionPreview } from "../src/session/settings";

export default function Home() {
  return isSessionPreview ? <Today /> : <FieldWorkspace home />;
}

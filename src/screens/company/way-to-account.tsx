import { useRouter, type Href } from "expo-router";
import { Action } from "../../ui/frames/action";

export interface WayToSample {
  action: string;
  route: Href;
}

/** The last button of the company's own screens. A preview build has a sample in place of the company. */
export function WayToAccount({ sample }: { sample: WayToSample | undefined }) {
  const router = useRouter();

  function goBack() {
    // The home shows the account too: whoever came from there would find a second one above it.
    if (router.canGoBack()) router.back();
    else router.replace("/account");
  }
  return sample ? (
    <Action onPress={() => router.dismissTo(sample.route)}>{sample.action}</Action>
  ) : (
    <Action onPress={goBack}>Back to your account</Action>
  );
}

import { useRouter, type Href } from "expo-router";
import { ReceiptAction } from "../../ui/frames/receipt-action";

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
    <ReceiptAction primary onPress={() => router.dismissTo(sample.route)}>
      {sample.action}
    </ReceiptAction>
  ) : (
    <ReceiptAction quiet onPress={goBack}>
      Back to your account
    </ReceiptAction>
  );
}

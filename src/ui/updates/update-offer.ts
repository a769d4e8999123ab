import type { LatestRelease } from "./update-check";

export interface UpdateOffer {
  /** The newer build that the user may be told of; none once they said "Not now" in this app run. */
  release(): Promise<LatestRelease | undefined>;
  dismiss(): void;
  /** Opens the page or file at this address outside the app. */
  open(address: string): Promise<void>;
}

export interface UpdateOfferPorts {
  /** A preview build is never replaced by a newer one. */
  isPreview: boolean;
  check(): Promise<LatestRelease | undefined>;
  open(address: string): Promise<void>;
}

export function createUpdateOffer({ isPreview, check, open }: UpdateOfferPorts): UpdateOffer {
  let isWanted = !isPreview;
  return {
    release: async () => (isWanted ? check() : undefined),
    dismiss: () => void (isWanted = false),
    open,
  };
}

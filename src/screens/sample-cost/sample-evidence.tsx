import { createContext, use } from "react";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { EvidenceList, type EvidenceListProps } from "../../ui/kit/evidence-list";
import type { PhotoSource } from "../../ui/kit/photo-opening";
import { acquireExpensePhoto, verifyExpensePhoto } from "../../workspaces/sample-money/expense-photos";

export interface SamplePhotoStore {
  /** Null when the user cancelled the camera or the choice. */
  acquire(source: "camera" | "library"): Promise<ExpenseAttachment | null>;
  /** How each photo is proven, and drawn. */
  viewing: Pick<PhotoSource, "verify" | "drawable">;
}

/** The photos of the sample company's expenses. Tests give those of a phone in memory. */
export const SamplePhotos = createContext<SamplePhotoStore>({
  acquire: acquireExpensePhoto,
  viewing: { verify: verifyExpensePhoto },
});

/** The photos that were saved with a sample expense. */
export function SampleEvidence(props: Omit<EvidenceListProps, keyof SamplePhotoStore["viewing"]>) {
  return <EvidenceList {...props} {...use(SamplePhotos).viewing} />;
}

import { crypto } from "../../platform/crypto";
import { files } from "../../platform/files";
import { pictures } from "../../platform/pictures";
import { createExpensePhotos } from "./create-expense-photos";

/** The photos of this phone's sample expenses. */
export const { acquireExpensePhoto, verifyExpensePhoto, verifyExpensePhotos } = createExpensePhotos({
  files,
  pictures,
  crypto,
});

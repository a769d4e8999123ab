import { crypto } from "../platform/crypto";
import { files } from "../platform/files";
import { pictures } from "../platform/pictures";
import { createFieldEvidence } from "./create-field-evidence";

/** The photos of this phone's reports. */
export const { fieldEvidence, verifyFieldEvidence, forgetFieldPhotos, acquireFieldPhoto } =
  createFieldEvidence({ files, pictures, crypto });

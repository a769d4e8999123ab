import { crypto } from "../../platform/crypto";
import { deviceStorage } from "../../storage/device-storage";
import { forgetFieldPhotos } from "../field-evidence";
import { createConnectedStore } from "./create-connected-store";

/** Lower-case hexadecimal SHA-256: it seals every payload of the database. */
export const connectedFieldDigest = (text: string) => crypto.sha256(text);

/** Field work of connected builds on this phone. Nothing is opened before its first use. */
export const connectedFieldStore = createConnectedStore(
  deviceStorage,
  connectedFieldDigest,
  forgetFieldPhotos,
);

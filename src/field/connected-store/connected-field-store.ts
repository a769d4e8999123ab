import { crypto } from "../../platform/crypto";
import { deviceStorage } from "../../storage/device-storage";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import { createDeviceStore } from "../device-store/create-device-store";
import { forgetFieldPhotos } from "../field-evidence";
import { CONNECTED_FIELD_DATABASE } from "./schema";

/** Lower-case hexadecimal SHA-256: it seals every payload of the database. */
export const connectedFieldDigest = (text: string) => crypto.sha256(text);

const connectedFieldDatabase = createEncryptedDatabase(CONNECTED_FIELD_DATABASE, deviceStorage);

/** Field work of connected builds on this phone. Nothing is opened before its first use. */
export const connectedFieldStore = createDeviceStore(
  connectedFieldDatabase.open,
  connectedFieldDatabase.transaction,
  connectedFieldDigest,
  forgetFieldPhotos,
);

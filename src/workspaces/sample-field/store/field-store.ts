import { crypto } from "../../../platform/crypto";
import { deviceStorage } from "../../../storage/device-storage";
import { createEncryptedDatabase } from "../../../storage/encrypted-database";
import { createFieldStorage } from "./create-field-storage";
import { FIELD_DATABASE } from "./schema";

/** Lower-case hexadecimal SHA-256: it seals every payload of the database. */
export const fieldDigest = (text: string) => crypto.sha256(text);

const { open, transaction } = createEncryptedDatabase(FIELD_DATABASE, deviceStorage);

/** Field work of preview builds on this device. Nothing is opened before its first use. */
export const fieldStore = createFieldStorage(open, transaction, fieldDigest);

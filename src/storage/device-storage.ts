import { crypto } from "../platform/crypto";
import { secureStore } from "../platform/secure-store";
import { sqlFiles } from "../platform/sql";
import type { StoragePorts } from "./keyed-connection";

/** This phone's own storage, or this browser's: what the app's databases are made over. */
export const deviceStorage: StoragePorts = { files: sqlFiles, secureStore, crypto };

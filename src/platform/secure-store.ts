import { deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";
import { createSecureStore } from "./create-secure-store";
import { deviceLock } from "./device-lock";

/** The store of this phone. */
export const secureStore = createSecureStore({ getItemAsync, setItemAsync, deleteItemAsync }, deviceLock);

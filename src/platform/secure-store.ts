import { deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";
import { createSecureStore } from "./create-secure-store";
import { deviceLock } from "./device-lock";

/** This phone's own. */
export const secureStore = createSecureStore({ getItemAsync, setItemAsync, deleteItemAsync }, deviceLock);

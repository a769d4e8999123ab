import {
  GoogleSignin,
  isErrorWithCode,
  isSuccessResponse,
  statusCodes,
} from "@react-native-google-signin/google-signin";
import type { GoogleSignIn } from "./ports";

const UNFINISHED: readonly string[] = [statusCodes.SIGN_IN_CANCELLED, statusCodes.IN_PROGRESS];

export const googleSignIn: GoogleSignIn | undefined = {
  configure: (webClientId) => GoogleSignin.configure({ webClientId }),
  async requireServices() {
    await GoogleSignin.hasPlayServices({ showPlayServicesUpdateDialog: true });
  },
  async signIn() {
    try {
      const response = await GoogleSignin.signIn();
      return isSuccessResponse(response) ? response.data.idToken : null;
    } catch (failure) {
      if (isErrorWithCode(failure) && UNFINISHED.includes(failure.code)) return null;
      throw failure;
    }
  },
  async signOut() {
    await GoogleSignin.signOut();
  },
};

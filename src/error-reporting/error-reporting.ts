import { buildConfiguration } from "../platform/build-configuration";
import { uncaughtErrors } from "../platform/uncaught-errors";
import { createErrorReporter } from "./error-reporter";

/** The one reporter of the app run. */
export const {
  installErrorReporting,
  setErrorScreen,
  setErrorSink,
  appVersion,
  errorReport,
  reportAppError,
} = createErrorReporter({ uncaughtErrors, ...buildConfiguration });

import { isProjectHost, isPublishableKey } from "../../app-api/hosted-service";
import { ensure } from "../../field-protocol/field-error";
import type { SessionSettings } from "../../session/settings";

/** Where a connected build finds the company's server. */
export interface ConnectedFieldConfig {
  /** The address of the project, without a "/" at its end. */
  origin: string;
  publishableKey: string;
  /** The address of the app API, which lists the user's companies. */
  apiOrigin: string;
}

const SECURE = "https://";

/** Checks the build's settings. "forbidden" when no company's server can be reached with them. */
export function connectedFieldConfig(settings: Partial<SessionSettings> = {}): ConnectedFieldConfig {
  const { enabled, authUrl: origin, publishableKey, apiOrigin } = settings;
  ensure(enabled === true, "forbidden");
  ensure(isText(origin) && origin.startsWith(SECURE), "forbidden");
  ensure(isProjectHost(origin.slice(SECURE.length)), "forbidden");
  ensure(isText(publishableKey) && isPublishableKey(publishableKey), "forbidden");
  ensure(isText(apiOrigin), "forbidden");
  const isOwnOrigin = /^https:\/\/[a-z0-9.-]+(:\d+)?$/i.test(apiOrigin);
  ensure(isOwnOrigin || apiOrigin === `${origin}/functions/v1/api`, "forbidden");
  return { origin, publishableKey, apiOrigin };
}

/** The settings are written by hand, and may hold anything. */
const isText = (value: unknown): value is string => typeof value === "string";

import { useIsFocused } from "expo-router";
import { useEffect, useEffectEvent, useState } from "react";
import { network } from "../platform/network";
import type { CompanySessionBridge, CompanySessionLease } from "../session/company-session";
import type { WorkspaceAvailability } from "../session/workspace-availability";
import { useSnapshot, type Watched } from "./use-snapshot";

/** The part of a workspace's runtime that says who is reading, and whether anything can be read. */
export interface LeaseSource {
  session: Pick<CompanySessionBridge, "getSnapshot" | "subscribe">;
  availability: Pick<WorkspaceAvailability, "getSnapshot" | "subscribe">;
}

/** Why a screen has no result to show; "signin" without an online lease of the owner or the office. */
export interface NoResult {
  kind: "offline" | "signin" | "driver" | "loading" | "error";
}

/**
 * What the office reads from the company's server for a screen: whenever the screen gains focus, and on
 * every change of the lease or the availability. Only the last answer is shown, and only under the lease
 * that asked for it. A failure is "error" unless `read` makes a result of it: then it is read again with the next
 * connection that the phone gets. A reading of several steps goes on only while it `isWanted`. Undefined without a
 * workspace.
 */
export function useLeaseRead<Result extends { kind: string }>(
  workspace: LeaseSource | undefined,
  read: (lease: CompanySessionLease, isWanted: () => boolean) => Promise<Result>,
  /** What is read, or how often the user has asked for it. When it changes, it is read at once. */
  subject?: unknown,
): Result | NoResult | undefined {
  const isFocused = useIsFocused();
  const session = workspace?.session ?? NOBODY;
  const lease = useSnapshot(session);
  const { online, foreground } = useSnapshot(workspace?.availability ?? NOWHERE);
  const obstacle = obstacleTo(foreground ? lease : null, online);
  const reader = obstacle ? null : lease;
  const [answer, setAnswer] = useState<Answer<Result>>();
  const ask = useEffectEvent(read);
  const [connection, setConnection] = useState(0);
  const onConnection = useEffectEvent((isOffline: boolean) => {
    if (!isOffline && answer?.result === FAILED) setConnection(connection + 1);
  });
  useEffect(() => network.onChange((isOffline) => onConnection(isOffline)), []);

  useEffect(() => {
    if (!isFocused || !reader) return undefined;
    let isLast = true;
    const show = (result: Result | NoResult) => {
      if (isLast && session.getSnapshot() === reader) setAnswer({ reader, subject, connection, result });
    };
    ask(reader, () => isLast).then(show, () => show(FAILED));
    return () => {
      isLast = false;
      setAnswer(undefined);
    };
  }, [isFocused, session, reader, subject, connection]);

  if (!workspace) return undefined;
  if (obstacle) return obstacle;
  return answer?.reader === reader && answer?.subject === subject ? answer.result : LOADING;
}

interface Answer<Result> {
  reader: CompanySessionLease;
  subject: unknown;
  /** Counts the connections that the phone got after a failure: each of them starts a new reading. */
  connection: number;
  result: Result | NoResult;
}

function obstacleTo(lease: CompanySessionLease | null, isOnline: boolean): NoResult | undefined {
  if (!isOnline) return OFFLINE;
  if (lease?.role === "driver") return DRIVER;
  return lease?.online ? undefined : SIGNIN;
}

const OFFLINE: NoResult = { kind: "offline" };
const SIGNIN: NoResult = { kind: "signin" };
const DRIVER: NoResult = { kind: "driver" };
const LOADING: NoResult = { kind: "loading" };
const FAILED: NoResult = { kind: "error" };

const NOBODY: Watched<null> = { getSnapshot: () => null, subscribe: () => () => {} };
const AWAY = { foreground: false, online: false };
const NOWHERE: Watched<typeof AWAY> = { getSnapshot: () => AWAY, subscribe: () => () => {} };

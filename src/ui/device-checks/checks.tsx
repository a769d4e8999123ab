import { useState } from "react";
import { Text } from "react-native-paper";
import { crypto } from "../../platform/crypto";
import { deviceLock } from "../../platform/device-lock";
import { files } from "../../platform/files";
import { sqlFiles } from "../../platform/sql";
import * as lab from "../../storage/lab-database";
import { ReceiptAction } from "../frames/receipt-action";
import { Screen } from "../frames/screen";
import { Words } from "../frames/words";
import { createDeviceChecks } from "./device-checks";

const deviceChecks = createDeviceChecks({ lab, sqlFiles, files, crypto, deviceLock });

export const { verifyNativeMigration } = deviceChecks;

/** A self-test of the phone's storage, to be run by whoever has the phone in hand. */
export function Checks({ run = deviceChecks.run }: { run?: () => Promise<string> }) {
  const [running, setRunning] = useState(false);
  const [result, setResult] = useState("Not run on this launch.");

  async function runChecks() {
    setRunning(true);
    try {
      setResult(await run());
    } catch {
      setResult("Checks failed. Preserve the installation and contact the project team. No data was reset.");
    } finally {
      setRunning(false);
    }
  }

  return (
    <Screen title="Device & storage">
      <Words>
        These checks cover this installation only. They do not prove account security, cloud backup or a
        production release.
      </Words>
      <ReceiptAction primary loading={running} disabled={running} onPress={() => void runChecks()}>
        Run local checks
      </ReceiptAction>
      <Text variant="bodyLarge" aria-live="polite">
        {result}
      </Text>
      <Words>
        The database is encrypted with SQLCipher. Photos use Android app-private storage and device
        encryption; SQLCipher does not encrypt photos.
      </Words>
      <Words>
        Future sign-in: password → authenticator code → company access. Assisted enrollment and recovery still
        need a real user/provider test. This lab has no sign-in.
      </Words>
    </Screen>
  );
}

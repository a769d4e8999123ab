import type { ReactElement } from "react";
import { Text, View } from "react-native";
import type { SetupKind, SetupRecord } from "../../../field-protocol/setup-records";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import { HOME, type DispatchListProps } from "./dispatch-view";

const KINDS: readonly SetupKind[] = ["customer", "site", "truck", "material"];

/** What trips are planned with, as the rows of a page: of each kind a way to add one, then those there are. */
export function setupRows(
  records: readonly SetupRecord[],
  { busy, open }: DispatchListProps,
): readonly ReactElement[] {
  const ofKind = (setupKind: SetupKind) => [
    <ReceiptAction key={setupKind} disabled={busy} onPress={() => open({ kind: "setup", setupKind })}>
      {`Add ${setupKind}`}
    </ReceiptAction>,
    ...records
      .filter(({ kind }) => kind === setupKind)
      .map((record) => (
        <SetupCard
          key={record.id}
          record={record}
          busy={busy}
          onEdit={() => open({ kind: "setup", setupKind, record })}
        />
      )),
  ];
  return [
    <Text key="title" role="heading" style={officeStyles.section}>
      Company setup
    </Text>,
    ...KINDS.flatMap(ofKind),
    <ReceiptAction key="back" disabled={busy} onPress={() => open(HOME)}>
      Back to setup and dispatch
    </ReceiptAction>,
  ];
}

function SetupCard({ record, busy, onEdit }: { record: SetupRecord; busy: boolean; onEdit(): void }) {
  const { ink } = useRoles();
  const { kind, label, status, unit, ownership, legacy } = record;
  const detail = unit ?? ownership;
  return (
    <View style={officeStyles.card}>
      <Text style={[type.bodyStrong, { color: ink }]}>{`${label} · ${status}`}</Text>
      {detail !== null && <Words>{detail}</Words>}
      {legacy ? (
        <Words>{fieldCopy(!isSessionPreview).legacySnapshot}</Words>
      ) : (
        <ReceiptAction disabled={busy} onPress={onEdit}>
          {`Edit ${kind} · ${label}`}
        </ReceiptAction>
      )}
    </View>
  );
}

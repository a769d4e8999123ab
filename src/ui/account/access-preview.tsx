/*
 * Shows sample outcomes of company access by running the access controller on made-up answers.
 * Pressing a sample sets the situation, which makes `previewCompanies` answer differently, and
 * refreshes the controller; its new snapshot is then drawn by `AccessResult`. The highlighted
 * button is separate state, so it has to be changed together with the controller.
 */
import { useEffect, useState } from "react";
import { View } from "react-native";
import { Divider } from "react-native-paper";
import { createAccessController } from "../../session/access";
import { officeStyles } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { Screen } from "../frames/screen";
import { Heading, Words } from "../frames/words";
import { useSnapshot } from "../use-snapshot";
import { AccessResult } from "./access-result";
import { previewCompanies, samples, type SampleId } from "./access-samples";

/** Every outcome of company access, to be seen without an account. */
export function AccessPreview() {
  // `createPreview` is passed, not called: React keeps the result of the first render, so the
  // controller and the closure behind `show` stay the same pair on later renders.
  const [{ access, show }] = useState(createPreview);
  const snapshot = useSnapshot(access);
  const [selected, setSelected] = useState<SampleId>();

  useEffect(() => () => access.reset(), [access]);

  return (
    <Screen title="Company access">
      <Words>Preview only · No account is signed in. Use these sample situations to explore access.</Words>
      <AccessResult
        access={snapshot}
        select={(companyId) => void access.select(companyId)}
        refresh={() => void access.refresh()}
      />
      <Divider />
      <Heading>Sample situations</Heading>
      <View style={officeStyles.row}>
        {samples.map(({ id, label }) => (
          <ReceiptAction
            key={id}
            selected={id === selected}
            onPress={() => {
              setSelected(id);
              show(id);
            }}
          >
            {label}
          </ReceiptAction>
        ))}
      </View>
      <ReceiptAction
        quiet
        onPress={() => {
          setSelected(undefined);
          access.reset();
        }}
      >
        Clear preview
      </ReceiptAction>
      <Words>This preview does not change the delivery reports saved in the field lab.</Words>
    </Screen>
  );
}

function createPreview() {
  let situation: SampleId = "owner";
  const access = createAccessController({ listCompanies: () => previewCompanies(situation) });
  return {
    access,
    show(id: SampleId) {
      // An answer that is still on its way belongs to the situation chosen before: it is dropped.
      access.reset();
      // Must come before the refresh, because `listCompanies` reads `situation` when it is called,
      // not when the controller is made.
      situation = id;
      void access.refresh();
    },
  };
}

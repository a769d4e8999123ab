/*
 * Lets the user pick a made-up trip and shows how its margin is worked out. The chosen key is the
 * only state: on every render it leads to a scenario, whose fixture goes to previewTripMargin for
 * the totals and to the checklist for the amounts per category. Nothing here reads or writes saved
 * records.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import type { CoverageState } from "../../money-book/model/commands";
import {
  COST_CATEGORIES,
  formatPesos,
  sumCentavos,
  type Centavos,
  type CostCategory,
} from "../../money-book/money";
import { previewTripMargin, type MarginFixture } from "../../money-book/views/margin-preview";
import { Card } from "../../ui/frames/card";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { OptionButtons } from "../../ui/kit/choices/option-buttons";
import type { Option } from "../../ui/kit/choices/options";
import { MoneyFigure } from "../../ui/kit/money-figure";
import { costCategoryLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { sampleMargins, type SampleMarginScenario } from "../../ui/kit/money/sample-margins";
import { useRoles } from "../../ui/theme/scheme";
import { space } from "../../ui/theme/tokens";

/**
 * Built once from the same list that the lookup below searches, so every key a button can hand
 * back has a scenario.
 */
const CASES: readonly Option<SampleMarginScenario["key"]>[] = sampleMargins.map(({ key, title }) => ({
  value: key,
  label: title,
}));

/** How a margin comes about, on three made-up trips. */
export function MarginWalkthrough() {
  const { line, liveText } = useRoles();
  // State keeps the key and not the scenario, so the explanation and the fixture can't drift
  // apart. The assertion requires at least one sample.
  const [key, choose] = useState(sampleMargins[0]!.key);
  const { explanation, fixture } = sampleMargins.find((each) => each.key === key)!;
  const { chargeCentavos, approvedCostCentavos, recordedMarginCentavos, completeness } =
    previewTripMargin(fixture);
  // Switches both the status line and the margin's label, so that a margin with costs still
  // missing is never presented as the final one.
  const isProvisional = completeness === "provisional";
  return (
    <>
      <LocalNotice title="Sample calculations only">
        These examples are separate from your delivery records. Nothing is saved, charged, collected or paid.
      </LocalNotice>
      <Heading>Choose a sample case</Heading>
      <OptionButtons options={CASES} value={key} onChange={(chosen) => choose(chosen)} />
      <Words>{explanation}</Words>
      <Card>
        <LiveText style={{ color: liveText }}>
          {isProvisional ? "Provisional · Costs incomplete" : "Sample cost coverage complete"}
        </LiveText>
        <Amount label="Sample recorded charges" value={chargeCentavos} />
        <Amount label="Sample approved direct costs" value={approvedCostCentavos} />
        <View style={[styles.result, { borderTopColor: line }]}>
          <Amount
            emphasis
            label={isProvisional ? "Provisional recorded margin" : "Sample recorded margin"}
            value={recordedMarginCentavos}
          />
        </View>
        <Note>
          Charges minus approved direct costs. Collections are separate; taxes, overhead and depreciation are
          excluded.
        </Note>
        <Note>This is not a financial close or proof of payment.</Note>
      </Card>
      <Card title="Cost checklist">
        {COST_CATEGORIES.map((category) => (
          <CategoryCosts key={category} category={category} fixture={fixture} />
        ))}
      </Card>
    </>
  );
}

export interface AmountProps {
  label: string;
  value: Centavos;
  emphasis?: boolean;
}

/**
 * A value below zero takes the "due" colour; zero and above keep the figure's default. In the
 * failed-trip case, charges of 0 less costs of 1,500 give -₱1,500.00 in that colour.
 */
export function Amount({ label, value, emphasis = false }: AmountProps) {
  const { due } = useRoles();
  return (
    <View>
      <Line>{label}</Line>
      <MoneyFigure size={emphasis ? 32 : 20} color={value < 0 ? due : undefined}>
        {formatPesos(value)}
      </MoneyFigure>
    </View>
  );
}

/**
 * Works from the raw fixture and not from the computed totals, so pending claims, which the margin
 * leaves out, can still be shown next to the approved ones.
 */
function CategoryCosts({ category, fixture }: { category: CostCategory; fixture: MarginFixture }) {
  const { liveText } = useRoles();
  // Returns the separate amounts and not their sum, so that an empty list can hide its line.
  // "Nothing recorded" then doesn't read as a cost of ₱0.00.
  const amountsOf = (review: "approved" | "pending") =>
    fixture.costs
      .filter((cost) => cost.category === category && cost.review === review)
      .map(({ amountCentavos }) => amountCentavos);
  // A category without a coverage entry counts as unknown, which shows as incomplete. A gap in the
  // fixture therefore never passes for a checked cost.
  const state = fixture.coverage.find((each) => each.category === category)?.state ?? "unknown";
  const approved = amountsOf("approved");
  const pending = amountsOf("pending");
  return (
    <View style={styles.category}>
      <Line strong>{costCategoryLabels[category]}</Line>
      <Note>{STATES[state]}</Note>
      {approved.length > 0 && (
        <AmountLine label="Approved sample cost: ">{formatPesos(sumCentavos(approved))}</AmountLine>
      )}
      {pending.length > 0 && (
        <AmountLine color={liveText} label="Pending review: " after=" · Excluded from approved costs">
          {formatPesos(sumCentavos(pending))}
        </AmountLine>
      )}
    </View>
  );
}

/**
 * The Record type demands a text for each coverage state, so adding a state fails the type check
 * until it is worded here. Standing below its user is fine, as the component reads it when
 * rendering, after the module has loaded.
 */
const STATES: Readonly<Record<CoverageState, string>> = {
  unknown: "Incomplete · Full cost unknown",
  complete: "Complete in this sample",
  not_applicable: "Not applicable in this sample",
};

const styles = StyleSheet.create({
  result: { borderTopWidth: 1, paddingTop: space.md },
  category: { paddingTop: space.sm },
});

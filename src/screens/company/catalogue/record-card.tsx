/*
 * Shows a record's name above one line of facts, with the buttons that the caller passes in below
 * them.
 */
import type { ReactNode } from "react";
import type { CatalogueRecord } from "../../../catalogue/catalogue-records";
import { Card } from "../../../ui/frames/card";
import { Heading, Words } from "../../../ui/frames/words";

export interface RecordCardProps {
  record: CatalogueRecord;
  hasVersion?: boolean;
  /** What can be done with it. */
  children: ReactNode;
}

/** One record of the catalogue. */
export function RecordCard({ record, hasVersion = false, children }: RecordCardProps) {
  const { label, status, version, unit, ownership } = record;
  // Facts that are null or false drop out before joining, so no stray dots remain: an archived,
  // owned truck reads "archived · owned".
  const facts = [status, hasVersion && `Version ${version}`, unit, ownership];
  return (
    <Card>
      <Heading small>{label}</Heading>
      <Words>{facts.filter(Boolean).join(" · ")}</Words>
      {children}
    </Card>
  );
}

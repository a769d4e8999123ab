import { financialJson } from "../money-book/canonical-json";
import {
  parseFinancialReceipt,
  parseFinancialRequest,
  type FinancialReceipt,
  type FinancialRequest,
} from "../money-book/messages/financial-request";
import {
  emptyRetainedJournal,
  parseRetainedJournal,
  retainedScopeKey,
  type RetainedCodec,
  type RetainedJournal,
  type RetainedScope,
} from "./retained-journal";

/** A member's requests about customers' money. Workspaces and screens call this work "billing". */
export type FinancialJournal = RetainedJournal<FinancialReceipt>;

export const financialCodec: RetainedCodec<FinancialRequest, FinancialReceipt> = {
  request: parseFinancialRequest,
  prepare: prepareFinancialRequest,
  receipt: parseFinancialReceipt,
};

export function prepareFinancialRequest(value: unknown): string {
  return financialJson(parseFinancialRequest(value));
}

export const financialScopeKey = retainedScopeKey;
export const emptyFinancialJournal: (scope: RetainedScope) => FinancialJournal = emptyRetainedJournal;

export function parseFinancialJournal(value: unknown, scope: RetainedScope): FinancialJournal {
  return parseRetainedJournal(value, scope, financialCodec);
}

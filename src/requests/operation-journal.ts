import { financialJson } from "../money-book/canonical-json";
import {
  parseOperationReceipt,
  parseOperationRequest,
  type OperationReceipt,
  type OperationRequest,
} from "../money-book/messages/operation-request";
import {
  emptyRetainedJournal,
  parseRetainedJournal,
  type RetainedCodec,
  type RetainedJournal,
  type RetainedScope,
} from "./retained-journal";

/**
 * A member's requests about the costs of trips and the money that drivers carry. Workspaces and screens
 * call this work "finance" or "financial".
 */
export type OperationJournal = RetainedJournal<OperationReceipt>;

export const operationCodec: RetainedCodec<OperationRequest, OperationReceipt> = {
  request: parseOperationRequest,
  prepare: prepareOperationRequest,
  receipt: parseOperationReceipt,
};

export function prepareOperationRequest(value: unknown): string {
  return financialJson(parseOperationRequest(value));
}

export const emptyOperationJournal: (scope: RetainedScope) => OperationJournal = emptyRetainedJournal;

export function parseOperationJournal(value: unknown, scope: RetainedScope): OperationJournal {
  return parseRetainedJournal(value, scope, operationCodec);
}

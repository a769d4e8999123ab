import { deepFreeze } from "../../basics/records";
import { json, type SendMode } from "../../field-protocol/checks";
import { requireFinancial } from "../../money-book/financial-error";
import type { MoneyReceipt, MoneyRequest } from "../../money-book/messages/money-request";
import type { MoneyCommand } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { ActorFacts } from "../../money-book/model/snapshots";
import type { CompanySessionLease } from "../../session/company-session";
import type {
  FieldFinancialSnapshot,
  FieldMoneyPort,
  FieldServiceDeps,
  LeaseGuard,
  MoneyTransactions,
  SendResult,
  SyntheticFault,
} from "../ports";
import type { SyntheticFaults } from "../synthetic-faults";
import { runUnderLease, type RelyOn } from "./financial-lease";

type AnyCommand = Pick<MoneyCommand, "kind" | "requestId">;

/** What a sender needs to see of a company's money. */
export interface SentInto {
  money: Pick<FieldMoneyPort, "event" | "revision">;
}

/** What differs between the protocols of money requests. */
export interface MoneyProtocol<Command extends AnyCommand, Receipt, Snapshot = FieldFinancialSnapshot> {
  /** Refuses anything but a request of this protocol. */
  request(value: unknown): MoneyRequest<Command>;
  /** Refuses a member who may not send this command. */
  authorize(actor: ActorFacts, companyId: string, command: Command): void;
  /** Makes the command's event, which the book then takes or refuses. */
  event(
    snapshot: Snapshot,
    lease: CompanySessionLease,
    command: Command,
    relyOn: RelyOn,
  ): Promise<MoneyEvent>;
  /** The receipt of a command that stands in the book at this revision. */
  receipt(posted: MoneyReceipt<Command["kind"]>, revision: number, request: MoneyRequest<Command>): Receipt;
  faults: SyntheticFaults;
}

export interface MoneySender<Receipt> {
  /** Makes the next post fail in this way. */
  arm(fault: SyntheticFault): void;
  /** Carries out the request of this text, once, or looks up what became of it. */
  send(bytes: string, userId: string, token: string, mode: SendMode): Promise<SendResult<Receipt>>;
}

export interface MoneySenderDeps<Snapshot> {
  store: MoneyTransactions<Snapshot>;
  session: Pick<FieldServiceDeps["session"], "getSnapshot">;
  guard: LeaseGuard;
}

/** Takes the office's money requests of one protocol into the company's book. */
export function createMoneySender<
  Command extends AnyCommand,
  Receipt,
  Snapshot extends SentInto = FieldFinancialSnapshot,
>(
  deps: MoneySenderDeps<Snapshot>,
  protocol: MoneyProtocol<Command, Receipt, Snapshot>,
): MoneySender<Receipt> {
  return {
    arm: protocol.faults.arm,

    async send(bytes, userId, token, mode) {
      const request = protocol.request(JSON.parse(bytes));
      const { companyId, command } = request;
      const { kind, requestId }: Command = command;
      const current = deps.session.getSnapshot();
      requireFinancial(current && (mode === "post" || mode === "result"), "forbidden");
      const lease = deps.guard.capture(companyId, userId, current.role, token);
      // Whoever sent a request may ask for its result, even if their role has changed since.
      if (mode === "post") protocol.authorize(lease, companyId, command);

      const committed = ({ at: postedAt }: MoneyEvent, revision: number): SendResult<Receipt> => {
        const posted = { protocol: 1, companyId, requestId, kind, userId, postedAt } as const;
        return { status: "committed", receipt: protocol.receipt(posted, revision, request) };
      };
      const result = await protocol.faults.meet(mode, () =>
        runUnderLease<SendResult<Receipt>, Snapshot>(deps, lease, async (snapshot, relyOn) => {
          const { money } = snapshot;
          const earlier = await money.event(requestId);
          if (earlier) {
            const { actor, command: known } = earlier.event;
            requireFinancial(actor.userId === userId && json(known) === json(command), "conflict");
            return { result: committed(earlier.event, earlier.index + 1) };
          }
          if (mode === "result") return { result: { status: "not_found" } };

          const event = await protocol.event(snapshot, lease, command, relyOn);
          return { event, result: committed(event, money.revision + 1) };
        }),
      );
      return deepFreeze(result);
    },
  };
}

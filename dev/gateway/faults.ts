/**
 * NAME     faults: fault injection for the gateway
 * PURPOSE  A test can trigger any refusal, a cut connection or a truncated line exactly when it wants.
 * SCOPE    createFaults. Arrange a fault in process or with POST /dev/next; the route's next requests use it
 *          up.
 */
import type { ErrorEnvelope } from "#main/services/gateway/wire.ts";
import type { Fields } from "./exchange.ts";
import { Refused } from "./refusals.ts";

export interface Fault {
  /** The path prefix that it applies to. */
  route: string;
  /** How many requests it affects. Defaults to one. */
  times?: number;
  /** Delays the response by this long. */
  delayMs?: number;
  /** Refuses with this code. */
  refuse?: string;
  details?: ErrorEnvelope & { status?: number };
  /** Cuts the connection before any response. */
  cut?: boolean;
  /** Breaks a stream after this many pieces. */
  after?: number;
  how?: (typeof WAYS)[number];
}
/** "stall" sends nothing more and keeps the connection open. */
const WAYS = ["cut", "half-line", "no-end", "error-frame", "stall"] as const;

export function createFaults() {
  let waiting: (Fault & { left: number })[] = [];
  return {
    arrange: (fault: Fault): void => void waiting.push({ ...fault, left: fault.times ?? 1 }),
    clear: (): void => void (waiting = []),
    /** The number of faults that no request has met yet. */
    left: (): number => waiting.length,
    take(path: string): Fault | null {
      const fault = waiting.find((it) => path.startsWith(it.route));
      if (!fault) return null;
      fault.left -= 1;
      if (fault.left <= 0) waiting = waiting.filter((it) => it !== fault);
      return fault;
    },
  };
}

export function readFault(body: Fields): Fault {
  const fault: Fault = { route: body.text("route"), cut: body.get("cut") === true };
  for (const name of ["times", "delayMs", "after"] as const) {
    if (body.get(name) !== undefined) fault[name] = body.number(name);
  }
  if (body.get("refuse") !== undefined) fault.refuse = body.text("refuse");
  if (body.get("details") !== undefined) fault.details = body.record("details");
  if (fault.after !== undefined) {
    fault.how = body.oneOf("how", WAYS);
  }
  return fault;
}

export const refusalOf = (fault: Fault, otherwise: string): Refused =>
  new Refused(fault.refuse ?? otherwise, fault.details);

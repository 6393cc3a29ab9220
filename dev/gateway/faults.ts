/**
 * NAME     faults: what goes wrong on demand
 * PURPOSE  a test or a journey meets any refusal, a cut connection or half a line exactly when it wants to
 * SCOPE    createFaults; arranged in process or with POST /dev/next, spent by the next requests of that route
 */
import type { ErrorEnvelope } from "#main/services/gateway/wire.ts";
import type { Fields } from "./exchange.ts";
import { Refused } from "./refusals.ts";

export interface Fault {
  /** The start of the path that it waits for. */
  route: string;
  /** How many requests meet it; one unless given. */
  times?: number;
  /** Waits this long first. */
  delayMs?: number;
  /** Refused with this code. */
  refuse?: string;
  details?: ErrorEnvelope & { status?: number };
  /** The connection breaks before any answer. */
  cut?: boolean;
  /** A stream breaks after this many pieces, and how. */
  after?: number;
  how?: (typeof WAYS)[number];
}
/** "stall": nothing more comes for as long as the other side waits. */
const WAYS = ["cut", "half-line", "no-end", "error-frame", "stall"] as const;

export type Faults = ReturnType<typeof createFaults>;

export function createFaults() {
  let waiting: (Fault & { left: number })[] = [];
  return {
    arrange: (fault: Fault): void => void waiting.push({ ...fault, left: fault.times ?? 1 }),
    clear: (): void => void (waiting = []),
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

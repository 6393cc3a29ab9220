/**
 * NAME     absent: the fallback adapter for an unsupported system
 * PURPOSE  Every method returns its "unsupported" result. Nothing is started, loaded or requested.
 * SCOPE    createAbsentAdapter, for other systems and for the areas that an adapter does not
 *          implement
 */
import { CONTRACT, type Contract, type MethodEntry } from "./contract.ts";
import type { Platform } from "./types.ts";

/** An adapter for a subset of the contract's areas. */
export type AbsentAdapter<Part extends Contract> = { readonly id: "absent" } & {
  readonly [Area in keyof Part]: {
    readonly [Method in keyof Part[Area]]: (...args: unknown[]) => unknown;
  };
};

export function createAbsentAdapter(): Platform;
export function createAbsentAdapter<Part extends Contract>(contract: Part): AbsentAdapter<Part>;
export function createAbsentAdapter(contract: Contract = CONTRACT): object {
  const areas = Object.entries(contract).map(([area, methods]) => {
    const answers = Object.entries(methods).map(([name, entry]) => [name, absentAnswer(entry)]);
    return [area, Object.freeze(Object.fromEntries(answers))];
  });
  return Object.freeze({ id: "absent", ...Object.fromEntries(areas) });
}

function absentAnswer(entry: MethodEntry): () => unknown {
  return Object.defineProperty(answerOf(entry), "length", { value: entry.args.length });
}

function answerOf({ kind, rejects, throws, absent = null }: MethodEntry): () => unknown {
  // A new record each time, so that callers can mutate it.
  if (kind === "envelope") return async () => ({ ok: false, reason: "unsupported" });
  if (rejects) return () => Promise.reject(new Error("unsupported"));
  if (throws) {
    return () => {
      throw new Error("unsupported");
    };
  }
  return () => absent;
}

/**
 * NAME     caps: what the installed build of the input helper can do
 * PURPOSE  The build cannot change while the app runs, so one answer is kept. A failed read is not an answer.
 * SCOPE    BASE_CAPS, HELPER_CAPS, createCapsCache
 */
import { parseRecord } from "#main/shared/values.ts";
import type { VerbResult } from "./types.ts";

/** Every build can do these. */
export const BASE_CAPS = ["click", "scroll", "key"] as const;

/** The current build's list. */
export const HELPER_CAPS = [
  ...BASE_CAPS,
  "clicks",
  "drag",
  "scroll-at",
  "scroll-h",
  "probe",
  "windows",
  "expect-window",
  "type-stdin",
  "pasteboard-count",
  "secure-input",
  "keys-ext",
  "skip-window",
  "probe-menu",
  "hid",
  "pointer",
  "home",
  "move",
  "button",
  "mod-keys",
  "probe-popup-menu",
  "hid-keys",
] as const;

export type HelperCap = (typeof HELPER_CAPS)[number];

/** Refusals of runs that ended without an answer from the helper. */
const NEVER_ANSWERED: ReadonlySet<string> = new Set([
  "binary-missing",
  "integrity",
  "spawn-failed",
  "cua-disabled",
  "not-darwin",
  "aborted",
  "exit",
  "exit-nonzero",
  "bad-reply",
]);

/** Reads the tokens from the helper's output. Unknown ones are kept. */
function parseCaps(raw: string): string[] {
  const caps = parseRecord(raw.trim().split("\n").at(-1) ?? "")?.["caps"];
  const isToken = (cap: unknown) => typeof cap === "string" && /^[a-z][a-z0-9-]{0,40}$/.test(cap);
  return Array.isArray(caps) ? caps.filter(isToken) : [];
}

/** Callers that ask at the same time share one read. */
export function createCapsCache(
  read: () => Promise<VerbResult<{ raw: string }>>,
  parse = parseCaps,
): () => Promise<readonly string[]> {
  let held: Promise<readonly string[]> | null = null;

  async function readOnce(): Promise<readonly string[]> {
    const answer = await read().catch(() => null);
    const caps = answer?.ok ? parse(answer.raw) : [];
    if (caps.length > 0) return caps;
    // An older build answers that it does not know the flag.
    const isOlder = answer?.ok === false && !NEVER_ANSWERED.has(answer.reason);
    if (!isOlder) held = null;
    return [...BASE_CAPS];
  }

  return () => (held ??= readOnce());
}

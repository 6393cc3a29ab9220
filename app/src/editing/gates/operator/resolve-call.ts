/**
 * NAME     resolve-call: whether one call into DaVinci Resolve's scripting may run
 * PURPOSE  An edition that Resolve itself has not named counts as the free one, which has no scripting.
 * SCOPE    resolveCall, asked before every script. Pure, and never throws. Passing is no consent.
 */
import { isRecord, recordsIn } from "#main/shared/values.ts";

/** The owner's ruling on Resolve's scripting. Any other value counts as pending. */
export const RULINGS = ["pending", "no", "yes"] as const;
export type Ruling = (typeof RULINGS)[number];
/** The only calls that ask which Resolve this is. */
export const PROBE_CALLS: readonly string[] = ["GetProductName", "GetVersionString"];
/** The one source of an edition that counts. What the disk says is a hint at most. */
export const PROVEN_BY = "product-name";

export type CallRefusal =
  | "bad-method"
  | "owner-ruling"
  | "not-installed"
  | "free-edition"
  | "edition-unconfirmed"
  | "not-in-api";
export type CallAnswer =
  | { ok: true; why: null; as: "probe" | "studio" }
  | { ok: false; why: CallRefusal };

const PART = /^[a-z]\w{0,63}$/i;

/** "Timeline.AddMarker", or a bare method name. */
export function splitMethod(method: unknown): { cls: string | null; name: string } | null {
  const parts = typeof method === "string" ? method.split(".") : [];
  const [first = "", second] = parts;
  if (parts.length > 2 || !parts.every((part) => PART.test(part))) return null;
  if (parts.length === 0) return null;
  return second === undefined ? { cls: null, name: first } : { cls: first, name: second };
}

/** Whether the install's own documentation lists the method as one to call. */
export function surfaceHas(api: unknown, method: unknown): boolean {
  const wanted = splitMethod(method);
  const classes = isRecord(api) ? api["classes"] : null;
  if (!wanted || !Array.isArray(classes)) return false;
  return classes.filter(isRecord).some(({ name, methods }) => {
    if (wanted.cls !== null && name !== wanted.cls) return false;
    const listed = recordsIn(methods);
    return listed.some(
      (one) =>
        one["name"] === wanted.name && one["deprecated"] !== true && one["unsupported"] !== true,
    );
  });
}

/** `req`: {method, ruling, installed, edition: {value, source}, api}. */
export function resolveCall(req: unknown): CallAnswer {
  const { method, ruling, installed, edition, api } = isRecord(req) ? req : {};
  const refuse = (why: CallRefusal): CallAnswer => ({ ok: false, why });
  const called = splitMethod(method);
  if (!called) return refuse("bad-method");
  if (ruling !== "yes") return refuse("owner-ruling");
  if (installed !== true) return refuse("not-installed");
  const isOnResolve = called.cls === null || called.cls === "Resolve";
  if (isOnResolve && PROBE_CALLS.includes(called.name)) return { ok: true, why: null, as: "probe" };
  const { value, source } = isRecord(edition) ? edition : {};
  if (source === PROVEN_BY && value === "free") return refuse("free-edition");
  if (source !== PROVEN_BY || value !== "studio") return refuse("edition-unconfirmed");
  if (!surfaceHas(api, method)) return refuse("not-in-api");
  return { ok: true, why: null, as: "studio" };
}

/**
 * NAME     edition: asks the DaVinci Resolve that is open whether it is Studio or the free edition
 * PURPOSE  Nothing on disk proves the edition. Resolve's own product name does.
 * SCOPE    probeEdition; withEdition for a catalog that was built before. Neither starts Resolve.
 */
import { resolveCall } from "#main/editing/gates/operator/resolve-call.ts";
import type { Runner } from "#main/platform/types.ts";
import { parseRecord } from "#main/shared/values.ts";
import { changedCatalog } from "../record/digest.ts";
import { dayOf, plain } from "../record/plain-text.ts";
import type { EditorCatalog, ResolveEdition } from "../record/types.ts";
import { featuresOf } from "./features.ts";
import { rulingOf } from "./places.ts";
import { type PythonOptions, runScript } from "./python.ts";

/**
 * Runs a short Python script against an open Resolve and turns the product name it prints into an
 * edition. `probeEdition` goes through its refusals first, then passes the output to `parseProbe`
 * and the name to `editionOfProduct`. `withEdition` lays the result over an existing catalog and
 * derives the features again, because they depend on the edition.
 */
const PROBE_MS = 15_000;
const PROBE_MAX_OUTPUT = 64 * 1024;

/** Its one argument is the folder of Resolve's scripting module. */
export const PROBE_SCRIPT = `
import json, sys

def ask():
    sys.path.insert(0, sys.argv[1])
    try:
        import DaVinciResolveScript
        resolve = DaVinciResolveScript.scriptapp("Resolve")
    except BaseException:
        return {"connected": False, "why": "module-failed"}
    if not resolve:
        return {"connected": False, "why": "not-connected"}
    return {
        "connected": True,
        "product": resolve.GetProductName(),
        "version": resolve.GetVersionString(),
    }

print(json.dumps(ask()))
`;

export interface ProbeOptions extends PythonOptions {
  now: () => number;
  /** Resolve is open. */
  running?: boolean;
  /** Runs Python. */
  run?: Runner;
  home?: string | null;
}
/**
 * `edition` is set only when `why` is null. `ran` can be true with a reason, when Python started
 * but gave no usable answer.
 */
export interface Probed {
  /** Python was started. */
  ran: boolean;
  why: string | null;
  edition?: ResolveEdition;
}

export async function probeEdition({
  ruling,
  installed,
  appPath,
  running,
  run,
  now,
  ...python
}: ProbeOptions & { ruling: string; installed: boolean; appPath: string }): Promise<Probed> {
  // The ruling and the install are checked before anything is started, so each refusal down to the
  // missing runner reports `ran: false`.
  const gate = resolveCall({ method: "Resolve.GetProductName", ruling, installed });
  if (!gate.ok) return { ran: false, why: gate.why };
  // Leaving `running` out counts as not open: the caller has to state that Resolve runs.
  if (running !== true) return { ran: false, why: "not-open" };
  if (!run) return { ran: false, why: "unavailable" };
  const limits = { timeout: PROBE_MS, maxBuffer: PROBE_MAX_OUTPUT };
  const ended = await runScript(PROBE_SCRIPT, [], limits, { ...python, run, appPath });
  // Only "failed" counts as a run here; other reasons are passed on as they are, with `ran:
  // false`.
  if (!ended.ok)
    return ended.why === "failed"
      ? { ran: true, why: "probe-failed" }
      : { ran: false, why: ended.why };
  const answer = parseProbe(ended.stdout);
  if (!answer) return { ran: true, why: "probe-unreadable" };
  if (!answer.connected) return { ran: true, why: answer.why };
  const { product, version } = answer;
  const value = editionOfProduct(product);
  const edition = { value, source: "product-name" as const, product, version, at: dayOf(now()) };
  return { ran: true, why: null, edition };
}

type ProbeAnswer =
  | { connected: false; why: string }
  | { connected: true; product: string | null; version: string | null };

/** Resolve's library may print lines of its own before the answer. */
export function parseProbe(stdout: string): ProbeAnswer | null {
  // Only the last line is parsed, so the script must print its answer last and on one line.
  const answer = parseRecord(stdout.trim().split("\n").at(-1) ?? "");
  const { connected, why, product, version } = answer ?? {};
  if (connected === false) {
    // Keeps a short lower-case code such as "module-failed". Anything else, such as a sentence
    // with spaces, becomes "not-connected".
    const isReason = typeof why === "string" && /^[a-z-]{1,24}$/.test(why);
    return { connected, why: isReason ? why : "not-connected" };
  }
  // Covers a line that is no record as well as one without a boolean `connected`; `probeEdition`
  // reports both as "probe-unreadable".
  if (connected !== true) return null;
  return { connected, product: plain(product, 80) || null, version: plain(version, 32) || null };
}

/**
 * "DaVinci Resolve Studio" gives "studio" and exactly "DaVinci Resolve" gives "free". A name with
 * any other addition, or null, stays "unknown" and is not taken for the free edition.
 */
export function editionOfProduct(product: string | null): ResolveEdition["value"] {
  if (/\bstudio\b/i.test(product ?? "")) return "studio";
  return /^davinci resolve$/i.test(product ?? "") ? "free" : "unknown";
}

/** Returns the catalog itself when nothing new was learnt. */
export async function withEdition(
  catalog: EditorCatalog,
  options: ProbeOptions,
): Promise<EditorCatalog> {
  const { installed, app, edition, features } = catalog;
  // A catalog whose edition already came from a product name is returned without starting Python.
  if (!installed || !app?.path || edition?.source === "product-name") return catalog;
  const ruling = rulingOf(features?.["owner_ruling"]);
  const probed = await probeEdition({ ...options, ruling, installed, appPath: app.path });
  const { ran, why } = probed;
  if (!probed.edition) {
    // A closed Resolve, or the same reason as last time, is nothing new, so the caller gets the
    // same object back.
    const isNew = why !== "not-open" && why !== catalog.probe?.why;
    return isNew ? { ...catalog, probe: { ran, why } } : catalog;
  }
  return changedCatalog(catalog, {
    edition: probed.edition,
    probe: { ran, why },
    features: featuresOf(probed.edition, app.version, ruling),
  });
}

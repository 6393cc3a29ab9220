/**
 * NAME     readback: reads the open sequence back from Premiere Pro
 * PURPOSE  The sequence is exported as XML on a card of its own. The file counts, never the run.
 * SCOPE    createPremiereReadback
 */
import { readdir, readFile } from "node:fs/promises";
import { isAbsolute, normalize } from "node:path";
import { exportXmlName } from "#main/editing/operator-flows/job-file.ts";
import { compilePremiereExportXml } from "#main/editing/operator-flows/premiere-export.ts";
import { findSequenceExports } from "#main/editing/readback/find-exports.ts";
import { watch } from "#main/editing/readback/watch.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { MAX_BYTES, xmemlExported } from "./xmeml.ts";

/** After steps that ran, and after steps that did not: the file may be there all the same. */
const WAIT_MS = { ran: 120_000, notRun: 5000 };

export interface PremiereReadbackDeps {
  clock: Clock;
  /** Catalog of the Premiere Pro in front. */
  catalog: () => Promise<unknown>;
  /** A fresh read of it, with its menus. */
  scene: () => Promise<unknown>;
  caps: () => Promise<unknown>;
  offerPlan: (
    plan: { recipe: string; task: string; steps: readonly unknown[]; args: UnknownRecord },
    signal?: AbortSignal,
  ) => Promise<unknown>;
}
export interface SequenceRequest {
  /** Null for the sequence that is open, whatever its name. */
  sequence: string | null;
  dir: string;
  signal?: AbortSignal;
}
export type SequenceRead =
  | { ok: true; file: string; text: string }
  | { ok: false; why: string; line?: string };

export type PremiereReadback = (request: SequenceRequest) => Promise<SequenceRead>;

export function createPremiereReadback(deps: PremiereReadbackDeps): PremiereReadback {
  const { clock } = deps;
  const orNull = (read: () => Promise<unknown>) => read().catch(() => null);
  return async ({ sequence, dir: given, signal = new AbortController().signal }) => {
    if (!isAbsolute(given)) return { ok: false, why: "no-folder" };
    const dir = normalize(given);
    const since = clock.now();
    const name = exportXmlName(sequence ?? "Sequence", since);
    const plan = compilePremiereExportXml(
      { dir, name, sequence },
      {
        catalog: await orNull(deps.catalog),
        scene: await orNull(deps.scene),
        caps: await orNull(deps.caps),
        existing: await readdir(dir).catch(() => []),
        now: since,
      },
    );
    if (!plan.ok) return plan;
    const { recipe, task, steps } = plan;
    const args = { dir, name, sequence };
    const answer = await deps.offerPlan({ recipe, task, steps, args }, signal).catch(() => null);
    const status = isRecord(answer) ? answer["status"] : "failed";
    if (status === "declined" || status === "stopped") return { ok: false, why: status };
    const seen = await watch(clock, {
      dir,
      find: (entries) => findSequenceExports(entries, name),
      since,
      waitMs: status === "ok" ? WAIT_MS.ran : WAIT_MS.notRun,
      signal,
    });
    if (typeof seen === "string") return { ok: false, why: seen };
    const { file, mtimeMs, sizes } = seen;
    if ((sizes.at(-1) ?? 0) > MAX_BYTES) return { ok: false, why: "too-large" };
    const text = await readFile(file, "utf8").catch(() => null);
    if (text === null) return { ok: false, why: "unreadable" };
    const { verdict, why } = xmemlExported({ file, dir, since, mtimeMs, text });
    return verdict === "verified" ? { ok: true, file, text } : { ok: false, why: why ?? verdict };
  };
}

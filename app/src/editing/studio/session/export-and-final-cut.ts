/**
 * NAME     export-and-final-cut: sends a made edit out, as the user's own movie or into Final Cut Pro
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { dirname, parse } from "node:path";
import { createLog } from "#main/shared/log.ts";
import type { CaptionsKind, Codec } from "../export/index.ts";
import { checkedSpec } from "./media-rights.ts";
import { refusedWith, stateOf } from "./state.ts";
import { type Answer, CLOSED, refused, type Studio } from "./types.ts";
import { NOT_IN_EDITOR, onMade } from "./versions.ts";

const log = createLog("studio");
/** Final Cut Pro has the edit, whatever became of it there. */
const HAS_IT: readonly unknown[] = ["verified", "unverified", "failed"];

export interface ExportChoice {
  codec: Codec;
  captions: CaptionsKind;
  alsoFinalCut: boolean;
}

/** Answers once the save panel is up. The export's own state tells the rest. */
export async function exportMovie(studio: Studio, choice: ExportChoice): Promise<Answer> {
  return onMade(studio, async (edit, made): Promise<Answer> => {
    const { renderSpec, seed, finalCut } = made;
    const { exporter, lane } = studio.deps;
    const { runId } = edit;
    if (!renderSpec) return NOT_IN_EDITOR;
    const { spec, reals, missing } = await checkedSpec(studio.deps, seed, renderSpec);
    if (studio.open !== edit) return CLOSED;
    const { file } = renderSpec.output;
    const { codec, captions } = choice;
    const sends = choice.alsoFinalCut && finalCut.ready;
    const after = () => (studio.open === edit ? openInFinalCut(studio) : null);
    exporter
      .start({
        spec,
        allowed: (path) => reals.has(path),
        name: (file && parse(file).name) || seed.name || "Movie",
        dir: file ? dirname(file) : (seed.outDir ?? dirname(seed.file)),
        codec,
        captions,
        missing,
        saved: (path) => lane.movieSaved(runId, path),
        after: sends ? after : null,
      })
      .catch((error: unknown) => log.warn("the export failed:", error));
    await nextTurn();
    return studio.open === edit ? stateOf(studio, edit) : CLOSED;
  });
}

/** What the Export sheet's other buttons do. */
export function exportStep(studio: Studio, step: "cancel" | "reveal" | "dismiss"): Answer {
  const { open, deps } = studio;
  if (!open) return CLOSED;
  const done = deps.exporter[step]();
  return done.ok ? stateOf(studio, open) : refused(done.why);
}

/** Once. The answer waits until Final Cut Pro has given its own. */
export async function openInFinalCut(studio: Studio): Promise<Answer> {
  return onMade(studio, async (edit, made): Promise<Answer> => {
    if (made.finalCut.done) return refused("already-sent");
    if (!made.finalCut.ready) return refused("no-final-cut");
    if (made.opening) return refused("busy");
    made.opening = true;
    const { lane } = studio.deps;
    const answer = await lane.openInFinalCut(edit.runId, "click", { wait: true }).catch(() => null);
    made.opening = false;
    if (studio.open !== edit) return CLOSED;
    if (!answer?.ok) return refusedWith(studio, edit, answer?.error ?? "unavailable");
    const isIn = HAS_IT.includes(answer.imported);
    made.finalCut = isIn
      ? { ready: false, done: true }
      : { ready: true, done: false, failed: true };
    return isIn ? stateOf(studio, edit) : refusedWith(studio, edit, "not-imported");
  });
}

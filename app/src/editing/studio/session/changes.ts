/**
 * NAME     changes: changes an edit that was made, in words or by hand on its timeline
 * PURPOSE  The change goes up as a card, and only that card's yes makes it. One change at a time.
 */
import { readEditorOps } from "#main/editing/gates/run/editor-ops.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { ASK_LINES, LIVE_LINES } from "./lines.ts";
import { changeOf, refusedWith, stateOf } from "./state.ts";
import {
  type Answer,
  CLOSED,
  type MadeEdit,
  type OpenEdit,
  type RefusedState,
  type Studio,
} from "./types.ts";
import { onMade, refreshHistory } from "./versions.ts";

const MAX_WORDS = 500;

interface Taken {
  ok: boolean;
  runId?: string;
  why?: string;
  line?: string | undefined;
  /** The edit closed before the answer came. */
  isClosed?: boolean;
}

export interface AskOptions {
  via: "typed" | "voice";
  /** Asked in the window's own conversation, which shows the answer. */
  inWindow?: boolean;
}

export async function askChange(
  studio: Studio,
  words: unknown,
  { via, inWindow = false }: AskOptions,
): Promise<Answer<{ line?: string }>> {
  const answer = await onMade(studio, async (edit, made): Promise<Answer<{ line?: string }>> => {
    const text = cutText(typeof words === "string" ? words.trim() : "", MAX_WORDS);
    if (!text) return refusedWith(studio, edit, "empty", ASK_LINES.later);
    const { lane } = studio.deps;
    const live = refusedFor(studio, edit, made);
    if (live) {
      if (via === "voice" && live.line) studio.deps.say(live.line);
      return live;
    }
    const taken = await send(studio, edit, made, () =>
      lane.revise(edit.runId, text, { via, isShown: inWindow }),
    );
    if (taken.isClosed) {
      // The page may show another edit by now.
      const line = taken.line || ASK_LINES.later;
      return { ...CLOSED, ...(taken.ok ? { taken: true } : { line }) };
    }
    if (!taken.ok)
      return refusedWith(studio, edit, taken.why || "unavailable", taken.line || ASK_LINES.later);
    return { ...stateOf(studio, edit), ...(taken.line && { line: taken.line }) };
  });
  const isShut = answer === CLOSED || (!answer.ok && answer.why === "not-in-editor");
  return isShut ? { ...answer, line: ASK_LINES.open } : answer;
}

/** `given` is `{ops, base}`, as the page made them from the handles that it got. */
export async function handEdit(studio: Studio, given: unknown): Promise<Answer> {
  return onMade(studio, async (edit, made): Promise<Answer> => {
    const live = refusedFor(studio, edit, made);
    if (live) return live;
    const { handles, revision } = made.edit ?? {};
    if (!handles) return refusedWith(studio, edit, "no-handles");
    const read = readEditorOps(given, handles);
    if (!read.ok) return refusedWith(studio, edit, read.why, read.line);
    const base = Object(given).base;
    if (base !== revision) return refusedWith(studio, edit, "stale");
    const { ops, gestures } = read;
    const taken = await send(studio, edit, made, async () => {
      const answer = await studio.deps.lane.reviseOps(edit.runId, {
        ops,
        via: "click",
        base,
        gestures,
      });
      return answer.ok ? answer : { ...answer, why: answer.error };
    });
    if (taken.isClosed) return CLOSED;
    if (!taken.ok) return refusedWith(studio, edit, taken.why || "unavailable", taken.line);
    return stateOf(studio, edit);
  });
}

/** While a change is live. It is never put away by another. */
function refusedFor(studio: Studio, edit: OpenEdit, made: MadeEdit): RefusedState | null {
  const live = changeOf(studio.deps.lane, made);
  if (!live) return null;
  const why = live === "waiting" ? "change-waiting" : "busy";
  return refusedWith(studio, edit, why, LIVE_LINES[live]);
}

async function send(
  studio: Studio,
  edit: OpenEdit,
  made: MadeEdit,
  revise: () => Promise<Taken>,
): Promise<Taken> {
  const { deps } = studio;
  const { change } = made;
  Object.assign(change, { asking: true, asked: false });
  deps.changed();
  const taken = await revise().catch((): Taken => ({ ok: false }));
  change.asking = false;
  if (taken.ok) Object.assign(change, { asked: true, runId: taken.runId ?? null });
  if (studio.open !== edit) {
    deps.changed(); // it may have opened again
    return { ...taken, isClosed: true };
  }
  await refreshHistory(studio, edit);
  if (studio.open !== edit) return { ...taken, isClosed: true };
  deps.changed();
  return taken;
}

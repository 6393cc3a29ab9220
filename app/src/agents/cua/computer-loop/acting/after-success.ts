/**
 * NAME     after-success: the run's books after an action
 * PURPOSE  Later steps are rated by what this run wrote, selected, copied and holds down.
 * SCOPE    keepBooks, checkTyping
 */
import { isPasteItem, pasteChord } from "#main/agents/gates/step-effect/index.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { gateSpec } from "../../key-parser.ts";
import { fieldShows, focusedFrom } from "../../scene-evidence/index.ts";
import { text } from "../../screen-control/said.ts";
import type { Written } from "../../task-record/index.ts";
import { pointsOf, type StepReads } from "../rating/step-reads.ts";
import { noteOwnInput, readOr, type Run, type RunEnd } from "../run-state.ts";
import { readScene } from "../settle-read.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";

/** Keys that change a text: characters, deletes, line breaks, cut, paste and the formats. */
const EDIT_KEY_RE =
  /^(?:shift\+)?(?:[a-z0-9]|space|tab|return|enter|comma|period|slash|minus|plus|equal|semicolon|apostrophe|bracketleft|bracketright|backslash|grave|numbersign|hash|exclam)$|(?:^|\+)(?:delete|forwarddelete|backspace)$|^cmd\+(?:(?:alt|shift)\+)*[vxbiud]$/u;
const HOVER = "mouse_move";

interface Done {
  action: MappedAction;
  reads: StepReads;
  /** The field on which a drag or a release ended. */
  dropField: Box | null;
  /** What the task had written that the step has sent or run. */
  sends: readonly Written[] | null;
}

export async function keepBooks(run: Run, done: Done): Promise<void> {
  const { action } = done;
  const { member, keys } = action;
  const { options, stats } = run;
  const spec = gateSpec(keys) ?? "";
  stats.actions++;
  options.segment?.job.countStep(1);
  noteOwnInput(run);

  const { at, to } = pointsOf(action);
  if (options.hid && at) run.cursorDip = to ?? at;
  const written = noteWrites(run, done);
  if (done.sends) run.record.sent([...done.sends, ...written]);
  if (member === "left_mouse_down") [run.pressed, run.pressAt] = [true, at];
  if (member === "left_mouse_up") [run.pressed, run.pressAt] = [false, null];
  if (options.hid && at && !run.pressed && member !== HOVER)
    await readOr(run, async () => options.pointerHold?.stepDone().then(() => null) ?? null);
  if (member === HOVER && !run.pressed) [run.hoverDip, run.cardSinceHover] = [at, false];
  else if (at) run.hoverDip = null;

  if (spec === "cmd+z") stats.undos++;
  else if (changesText(member, spec)) stats.runChanges++;
}

const changesText = (member: string, spec: string): boolean =>
  ["type", "left_click_drag", "left_mouse_up"].includes(member) || EDIT_KEY_RE.test(spec);

/** Remembers where text went, so that a button beside it is known to send it. */
function noteWrites(run: Run, { action, reads, dropField }: Done): Written[] {
  const { member, keys } = action;
  const { pid } = run.target;
  const { windowId } = reads;
  const pastes =
    (member === "key" && pasteChord(keys)) || isPasteItem(reads.axHit?.label, reads.axHit?.role);
  const text = member === "type" ? (action.text ?? "") : null;
  const written: Written[] = [];
  if (text !== null || pastes) written.push({ text, pid, windowId, field: reads.typedAt });
  if (dropField) written.push({ text: null, pid, windowId, field: dropField });
  for (const one of written) run.record.wrote(one);
  return written;
}

/** Looks whether typed text went where it should. Returns how the run ends, or a note for the model. */
export async function checkTyping(
  run: Run,
  typed: string,
): Promise<{ end: RunEnd } | { note: string }> {
  const front = await readOr(run, () => run.options.capture.frontmost());
  if (front && !front.self && front.pid !== run.target.pid)
    return { end: { outcome: "failed", reason: "focus-moved" } };
  if (!run.options.hid) return { note: "" };
  const { scene } = await readScene(run);
  // A field may be slow to show a text, which is therefore never typed again.
  const isMissing = fieldShows(focusedFrom(scene, run.target.pid), typed) === false;
  return { note: isMissing ? text.RUN.typedUnseen : "" };
}

/**
 * NAME     segments: the conversations of a screen-control run
 * PURPOSE  A long run neither grows without end nor loses what it knows: old pictures go, and a full conversation is
 *          followed by a fresh one with notes.
 * SCOPE    pruneImages, segmentTextBytes, rolloverSegment
 */
import { LINES } from "../computer-text/index.ts";
import type { ScreenControlMessage, ScreenControlPart } from "#main/services/gateway/wire.ts";
import { prompt } from "../screen-control/said.ts";
import { capture, imagePart } from "./frames.ts";
import { CU_LIMITS } from "./limits.ts";
import type { Run } from "./run-state.ts";

export const PRUNED_TEXT = LINES.run.pruned;
/** As many as a fresh conversation of the same run takes. */
const NOTES_PASSED = 12;

/** Replaces all but the last `keep` pictures. Returns how many it replaced. */
export function pruneImages(segment: ScreenControlMessage[], keep: number): number {
  const held = segment.reduce((sum, { content }) => sum + countImages(content), 0);
  const excess = Math.max(0, held - Math.max(0, keep));
  let left = excess;
  const prune = (parts: ScreenControlPart[]): ScreenControlPart[] =>
    parts.map((part) => {
      if (left === 0) return part;
      if (part.type === "image") {
        left--;
        return { type: "text", text: PRUNED_TEXT };
      }
      const isHolder = part.type === "tool_result" && countImages(part.content) > 0;
      return isHolder && typeof part.content !== "string"
        ? { ...part, content: prune(part.content) }
        : part;
    });
  for (const [at, message] of segment.entries()) {
    if (left === 0) break;
    const { content } = message;
    if (typeof content !== "string" && countImages(content) > 0)
      segment[at] = { ...message, content: prune(content) };
  }
  return excess;
}

function countImages(content: string | readonly ScreenControlPart[]): number {
  if (typeof content === "string") return 0;
  return content.reduce((sum, part) => {
    if (part.type === "image") return sum + 1;
    return part.type === "tool_result" ? sum + countImages(part.content) : sum;
  }, 0);
}

/** Counts a request's text as the gateway does: in UTF-8, without pictures. */
export function segmentTextBytes(
  system: string,
  messages: readonly ScreenControlMessage[],
): number {
  const texts = messages.flatMap(({ content }) =>
    typeof content === "string" ? [content] : content.flatMap(textsOf),
  );
  return [system, ...texts].reduce((sum, text) => sum + Buffer.byteLength(text), 0);
}

function textsOf(part: ScreenControlPart): string[] {
  switch (part.type) {
    case "text":
      return [part.text];
    case "thinking":
      return [part.thinking, part.signature];
    case "redacted_thinking":
      return [part.data];
    case "tool_use":
      return [part.id, part.name, JSON.stringify(part.input)];
    case "tool_result": {
      const { content } = part;
      const inner =
        typeof content === "string"
          ? [content]
          : content.flatMap((one) => (one.type === "text" ? [one.text] : []));
      return [part.tool_use_id, ...inner];
    }
    case "image":
    case "prompt":
      return [];
  }
}

export type RolledOver =
  | { ok: true }
  | { stop: string }
  | { fail: "image-budget" | "capture-failed" };

/** Opens a fresh conversation with the task, the model's own notes and a new screenshot. */
export async function rolloverSegment(run: Run): Promise<RolledOver> {
  const look = await capture(run, "screenshot");
  if ("stop" in look) return { stop: look.stop };
  if ("error" in look) return { fail: look.out ? "image-budget" : "capture-failed" };

  const { task, skill, members, hid, segment } = run.options;
  const { width, height } = look.shot;
  const text = prompt.rollover({
    task,
    before: run.record.before,
    app: run.target.app,
    width,
    height,
    pillPx: run.pillPx,
    notes: run.record.notes(NOTES_PASSED),
    log: run.record.log,
    skill,
    members: hid ? members : [],
  });
  const blocks = [text];
  if (segment) {
    segment.save();
    blocks.push(
      prompt.jobBlockText(segment.job.jobBlock()),
      prompt.progressBlockText(run.record.progress()),
    );
  }
  const opening = blocks.length === 1 ? text : prompt.joinBlocks(blocks);
  run.segment = [
    { role: "user", content: [{ type: "text", text: opening }, imagePart(look.shot)] },
  ];
  Object.assign(run, {
    segImages: 1,
    unprunedImages: 1,
    reminded: false,
    openItemsAsked: false,
  });
  remindOfBudget(run);
  return { ok: true };
}

/** Tells the model once in each conversation that few screenshots are left. */
export function remindOfBudget(run: Run): void {
  if (run.reminded || run.stats.images < CU_LIMITS.remindAtImages) return;
  const left = Math.max(0, CU_LIMITS.images - run.stats.images);
  run.segment.push({ role: "system", content: prompt.reminderText(left) });
  run.reminded = true;
}

/**
 * NAME     read-reply: splits a finished reply into its prose, its drawing and its closing tags
 * PURPOSE  No tag, script or untrue claim of an action is ever shown or spoken.
 * SCOPE    readReply, for the end of a commit; proseBeforeScript and withOpening; pure
 */
import { dropActionClaims } from "#main/moxel/gates/action-claims.ts";
import {
  type Beat,
  extractBeats,
  extractLeadingLang,
  extractTrailingTask,
  firstDslIndicator,
  parseBeat,
  type PointBeat,
  stripForStream,
  withoutTrailingTask,
} from "#page/lib/moxel/script/beats/index.ts";
import { closingTagStart } from "#page/lib/moxel/script/beats/reply-tags.ts";

export interface Reply {
  prose: string;
  /** The language of the opening tag. */
  lang: string | null;
  /** The drawing block, then a closing target tag. Language lines are applied and removed. */
  beats: Beat[];
  point: PointBeat | null;
  task: string | null;
  claimed: boolean;
}

const CLOSING_TAGS = ["point", "task", "target"] as const;

export function readReply(raw: string, lane: string | null, words = ""): Reply {
  const { rest, beats } = extractBeats(raw);
  const closing = closingTags(rest);
  const tagged = closing.flatMap((tag) => parseBeat(tag) ?? []);
  const visible = withoutTrailingTask(stripForStream(raw, { finished: true }));
  const { text: prose, dropped: claimed } = dropActionClaims(visible, { lane, words });
  const [task] = [rest, ...closing].flatMap((text) => extractTrailingTask(text) ?? []);
  return {
    prose,
    lang: extractLeadingLang(raw).lang,
    beats: [...withLanguages(beats), ...tagged.filter(({ kind }) => kind === "target")],
    point: tagged.find((beat) => beat.kind === "point") ?? null,
    task: task?.text ?? null,
    claimed,
  };
}

/** Returns the prose in front of the drawing script, also while the reply is still arriving. */
export function proseBeforeScript(raw: string): string {
  const before = raw.slice(0, Math.max(0, firstDslIndicator(raw)));
  return stripForStream(before, { finished: true }).trim();
}

export const beginsWithLine = (beats: readonly Pick<Beat, "kind">[]): boolean =>
  beats.find(({ kind }) => kind !== "step")?.kind === "narrate";

/** Lets the first step of a lesson or a guide begin with what the reply says before its drawing. */
export function withOpening<T extends Pick<Beat, "kind">>(
  beats: readonly T[],
  opening: readonly T[],
): T[] {
  const first = beats.findIndex(({ kind }) => kind !== "step");
  return beats.toSpliced(first, 0, ...opening);
}

/** The point, task and target tags that end a text, which may be stacked in any order. */
function closingTags(text: string): string[] {
  const tags: string[] = [];
  let left = text;
  while (tags.length < CLOSING_TAGS.length) {
    const start = Math.max(...CLOSING_TAGS.map((name) => closingTagStart(left, name)));
    if (start < 0) break;
    tags.push(left.slice(start).trim());
    left = left.slice(0, start);
  }
  return tags;
}

function withLanguages(beats: readonly Beat[]): Beat[] {
  let lang: string | null = null;
  return beats.flatMap((beat): Beat | [] => {
    if (beat.kind !== "lang") return beat.kind === "narrate" && lang ? { ...beat, lang } : beat;
    lang = beat.lang;
    return [];
  });
}

/**
 * NAME     transcript: the turns of the discussion under way, in spoken order
 * PURPOSE  Holds the whole conversation in memory and formats it for prompts.
 * SCOPE    Transcript; the Notetaker keeps one. readTurn, for saved turns. Nothing here writes to disk.
 * NOTES    A turn that leaves the transcript reads as empty, even for a caller that still holds it.
 */
import type { TranscriptTurn } from "#bridge/types/notes.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";

/** About three hours of talk. */
export const DEFAULT_MAX_TURNS = 6000;
/** About 100,000 tokens. */
export const WHOLE_MAX_CHARS = 400_000;
const MERGE_WINDOW_MS = 4000;
const CUT_LINE = "[The start of this conversation is left out: it is longer than one read allows.]";

/** Maps a speaker's label to a learned name. */
type NameMap = ReadonlyMap<string, string> | null;

/** The text of each stored turn, out of every caller's reach. */
const texts = new WeakMap<TranscriptTurn, string>();

export class Transcript {
  readonly maxTurns: number;
  /** The owner may rename a speaker in place. Only `correct` changes a text. */
  readonly turns: TranscriptTurn[] = [];

  constructor(maxTurns = DEFAULT_MAX_TURNS) {
    this.maxTurns = maxTurns;
  }

  get length(): number {
    return this.turns.length;
  }

  /** Returns the stored turn, or null for an empty text. */
  add(turn: Partial<TranscriptTurn>): TranscriptTurn | null {
    const text = turn.text?.trim();
    if (!text) return null;
    const channel = turn.channel === "them" ? "them" : "you";
    const speaker = turn.speaker || (channel === "you" ? "You" : "Them");
    const ts = turn.ts || Date.now();
    const startedAt = isNumber(turn.startedAt) ? turn.startedAt : ts;
    const stored = wrapStoredTurn({ channel, speaker, ts, startedAt, text });

    const before = this.turns.findLastIndex((other) => other.startedAt <= startedAt);
    this.turns.splice(before + 1, 0, stored);
    this.#dropOldest(this.turns.length - this.maxTurns);
    return stored;
  }

  /** Returns plain copies of the last `count` turns; of all of them for 0. */
  recent(count = 0): TranscriptTurn[] {
    return this.turns.slice(-count).map((turn) => ({ ...turn }));
  }

  format(count = 0): string {
    return this.formatNamed(count);
  }

  formatNamed(count = 0, nameMap?: NameMap): string {
    const lines = mergeConsecutive(this.recent(count)).map(({ channel, speaker, text }) => {
      const label = speaker || "Them";
      return `${channel === "you" ? "Me" : nameMap?.get(label) || label}: ${text}`;
    });
    return lines.join("\n");
  }

  /** Keeps the end of a conversation that is over the budget, from the start of a line if there is one. */
  formatWhole(nameMap?: NameMap, maxChars = WHOLE_MAX_CHARS): string {
    const whole = this.formatNamed(0, nameMap);
    if (whole.length <= maxChars) return whole;
    const cut = whole.length - maxChars;
    const lineBreak = whole.indexOf("\n", cut);
    // The gateway rejects a text that starts with half a character.
    const tail = whole.slice(lineBreak < 0 ? cut : lineBreak + 1).replace(/^[\udc00-\udfff]/, "");
    return `${CUT_LINE}\n${tail}`;
  }

  /** Returns the turn that replaces `storedTurn`; false if that is no longer held or the text is empty. */
  correct(storedTurn: TranscriptTurn, newText: string): TranscriptTurn | false {
    const index = this.turns.indexOf(storedTurn);
    const text = newText.trim();
    if (index < 0 || text === "") return false;
    const corrected = wrapStoredTurn({ ...storedTurn, text });
    texts.delete(storedTurn);
    this.turns[index] = corrected;
    return corrected;
  }

  clear(): void {
    this.#dropOldest(this.turns.length);
  }

  #dropOldest(count: number): void {
    for (const turn of this.turns.splice(0, count)) texts.delete(turn);
  }
}

/** Joins one speaker's fragments that each start within `windowMs` of the previous one. Returns copies. */
export function mergeConsecutive(
  turns: readonly TranscriptTurn[],
  windowMs = MERGE_WINDOW_MS,
): TranscriptTurn[] {
  const lines: TranscriptTurn[] = [];
  for (const turn of turns.toSorted((a, b) => a.startedAt - b.startedAt)) {
    const last = lines.at(-1);
    const sameSpeaker = last?.channel === turn.channel && last.speaker === turn.speaker;
    if (sameSpeaker && turn.startedAt - last.startedAt <= windowMs) {
      Object.assign(last, turn, { text: `${last.text} ${turn.text}` });
    } else {
      lines.push({ ...turn });
    }
  }
  return lines;
}

/** The accessor is an own property, so that it survives the copy to a page. Its empty setter keeps a write from throwing. */
function wrapStoredTurn({ text, ...fields }: TranscriptTurn): TranscriptTurn {
  const stored: TranscriptTurn = {
    ...fields,
    get text() {
      return texts.get(stored) ?? "";
    },
    set text(_ignored) {},
  };
  texts.set(stored, text);
  return stored;
}

/** A saved turn, which an older build can have written. */
export function readTurn(given: unknown): Partial<TranscriptTurn>[] {
  const { channel, speaker, ts, startedAt, text } = isRecord(given) ? given : {};
  if (typeof text !== "string") return [];
  return [
    {
      channel: channel === "you" ? "you" : "them",
      text,
      ...(typeof speaker === "string" && { speaker }),
      ...(isNumber(ts) && { ts }),
      ...(isNumber(startedAt) && { startedAt }),
    },
  ];
}

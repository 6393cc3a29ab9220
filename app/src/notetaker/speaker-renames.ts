/**
 * NAME     speaker-renames: the names that the user gave to speakers during a recording
 * PURPOSE  Later turns under a renamed label take the new name. Renames chain and can be undone.
 * SCOPE    SpeakerRenames; the Notetaker keeps one, in memory only.
 */
import { cutText } from "#page/lib/common/cut-text.ts";

export const MAX_RENAMES = 64;
const MAX_NAME_CHARS = 100;

export class SpeakerRenames {
  /** Maps a label to the name it shows now, oldest first. */
  readonly #names = new Map<string, string>();

  get size(): number {
    return this.#names.size;
  }

  /** Returns whether anything was recorded. */
  record(from: string, to: string): boolean {
    const name = cutText(to.replace(/\s+/g, " ").trim(), MAX_NAME_CHARS);
    if (from === "" || name === "" || name === from) return false;
    for (const [label, shown] of this.#names) if (shown === from) this.#names.set(label, name);
    this.#names.delete(from);
    this.#names.set(from, name);
    for (const [label, shown] of this.#names) if (label === shown) this.#names.delete(label);
    for (const label of [...this.#names.keys()].slice(0, -MAX_RENAMES)) this.#names.delete(label);
    return true;
  }

  labelFor(label: string): string {
    return this.#names.get(label) ?? label;
  }

  /** The user's own turns never change name. */
  apply<Turn extends { channel: string; speaker: string }>(turn: Turn): Turn {
    const speaker = this.labelFor(turn.speaker);
    return turn.channel === "you" || speaker === turn.speaker ? turn : { ...turn, speaker };
  }

  clear(): void {
    this.#names.clear();
  }
}

/**
 * NAME     missed-words: remembers that the app quit before a call's last words were in the notes
 * PURPOSE  Over a lost connection they can be minutes of speech. Only the next start can still tell the user.
 * SCOPE    createMissedWords, for the Notetaker's wire.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { UnknownRecord } from "#main/shared/values.ts";

const MARK_FILE = "words-missed";

export interface MissedWords {
  /** Call when the app begins to quit. Resolves as `lastWords` does. */
  readonly watch: (lastWords: Promise<void>) => Promise<void>;
  /** Call when the pages are asked for their last save. What has not arrived by now is missing. */
  readonly giveUp: () => void;
  /** Call after each attempt to save a discussion. */
  readonly noteSave: (record: UnknownRecord, isWritten: boolean) => void;
  /** Call when the pages have finished saving. Their last save may have failed, for example because the disk is full. */
  readonly saved: () => void;
  /** Returns whether the previous run's notes miss words. True only once. */
  readonly take: () => boolean;
}

/** `baseDir` is called at every operation: the current account's folder. */
export function createMissedWords(baseDir: () => string): MissedWords {
  const markPath = () => join(baseDir(), MARK_FILE);
  const clear = () => attempt(() => rmSync(markPath(), { force: true }));
  let isGivenUp = false;
  let isWhole = false;
  /** The discussions whose latest save has failed, by their ids, or by their starts while they have none. */
  const unwritten = new Set<unknown>();
  return {
    async watch(lastWords) {
      attempt(() => writeFileAtomicSync(markPath(), ""));
      await lastWords;
      isWhole = !isGivenUp;
    },
    giveUp() {
      isGivenUp = true;
      unwritten.clear(); // the pages try those again
    },
    noteSave({ id, createdAt }, isWritten) {
      if (isWritten) unwritten.delete(id ?? createdAt);
      else unwritten.add(id ?? createdAt);
    },
    saved() {
      if (isWhole && unwritten.size === 0) clear();
    },
    take() {
      const isMissing = existsSync(markPath());
      if (isMissing) clear();
      return isMissing;
    },
  };
}

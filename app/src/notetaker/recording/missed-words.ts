/**
 * NAME     missed-words: remembers that the app quit before a call's last words were in the notes
 * PURPOSE  Over a lost connection they can be minutes of speech. Only the next start can still tell the user.
 * SCOPE    createMissedWords, for the Notetaker's wire.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

const MARK_FILE = "words-missed";

export interface MissedWords {
  /** Call when the app begins to quit. Resolves as `lastWords` does. */
  readonly watch: (lastWords: Promise<void>) => Promise<void>;
  /** Call when the quit waits no longer. `isSaved`: all words that have arrived are in their records. */
  readonly ended: (isSaved: boolean) => void;
  /** Returns whether the previous run's notes miss words. True only once. */
  readonly take: () => boolean;
}

/** `baseDir` is called at every operation: the current account's folder. */
export function createMissedWords(baseDir: () => string): MissedWords {
  const markPath = () => join(baseDir(), MARK_FILE);
  const clear = () => attempt(() => rmSync(markPath(), { force: true }));
  let isMarked = false;
  let isWhole = true;

  function mark(): void {
    isMarked = true;
    attempt(() => writeFileAtomicSync(markPath(), ""));
  }

  return {
    async watch(lastWords) {
      mark(); // the app may be killed while it waits
      isWhole = false;
      await lastWords;
      isWhole = true;
    },
    ended(isSaved) {
      if (!isWhole || !isSaved) mark();
      else if (isMarked) clear();
    },
    take() {
      const isMissing = existsSync(markPath());
      if (isMissing) clear();
      return isMissing;
    },
  };
}

/**
 * NAME     attached-files: the documents that the user gave to the notch or the taskbar panel
 * PURPOSE  The next question is about them, whether it is typed or spoken.
 * SCOPE    Exports createAttachedFiles.
 */
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { DropIngest } from "./drop.ts";

export interface AttachedFiles {
  /** Rejects if the file may not or cannot be read. */
  readonly attach: (path: string) => Promise<{ chunks: readonly string[] }>;
  /** Detaches all files, and resolves to their chunks. A file that is still being read is waited for. */
  readonly take: () => Promise<readonly string[]>;
  /** Attaches again what was taken last, because that question was not answered. */
  readonly giveBack: () => void;
}

interface Deps extends Pick<DropIngest, "ingest" | "getSession"> {
  clock: Pick<Clock, "after">;
}

/** The session's id; "" for a file that cannot be read. */
type Reading = Promise<string>;

/** The longest that a question waits for a file. */
const READ_WAIT_MS = 10_000;

export function createAttachedFiles({ ingest, getSession, clock }: Deps): AttachedFiles {
  let files: Reading[] = [];
  let taken: Reading[] = [];
  /** For each file, what was taken together with it the last time. */
  const lastTaken = new WeakMap<Reading, Reading[]>();

  function attachAgain(earlier: readonly Reading[]): void {
    files = [...new Set([...earlier, ...files])];
  }

  return {
    async attach(path) {
      const read = ingest({ kind: "file", payload: path });
      files.push(
        read.then(
          ({ sessionId }) => sessionId,
          () => "",
        ),
      );
      const { chunks } = await read;
      return { chunks };
    },
    async take() {
      const mine = files;
      taken = mine;
      files = [];
      for (const file of mine) lastTaken.set(file, mine);
      const ids = await Promise.all(mine.map((file) => withTimeout(clock, READ_WAIT_MS, file)));
      // They go with the next question, unless this one was given up and a later one already has them.
      attachAgain(mine.filter((file, at) => ids[at] === null && lastTaken.get(file) === mine));
      return ids.flatMap((id) => getSession(id)?.chunks ?? []);
    },
    giveBack() {
      attachAgain(taken);
      taken = [];
    },
  };
}

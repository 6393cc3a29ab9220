/**
 * NAME     attached-files: the documents that the user gave to the notch or the taskbar panel
 * PURPOSE  The next question is about them, whether it is typed or spoken.
 * SCOPE    Exports createAttachedFiles.
 */
import type { DropIngest } from "./drop.ts";

export interface AttachedFiles {
  /** Rejects if the file may not or cannot be read. */
  readonly attach: (path: string) => Promise<{ chunks: readonly string[] }>;
  /** Returns the chunks of all attached files, and detaches them. */
  readonly take: () => readonly string[];
  /** Attaches again what was taken last, because that question was not answered. */
  readonly giveBack: () => void;
}

export function createAttachedFiles(
  dropIngest: Pick<DropIngest, "ingest" | "getSession">,
): AttachedFiles {
  let sessionIds: string[] = [];
  let taken: string[] = [];
  return {
    async attach(path) {
      const { sessionId, chunks } = await dropIngest.ingest({ kind: "file", payload: path });
      sessionIds.push(sessionId);
      return { chunks };
    },
    take() {
      taken = sessionIds;
      sessionIds = [];
      return taken.flatMap((id) => dropIngest.getSession(id)?.chunks ?? []);
    },
    giveBack() {
      sessionIds = [...taken, ...sessionIds];
      taken = [];
    },
  };
}

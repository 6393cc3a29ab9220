/**
 * NAME     error-pause: tells the user that a walkthrough has paused after repeated errors
 * PURPOSE  A user who is waiting for the next step learns that none will come, and how to continue.
 * SCOPE    Exports armErrorPause.
 */
import type { Send } from "#main/app/channel-registry.ts";
import type { CompanionSession } from "#main/moxel/walkthrough/index.ts";
import { attempt } from "#main/shared/errors.ts";

const UNREAD =
  "I stopped because I couldn’t read your screen three times in a row. Ask me again when you’re ready.";
const UNPLANNED =
  "I stopped because I couldn’t work out the next step three times in a row. Ask me again when you’re ready.";

interface Deps {
  send: Send;
  /** Development runs only: a cause may name what is on the screen. */
  log: (line: string) => void;
  /** What to tell the user if no other app can be read for want of a permission; null if it is there. */
  accessibilityOff: () => string | null;
  /** Tells why the gateway refused to plan the last step. Returns false if asking again may help. */
  tellRefusal: () => boolean;
}

export function armErrorPause(
  session: CompanionSession,
  { send, log, accessibilityOff, tellRefusal }: Deps,
): void {
  session.on("error-paused", ({ lane, cause }) => {
    attempt(() => log(`[session] paused (${lane}): ${cause}`));
    if (lane === "plan" && attempt(tellRefusal)) return;
    const message = lane === "observe" ? (accessibilityOff() ?? UNREAD) : UNPLANNED;
    attempt(() => send("notice", { message, kind: "warning" }));
  });
}

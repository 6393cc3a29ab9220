/**
 * NAME     push-door: the only path by which the main process pushes to the main window
 * PURPOSE  Hands notices to the card desk, holds those of start-up until the user can see them, reports refusals, and
 *          redacts secrets from replies.
 * SCOPE    createPushDoor, for the root. Everything else uses its result, `send`.
 */
import type { PayloadOf, PushChannel } from "#bridge/channels.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Secrets } from "#main/moxel/question/secrets.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { isInWindow } from "../state.ts";
import { createReplySafe } from "./reply-safe.ts";

interface Deps {
  state: Readonly<{
    win: Pick<ShellWindow, "isDestroyed" | "isFocused" | "webContents"> | null;
    notchMode: boolean;
    firstRunPending: boolean;
    settled: boolean;
  }>;
  secrets: Pick<Secrets, "hide" | "stream">;
  /** Runs the task once start-up has shown the user the app. */
  onSettled: (task: () => void) => void;
  /** Shows a notice where the user can see it. */
  showNotice: (notice: PayloadOf<"notice">) => void;
  /** Receives every answer error, so that a "too old" refusal reaches the updater. */
  noteUpdateRequired: (error: unknown) => void;
  /** True for a channel that the page does not receive in native-only mode. */
  dropped: (channel: PushChannel) => boolean;
}

export interface PushDoor {
  readonly send: Send;
  /** Shows a notice in the window's own row. */
  readonly showInRow: (notice: PayloadOf<"notice">) => void;
}

export function createPushDoor(deps: Deps): PushDoor {
  const { state } = deps;
  const replySafe = createReplySafe(deps.secrets, (channel, payload) => push(channel, payload));
  /** Notices from start-up, when the main window is still hidden and cards have no place yet. */
  const early: unknown[] = [];
  deps.onSettled(() => {
    for (const notice of early.splice(0)) push("notice", notice);
  });

  /** A failing side step never prevents delivery. */
  function push(channel: PushChannel, payload?: unknown): void {
    if (channel === "notice" && !state.settled) return void early.push(payload);
    if (channel === "notice" && isNotice(payload)) {
      attempt(() => deps.showNotice(payload));
      if (isInWindow(state)) return; // it has its turn in the window's row
    }
    if (channel === "answer:error") attempt(() => deps.noteUpdateRequired(payload));
    toPage(channel, payload);
  }

  function toPage(channel: PushChannel, payload: unknown): void {
    const safe = attempt(() => replySafe(channel, payload));
    if (safe === null && payload !== null) return;
    if (attempt(() => deps.dropped(channel))) return;
    attempt(() => livePage(state.win)?.send(channel, safe ?? payload));
  }

  return {
    send: (channel, ...[payload]) => push(channel, payload),
    showInRow: (notice) => toPage("notice", notice),
  };
}

function isNotice(payload: unknown): payload is PayloadOf<"notice"> {
  const { message }: { message?: unknown } = Object(payload);
  return typeof message === "string" && message !== "";
}

function livePage(win: Deps["state"]["win"]) {
  if (!win || win.isDestroyed()) return null;
  const page = win.webContents;
  return page && !page.isDestroyed() && !page.isCrashed() ? page : null;
}

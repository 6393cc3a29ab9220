/**
 * NAME     push-door: the one way anything is pushed to the main window
 * PURPOSE  a hidden window still gets its notices shown, its refusals noted and its replies cleared of secrets
 * SCOPE    createPushDoor for the composition root; everybody else is handed its answer, `send`
 */
import type { PayloadOf, PushChannel } from "#bridge/channels.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createReplySafe } from "./reply-safe.ts";

interface Deps {
  state: Readonly<{
    win: Pick<ShellWindow, "isDestroyed" | "webContents"> | null;
    notchMode: boolean;
  }>;
  /** Shows a notice as a card. */
  mirrorNotice: (notice: PayloadOf<"notice">) => void;
  /** Hears every failed ask: one refused as too old is for the updater. */
  noteUpdateRequired: (error: unknown) => void;
  /** True for what the page no longer hears in the native-only posture of a development run. */
  dropped: (channel: PushChannel) => boolean;
}

export function createPushDoor(deps: Deps): Send {
  const { state } = deps;
  const replySafe = createReplySafe((channel, payload) => push(channel, payload));

  /** No step that fails keeps a push from being delivered. */
  function push(channel: PushChannel, payload?: unknown): void {
    if (channel === "notice" && state.notchMode) attempt(() => mirror(payload));
    if (channel === "answer:error") attempt(() => deps.noteUpdateRequired(payload));
    const safe = attempt(() => replySafe(channel, payload));
    if (safe === null && payload !== null) return;
    if (attempt(() => deps.dropped(channel))) return;
    attempt(() => livePage(state.win)?.send(channel, safe ?? payload));
  }

  function mirror(payload: unknown): void {
    const notice: { message?: unknown } = Object(payload);
    if (isNotice(notice)) deps.mirrorNotice(notice);
  }

  return (channel, ...[payload]) => push(channel, payload);
}

function isNotice(notice: { message?: unknown }): notice is PayloadOf<"notice"> {
  return typeof notice.message === "string" && notice.message !== "";
}

function livePage(win: Deps["state"]["win"]) {
  if (!win || win.isDestroyed()) return null;
  const page = win.webContents;
  return page && !page.isDestroyed() && !page.isCrashed() ? page : null;
}

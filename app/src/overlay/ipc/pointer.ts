/**
 * NAME     pointer: switches a transparent window between click-through and taking the mouse
 * PURPOSE  Moxel's controls are clickable, and the rest of the screen still reaches the user's apps.
 * SCOPE    Exports registerPointerIpc, and MouseHolds, which the card hold shares.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { PageContents, ShellWindow } from "#main/shell/contract.ts";

/** Tracks why each overlay is taking the mouse. */
export interface MouseHolds {
  /** The overlay that the main process holds because the pointer is on a card. */
  cardWindow: ShellWindow | null;
  /** The overlay whose page claimed the mouse last. */
  pageWindow: ShellWindow | null;
  /** What each page asked for last. */
  readonly pageSolid: WeakMap<ShellWindow, boolean>;
}

export function createMouseHolds(): MouseHolds {
  return { cardWindow: null, pageWindow: null, pageSolid: new WeakMap() };
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  fromTrustedAppFrame: SenderCheck;
  windowOf: (sender: Pick<PageContents, "id">) => ShellWindow | null;
  mainWindow: () => ShellWindow | null;
  holds: MouseHolds;
  startBackground: { release(win: ShellWindow): unknown };
  cursorIdle: (win: ShellWindow, run: unknown) => void;
}

export function registerPointerIpc(deps: Deps): void {
  const { channels, holds } = deps;
  channels.listen("overlay:clickthrough", deps.fromTrustedFrame, (_event, on) => {
    const win = deps.mainWindow();
    if (win) setSolid(win, on !== true);
  });
  channels.listen("overlay:cursor-idle", deps.fromTrustedAppFrame, ({ sender }, run) => {
    const win = deps.windowOf(sender);
    if (win) deps.cursorIdle(win, run);
  });
  channels.listen("overlay:pointer-solid", deps.fromTrustedAppFrame, ({ sender }, asked) => {
    const win = deps.windowOf(sender);
    if (!win || win.isDestroyed()) return;
    const solid = asked === true;
    holds.pageSolid.set(win, solid);
    if (!solid && holds.cardWindow === win) return; // the pointer is still on the card
    if (solid) deps.startBackground.release(win);
    setSolid(win, solid);
    if (solid) holds.pageWindow = win;
    else if (holds.pageWindow === win) holds.pageWindow = null;
  });
}

/** A click-through window still receives pointer moves. */
export function setSolid(win: ShellWindow, solid: boolean): void {
  attempt(() =>
    solid ? win.setIgnoreMouseEvents(false) : win.setIgnoreMouseEvents(true, { forward: true }),
  );
}

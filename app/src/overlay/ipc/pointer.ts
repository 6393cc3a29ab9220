/**
 * NAME     pointer: switches a transparent window between click-through and taking the mouse
 * PURPOSE  Moxel's controls are clickable, and the rest of the screen still reaches the user's apps.
 * SCOPE    Exports registerPointerIpc, and createHoldMouse, which the card hold shares.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { PageContents, ShellWindow } from "#main/shell/contract.ts";

/** "card": the pointer is on a card. "page": on something that the page takes clicks for. */
type Reason = "card" | "page";
export type HoldMouse = (win: ShellWindow, reason: Reason, on: boolean) => void;

/** An overlay takes the mouse for as long as there is a reason. */
export function createHoldMouse(startBackground: {
  release(win: ShellWindow): unknown;
}): HoldMouse {
  const reasons = new WeakMap<ShellWindow, Set<Reason>>();
  return (win, reason, on) => {
    if (win.isDestroyed()) return;
    const all = reasons.get(win) ?? new Set();
    reasons.set(win, all);
    if (on) all.add(reason);
    else all.delete(reason);
    if (on) startBackground.release(win);
    setSolid(win, all.size > 0);
  };
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  fromTrustedAppFrame: SenderCheck;
  windowOf: (sender: Pick<PageContents, "id">) => ShellWindow | null;
  mainWindow: () => ShellWindow | null;
  holdMouse: HoldMouse;
  cursorIdle: (win: ShellWindow, run: unknown) => void;
}

export function registerPointerIpc(deps: Deps): void {
  const { channels } = deps;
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
    if (win) deps.holdMouse(win, "page", asked === true);
  });
}

/** A click-through window still receives pointer moves. */
export function setSolid(win: ShellWindow, solid: boolean): void {
  attempt(() =>
    solid ? win.setIgnoreMouseEvents(false) : win.setIgnoreMouseEvents(true, { forward: true }),
  );
}

/**
 * NAME     sender-checks: checks which frame sent a message
 * PURPOSE  Only the app's own top frames may make requests. Frames are compared by identity, never by URL.
 * SCOPE    createSenderChecks, for the root; fromWindow, for a window with its own channels.
 * NOTES    Runs for about 100 audio frames a second, so it allocates nothing.
 */
import type { SenderCheck } from "#main/app/channel-registry.ts";
import type { PageFrame, ShellWindow } from "#main/shell/contract.ts";

type Framed = Pick<ShellWindow, "isDestroyed"> & {
  readonly webContents: { readonly mainFrame: PageFrame };
};

type Sent = Parameters<SenderCheck>[0];

export interface SenderChecks {
  /** The main window's own top frame. */
  fromTrustedFrame: SenderCheck;
  /** The main window's top frame, or an overlay's. */
  fromTrustedAppFrame: SenderCheck;
}

export function createSenderChecks(
  state: Readonly<{ win: Framed | null; overlays: ReadonlyMap<number, Framed> }>,
): SenderChecks {
  const fromTrustedFrame = fromWindow(() => state.win);
  return {
    fromTrustedFrame,
    fromTrustedAppFrame(event) {
      if (fromTrustedFrame(event)) return true;
      for (const overlay of state.overlays.values()) if (isMainFrameOf(overlay, event)) return true;
      return false;
    },
  };
}

/** For the marking, Studio and panel windows: true only for that window's own top frame while it lives. */
export function fromWindow(window: () => Framed | null | undefined): SenderCheck {
  return (event) => isMainFrameOf(window(), event);
}

function isMainFrameOf(window: Framed | null | undefined, event: Sent): boolean {
  try {
    const { senderFrame } = event;
    return (
      !!senderFrame &&
      !!window &&
      !window.isDestroyed() &&
      window.webContents.mainFrame === senderFrame
    );
  } catch {
    return false; // the frame was disposed during the check
  }
}

/**
 * NAME     window: channels of the main window itself
 * PURPOSE  The page reports what it shows, and requests focus, an external link or quit.
 * SCOPE    registerWindowIpc
 */
import type { ShellWindow } from "#main/shell/contract.ts";
import type { ChannelRegistry, SenderCheck } from "../channel-registry.ts";

export function registerWindowIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  getWindow: () => Pick<ShellWindow, "isDestroyed" | "setFocusable" | "focus"> | null;
  settingsOpened: () => void;
  settingsClosed: () => void;
  askBoxShown: (isShown: boolean) => void;
  openExternal: (address: unknown) => unknown;
  quit: () => void;
}): void {
  const { channels, fromTrustedFrame, getWindow } = deps;
  // Looks the window up again on each call and treats a destroyed one as absent, since calling
  // methods on a destroyed window throws.
  const live = () => {
    const win = getWindow();
    return win && !win.isDestroyed() ? win : null;
  };
  channels.handle(
    "window:request-focus",
    fromTrustedFrame,
    () => {
      const win = live();
      // Has to come before focus, because a window that is not focusable cannot take it.
      win?.setFocusable(true);
      win?.focus();
      return win !== null;
    },
    false,
  );
  channels.handle("window:release-focus", fromTrustedFrame, () => {}, null);
  channels.handle(
    "window:side",
    fromTrustedFrame,
    (_event, open) => {
      if (!live()) return;
      // Only a literal false closes. Undefined, null or 0 calls neither function, so an empty
      // message does not pass for a close, while any truthy value counts as open.
      if (open === false) deps.settingsClosed();
      else if (open) deps.settingsOpened();
    },
    null,
  );
  channels.listen("window:ask-box", fromTrustedFrame, (_event, isShown) => {
    // Anything but a literal true counts as hidden.
    deps.askBoxShown(isShown === true);
  });
  channels.listen("window:quit", fromTrustedFrame, () => deps.quit());
  channels.listen("open-external", fromTrustedFrame, (_event, address) => {
    void deps.openExternal(address);
  });
}

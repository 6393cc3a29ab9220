/**
 * NAME     notch-client: creates the client of the notch or the taskbar panel
 * PURPOSE  Core needs the client for cards. The surface itself starts later, when the user is sent home.
 * SCOPE    createNotchClient, for overlay/wire.ts. Features use `core.notchHelper`.
 */
import { createNotchHelper } from "#main/notch/notch-helper/index.ts";
import { registerPanelIpc } from "#main/panel/ipc/panel.ts";
import { createPanelWindow } from "#main/panel/panel-window.ts";
import { openPanel } from "#main/panel/transport.ts";
import { platform } from "#main/platform/index.ts";
import type { NotchStart } from "#main/platform/types.ts";
import type { Bounds, ShellWindow } from "#main/shell/contract.ts";
import type { MakeRoom } from "#main/overlay/fleet/make-room.ts";
import type { Core, RootWith } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { fromWindow } from "../core/sender-checks.ts";

export function createNotchClient(
  root: RootWith<"settings">,
  makeRoom: MakeRoom,
): Pick<Core, "notchHelper" | "onNotchBoxClosed"> {
  const boxClosed = createEvent("notchBoxClosed");
  const start = surfaceStarter(root, makeRoom, boxClosed.emit);
  return {
    notchHelper: createNotchHelper({ ...root, start }),
    onNotchBoxClosed: boxClosed.on,
  };
}

/** The surface is a helper process on macOS. On Windows it is a window of ours that uses the same protocol. */
function surfaceStarter(
  { shell, clock, channels, settings }: RootWith<"settings">,
  makeRoom: MakeRoom,
  onBoxClosed: () => void,
): () => NotchStart | null {
  let panel: { window: ShellWindow; onPage: (message: unknown) => void } | null = null;
  registerPanelIpc({
    channels,
    isPanelFrame: fromWindow(() => panel?.window),
    onEvent: (message) => panel?.onPage(message),
  });
  const stands = (at: Bounds | null) => makeRoom.forPanel(at);
  return () => {
    const { id, overlay, sound, hotkeys } = platform();
    if (overlay.notchSurface() !== "panel") return overlay.spawnNotch();
    const hearsKeys = hotkeys.tapReady()?.ok === true;
    return openPanel({
      clock,
      onMicUsers: (listener) => sound.onMicUsers(listener),
      onBoxClosed,
      createHost(events) {
        const host = createPanelWindow(events, {
          shell,
          clock,
          overlay,
          stands,
          isTalkOn: () => hearsKeys && settings.getSettings().talk.enabled === true,
          isOnMac: id === "mac",
        });
        panel = { window: host.window, onPage: events.onPage };
        return host;
      },
    });
  };
}

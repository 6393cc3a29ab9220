/**
 * NAME     notch-client: the one line to the small surface
 * PURPOSE  whoever asks first gets it made; the surface itself starts when the user is sent home
 * SCOPE    notchHelper, for wirings that are built beside each other; later it is `services.notchHelper`
 */
import { createNotchHelper, type NotchHelper } from "#main/notch/notch-helper/index.ts";
import { registerPanelIpc } from "#main/panel/ipc/panel.ts";
import { createPanelWindow } from "#main/panel/panel-window.ts";
import { openPanel } from "#main/panel/transport.ts";
import { platform } from "#main/platform/index.ts";
import type { NotchStart } from "#main/platform/types.ts";
import type { Bounds, ShellWindow } from "#main/shell/contract.ts";
import type { Root } from "../root.ts";
import type {} from "./wire.ts";
import type {} from "../overlay/wire.ts";
import { fromWindow } from "../core/sender-checks.ts";

declare module "../state.ts" {
  interface Services {
    notchHelper: NotchHelper;
  }
}

export function notchHelper(root: Root): NotchHelper {
  const { services, clock } = root;
  return (services.notchHelper ??= createNotchHelper({ clock, start: surfaceOf(root) }));
}

/** A process on a Mac; on Windows a window of our own that speaks like one. */
function surfaceOf({ shell, clock, channels, services }: Root): () => NotchStart | null {
  let panel: { window: ShellWindow; onPage: (message: unknown) => void } | null = null;
  registerPanelIpc({
    channels,
    isPanelFrame: fromWindow(() => panel?.window),
    onEvent: (message) => panel?.onPage(message),
  });
  const stands = (at: Bounds | null) => services.makeRoom?.forPanel(at);
  return () => {
    const { overlay, sound } = platform();
    if (overlay.notchSurface() !== "panel") return overlay.spawnNotch();
    return openPanel({
      clock,
      onMicUsers: (heard) => sound.onMicUsers(heard),
      onBoxClosed: () => services.home?.boxClosed(),
      createHost(events) {
        const host = createPanelWindow(events, { shell, clock, overlay, stands });
        panel = { window: host.window, onPage: events.onPage };
        return host;
      },
    });
  };
}

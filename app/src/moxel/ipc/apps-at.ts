/**
 * NAME     apps-at: tells an overlay's page which app is in front at its marks
 * PURPOSE  A mark is hidden while its window is closed, or while another app's window covers it.
 * SCOPE    registerAppsAtIpc
 */
import type { AppsAt } from "#bridge/types/overlay.ts";
import type { ChannelRegistry, PageEvent, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Point } from "#main/shell/contract.ts";
import { type Box, containsPoint } from "#page/lib/common/geometry.ts";

const POINTS_MAX = 24;

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  /** From front to back, in global points, without the overlays. Null if they cannot be listed. */
  listWindows: () => Promise<readonly { pid: number; layer: number; bounds: Box }[] | null>;
  /** The process that the answer on the screen is about. Null if that is not known. */
  asked: () => number | null;
  /** Where the page's window stands. Null for a page that is not an overlay. */
  originOf: (sender: PageEvent["sender"]) => Point | null;
}

export function registerAppsAtIpc(deps: Deps): void {
  const { channels, fromTrustedAppFrame } = deps;
  channels.handle(
    "moxel:apps-at",
    fromTrustedAppFrame,
    async ({ sender }, sent): Promise<AppsAt | null> => {
      const origin = attempt(() => deps.originOf(sender));
      const windows = origin && (await deps.listWindows().catch(() => null));
      if (!windows || !Array.isArray(sent)) return null;
      // Menus, the Dock and system notices are above this level, and the desktop is below it.
      const ofApps = windows.filter(({ layer }) => layer === 0);
      const inFront = sent.slice(0, POINTS_MAX).map((point: unknown): number => {
        const { x, y } = isRecord(point) ? point : {};
        if (!isNumber(x) || !isNumber(y)) return 0;
        const at = { x: x + origin.x, y: y + origin.y };
        return ofApps.find(({ bounds }) => containsPoint(bounds, at))?.pid ?? 0;
      });
      return { asked: deps.asked(), inFront };
    },
    null,
  );
}

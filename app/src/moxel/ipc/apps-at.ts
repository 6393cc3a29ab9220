/**
 * NAME     apps-at: tells an overlay's page which app is in front at its marks
 * PURPOSE  A mark is hidden while its window is closed, or while another app's window covers it.
 * SCOPE    registerAppsAtIpc
 */
import type { ChannelRegistry, PageEvent, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Point } from "#main/shell/contract.ts";
import { type Box, containsPoint } from "#page/lib/common/geometry.ts";
import type { TypedRead } from "../grounding/label-check/typed-target-check.ts";

const POINTS_MAX = 24;

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  /** From front to back, in global points, without the overlays. Null if they cannot be listed. */
  listWindows: () => Promise<readonly { pid: number; layer: number; bounds: Box }[] | null>;
  /** The read that the answer on the screen is based on. */
  asked: () => Pick<TypedRead, "windows"> | null;
  /** Where the page's window stands. Null for a page that is not an overlay. */
  originOf: (sender: PageEvent["sender"]) => Point | null;
}

export function registerAppsAtIpc(deps: Deps): void {
  const { channels, fromTrustedAppFrame } = deps;
  channels.handle(
    "moxel:apps-at",
    fromTrustedAppFrame,
    async ({ sender }, sent) => {
      const origin = attempt(() => deps.originOf(sender));
      const windows = origin && (await deps.listWindows().catch(() => null));
      if (!windows || !Array.isArray(sent)) return null;
      // Menus, the Dock and system notices are above this level, and the desktop is below it. -1: not known.
      const ofApps = windows.filter(({ layer }) => layer === 0 || layer === -1);
      const read = deps.asked();
      return sent.slice(0, POINTS_MAX).map((point: unknown): number | null => {
        const { x, y } = isRecord(point) ? point : {};
        if (!isNumber(x) || !isNumber(y)) return 0;
        const at = { x: x + origin.x, y: y + origin.y };
        const isThere = ({ bounds }: { bounds?: Box | null }) =>
          !!bounds && containsPoint(bounds, at);
        return ofApps.find(isThere)?.pid ?? (read?.windows?.some(isThere) ? null : 0);
      });
    },
    null,
  );
}

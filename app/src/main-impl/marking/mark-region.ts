/**
 * NAME     mark-region: asks about an area that the user marked with the chord held
 * PURPOSE  Crops exactly that area from a screenshot and attaches it to the next turn.
 * SCOPE    createMarkRegion and inPoints, for marking/wire.ts.
 */
import {
  isUsableRegion,
  type RegionBox,
  strokesBounds,
} from "#main/moxel/grounding/region-select.ts";
import { createLog } from "#main/shared/log.ts";
import { OTHER_DISPLAY, type RegionAsk } from "#main/overlay/draw-mode.ts";
import type { Display } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("mark");

const UNREAD = "I couldn’t read that part of the screen. Try selecting it again.";
const LOOKING = "Looking at what you selected…";
/** Short, so that the card does not stay in the corner after Moxel has left it to point at the answer. */
const LOOKING_MS = 4_000;

/** The returned function resolves once the question has started, and never rejects. */
export function createMarkRegion(
  {
    shell,
    screen: capture,
    send,
    state,
    cards,
  }: Pick<Core, "shell" | "screen" | "send" | "state" | "cards">,
  regionAsk: RegionAsk,
  screenOff: () => string | null,
): (area: Box) => Promise<void> {
  const { screen } = shell;

  async function ask(marked: Box): Promise<void> {
    const main = screen.getPrimaryDisplay();
    // Only the main display is captured. The pointer may have been released past the edge of the area's display.
    if (screen.getDisplayNearestPoint(marked).id !== main.id)
      return send("notice", { message: OTHER_DISPLAY });
    const box = inPixels(marked, main.scaleFactor || 1);
    if (!isUsableRegion(box)) return; // a tap, or a flick
    log.debug(`${box.w} × ${box.h} at ${box.x}, ${box.y}`);
    const refused = screenOff();
    if (refused) return send("notice", { message: refused, kind: "error" });
    const { accountEpoch } = state;
    const markedIn = regionAsk.turn();
    const picture = await capture.captureScreenshot().catch(() => null);
    if (state.accountEpoch !== accountEpoch) return; // marked by the previous user
    const crop = capture.cropDataUrl(picture, box);
    if (!crop) return send("notice", { message: UNREAD, kind: "error" });
    regionAsk.pin(crop, box);
    cards.questionAsked(); // or the last answer would come back after the notice
    send("notice", { message: LOOKING, timeoutMs: LOOKING_MS, rank: "moment" });
    await regionAsk.ask(markedIn);
  }

  return (area) => ask(area).catch((error) => log.error("region ask failed:", error));
}

/** `corners`: as the overlay's page reports them, in native pixels of its display. */
export function inPoints(corners: unknown, { bounds, scaleFactor, size }: Display): Box | null {
  const limits = { maxW: size.width * scaleFactor, maxH: size.height * scaleFactor };
  const box = strokesBounds(corners, limits);
  if (!box) return null;
  const [x = 0, y = 0, w = 0, h = 0] = [box.x, box.y, box.w, box.h].map((side) =>
    Math.round(side / scaleFactor),
  );
  return { x: x + bounds.x, y: y + bounds.y, w, h };
}

function inPixels({ x, y, w, h }: RegionBox, scale: number): RegionBox {
  const px = (points: number) => Math.round(points * scale);
  return { x: px(x), y: px(y), w: px(w), h: px(h) };
}

/**
 * NAME     boot: lets the user drag over the part of the screen to ask about
 * PURPOSE  Sends each selected area to the main process.
 * SCOPE    loaded by mark.html, in the window shown while the marking keys are held
 * NOTES    The page cannot read its window's position, so the URL supplies it: `ox` and `oy`, in
 *          global points.
 */
import { createLog } from "#page/lib/common/log.ts";
import { createSnip } from "#page/lib/dom/snip.ts";

const log = createLog("mark");

const address = new URLSearchParams(location.search);
const origin = (name: "ox" | "oy") => Number(address.get(name)) || 0;
const ov = "ov" in window ? window.ov : null;
if (!ov) log.error("no bridge: nothing that is selected here can be looked at");

createSnip({
  onSelect({ x, y, w, h }) {
    if (!ov) return log.error("no bridge: a selected area was dropped");
    try {
      ov.markRegion({
        kind: "rect",
        x: Math.round(x + origin("ox")),
        y: Math.round(y + origin("oy")),
        w: Math.round(w),
        h: Math.round(h),
      });
    } catch {
      // the window is going away
    }
  },
});

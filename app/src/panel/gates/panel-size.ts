/**
 * NAME     panel-size: computes the panel's width
 * PURPOSE  The typing box is roomy on a large screen and compact on a small one.
 * SCOPE    Exports panelWidth and viewWidth. Pure; in points.
 */
const WIDTH_SHARE = 0.3;
const WIDTH_MIN = 440;
const WIDTH_MAX = 600;
/** The status band's width as a fraction of the typing box's. */
const STATUS_SHARE = 402 / 560;

export function panelWidth(workArea: { width: number }): number {
  const width = Math.round(workArea.width * WIDTH_SHARE) || WIDTH_MIN;
  return Math.min(WIDTH_MAX, Math.max(WIDTH_MIN, width));
}

/** A notice is as wide as its page reports; `noticeWidth` is 0 until then. */
export function viewWidth(
  view: "status" | "compose" | "card",
  workArea: { width: number },
  noticeWidth: number,
): number {
  if (view === "card") return noticeWidth || WIDTH_MIN;
  const width = panelWidth(workArea);
  return view === "status" ? Math.round(width * STATUS_SHARE) : width;
}

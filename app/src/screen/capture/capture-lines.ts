/**
 * NAME     capture-lines: why a screen-control run gets no picture, in the words for the model
 * PURPOSE  The capture answers with these lines, and the gateway can write the same ones.
 * SCOPE    CAPTURE_LINES, for computer-frame and for a run's fixed lines.
 */
export const CAPTURE_LINES = {
  failed: "Screen recording is off or the capture failed.",
  failedWin: "The capture failed.",
  shotFailed: "The screenshot failed.",
  zoomFailed: "The zoom failed.",
  displayGone: "That display is not connected any more.",
  displayChanged: "The display changed; take a screenshot first.",
  noShot: "Take a screenshot first.",
  regionGive: "Give the zoom region as [x0, y0, x1, y1] in screenshot pixels.",
  regionOrder: "The zoom region needs x0 < x1 and y0 < y1.",
} as const;

/**
 * NAME     boot: starts an overlay's page
 * PURPOSE  Starts the modules in order. One that throws disables only its own feature.
 * SCOPE    loaded by overlay.html; add a new module's start function to the list
 */
import { createLog } from "#page/lib/common/log.ts";
import { startNarration } from "./caption/narration.ts";
import { startScenes } from "./intake/index.ts";
import { startResident } from "./resident/index.ts";
import { startSay } from "./say/index.ts";
import { startSessionChip } from "./acts/session-chip.ts";
import { startControlReport } from "./selection/control-report.ts";
import { startDrawing } from "./selection/draw-session.ts";
import { startPointer } from "./selection/pointer.ts";
import { startTape } from "./selection/tape.ts";
import { startSteps } from "./steps/index.ts";
import { loadFace } from "./text/measure.ts";

const log = createLog("overlay");

const pieces: [name: string, start: () => void | Promise<void>][] = [
  ["face", loadFace],
  ["resident", startResident],
  ["say", startSay],
  ["narration", startNarration],
  ["scenes", startScenes],
  ["controls", startControlReport],
  ["steps", startSteps],
  ["session", startSessionChip],
  ["tape", startTape],
  ["pointer", startPointer],
  ["drawing", startDrawing],
];

for (const [name, start] of pieces) {
  void (async () => start())().catch((error: unknown) =>
    log.error(`${name} did not start:`, error),
  );
}

/**
 * NAME     boot: starts an overlay's page
 * PURPOSE  Starts the modules in order. One that throws disables only its own feature.
 * SCOPE    loaded by overlay.html; add a new module's start function to the list
 */
import { startBoard } from "./board/index.ts";
import { startNarration } from "./caption/narration.ts";
import { startInsets } from "./coordinates.ts";
import { startCues } from "./cues.ts";
import { startCursor } from "./cursor/index.ts";
import { startScenes } from "./intake/index.ts";
import { startPen } from "./pen/index.ts";
import { startIn3d } from "./resident/in-3d.ts";
import { startResident } from "./resident/index.ts";
import { startSay } from "./say/index.ts";
import { startActs } from "./acts/index.ts";
import { startSessionChip } from "./acts/session-chip.ts";
import { startControlReport } from "./selection/control-report.ts";
import { startDrawing } from "./selection/draw-session.ts";
import { startPointer } from "./selection/pointer.ts";
import { startTape } from "./selection/tape.ts";
import { startVoiceTask } from "./selection/voice-task.ts";
import { startModules } from "./start-modules.ts";
import { startSteps } from "./steps/index.ts";
import { startLifeTeaching } from "./teach/index.ts";
import { loadFace } from "./text/measure.ts";
import { startWelcome } from "./welcome/index.ts";

// Order: scenes, resident, welcome, cues, cards, teaching, captions, pen, steps, painters, cursor,
// acts, selection, board.
startModules([
  ["insets", startInsets],
  ["face", loadFace],
  ["scenes", startScenes],
  ["3D", startIn3d],
  ["resident", startResident],
  ["welcome", startWelcome],
  ["cues", startCues],
  ["say", startSay],
  ["teaching", startLifeTeaching],
  ["narration", startNarration],
  ["pen", startPen],
  ["steps", startSteps],
  ["cursor", startCursor],
  ["acts", startActs],
  ["session", startSessionChip],
  ["controls", startControlReport],
  ["tape", startTape],
  ["voice task", startVoiceTask],
  ["pointer", startPointer],
  ["drawing", startDrawing],
  ["board", startBoard],
]);

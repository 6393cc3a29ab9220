/**
 * NAME     permissions: first run's permission rows
 * PURPOSE  Gathers the rules, the row builder and the state machine, with this page's words.
 * SCOPE    Exports PermFlow.
 */
import { PlatformFace } from "../../words/platform-face.ts";
import { createPermFlow, TIMING } from "./flow.ts";
import { buildRow } from "./row.ts";
import { KINDS, rowsFor, rowView, seedPhase, wordsFor } from "./rules.ts";

const words = wordsFor(PlatformFace);

export const PermFlow = Object.freeze({
  KINDS,
  ROWS: rowsFor(PlatformFace),
  TIMING,
  WAIT_LABEL: words.wait,
  FIX_HINT: words.fix,
  SCREEN_FIX_HINT: words.screenFix,
  BLOCKED_HINT: words.blocked,
  rowsFor,
  seedPhase,
  rowView,
  buildRow,
  createPermFlow,
});

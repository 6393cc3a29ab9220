/**
 * NAME     computer-prompt: the texts of a screen-control conversation
 * PURPOSE  The gateway holds the same functions and writes the same bytes from their arguments.
 * SCOPE    Call the turns and blocks through `prompt` of screen-control/said.ts, which remembers each call.
 * NOTES    A text depends only on its arguments, and stays the same when they have been through JSON.
 */
export { joinBlocks } from "./blocks.ts";
export { folderBlock, folderPassages } from "./folder-passages.ts";
export type { FolderPassage } from "./folder-passages.ts";
export {
  jobBlockText,
  openItemsText,
  progressBlockText,
  ranges,
  SWITCH_TEXT,
} from "./job-blocks.ts";
export type { JobBlock } from "./job-blocks.ts";
export { CU_PILL, pillInsets, pillRectDip, setPillInsets } from "./pill.ts";
export type { PillCorner, PillInsets } from "./pill.ts";
export { COMPUTER_SYSTEM } from "./system-text.ts";
export {
  axHintsBlock,
  firstTurn,
  guideBlock,
  guideText,
  openBlock,
  pointerBlock,
  reminderText,
  rollover,
  screenBlock,
  uiBlock,
} from "./turn-blocks.ts";
export type { FirstTurn, HintTarget, OpenHint, Rollover } from "./turn-blocks.ts";

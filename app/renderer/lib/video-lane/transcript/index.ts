/**
 * NAME     transcript: changes a delivered edit by its words
 * SCOPE    VideoTranscriptView, for the Video edits page. It calls no bridge and starts no timer.
 */
import { MAX_OPS } from "../edit-rules.ts";
import { clockText } from "../text.ts";
import * as changes from "./changes.ts";
import { editsOf, renderEdits } from "./edits-list.ts";
import * as model from "./model.ts";
import * as ops from "./ops.ts";
import { readSnapshot } from "./read-snapshot.ts";
import {
  cutGroups,
  foldedCuts,
  renderCuts,
  renderPending,
  renderTranscript,
  restyle,
} from "./render.ts";

export type { Changed } from "./changes.ts";
export type { EditRow } from "./edits-list.ts";
export type { TranscriptModel } from "./model.ts";

export const VideoTranscriptView = Object.freeze({
  MAX_OPS,
  readSnapshot,
  create: model.createModel,
  selection: model.selection,
  selectionText: model.selectionText,
  select: model.select,
  selectRange: model.selectRange,
  clear: model.clearSelection,
  move: model.move,
  cut: changes.cut,
  bringBack: changes.bringBack,
  restore: changes.restore,
  /** Brings back every cut of a group of the cut list. */
  restoreGroup: (m: model.TranscriptModel, groupId: string) =>
    changes.restoreAll(m, cutGroups(m).find(({ id }) => id === groupId)?.cuts ?? []),
  cutFillers: changes.cutFillers,
  cutRetakes: changes.cutRetakes,
  tightenPauses: changes.tightenPauses,
  undo: changes.undo,
  discard: changes.discard,
  unhide: changes.unhide,
  opsOf: ops.opsOf,
  counts: changes.counts,
  canSend: ops.canSend,
  markSent: ops.markSent,
  readFolded: ops.readFolded,
  writeFolded: ops.writeFolded,
  renderTranscript,
  restyle,
  foldedCuts,
  renderCuts,
  renderPending,
  editsOf,
  renderEdits,
  clock: clockText,
});

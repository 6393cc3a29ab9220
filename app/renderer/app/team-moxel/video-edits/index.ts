/**
 * NAME     video-edits: the page on which delivered edits are changed
 * PURPOSE  Every change goes to the editing lane, which prices it. Nothing here changes an edit by itself.
 * SCOPE    wireVideoEdits, once; videoEditsShow for the Settings window
 */
import { isRecord } from "#page/lib/common/records.ts";
import { RUN_ID } from "#page/lib/video-lane/edit-rules.ts";
import { byId } from "../../elements.ts";
import { onAccountChange } from "../../account/account-change.ts";
import { brClear, brollEvent, brOpen, wireBroll } from "./broll-pane.ts";
import { sbClear, sbOpen, storyboardEvent, wireStoryboard } from "./storyboard-pane.ts";
import {
  forgetEdits,
  showEdits,
  versionDelivered,
  versionEnded,
  wireTranscript,
} from "./transcript-editor.ts";

const NOT_MADE: ReadonlySet<unknown> = new Set(["stopped", "failed", "blocked"]);

/** `showPage` brings the page on screen. */
export function wireVideoEdits(showPage: () => void): void {
  wireTranscript();
  wireStoryboard();
  wireBroll();
  window.ov.on("editing:event", (event) => onEditingEvent(event, showPage));
  onAccountChange(() => {
    sbClear();
    brClear();
    forgetEdits();
    if (!byId("page-edits").hidden) void showEdits();
  });
}

export async function videoEditsShow(on: boolean): Promise<void> {
  if (on) await showEdits();
}

function onEditingEvent(event: unknown, showPage: () => void): void {
  if (!isRecord(event)) return;
  const { type, runId } = event;
  // The account was known only some time after the start, or an edit's movie was exported.
  if ((type === "runs-read" || type === "movie-saved") && !byId("page-edits").hidden)
    return void showEdits();
  if (typeof runId !== "string" || !RUN_ID.test(runId)) return;
  storyboardEvent(event);
  brollEvent(event);
  if (type === "storyboard-open" || type === "broll-open") {
    showPage();
    void (type === "broll-open" ? brOpen(runId) : sbOpen(runId));
  }
  if (type === "state" && NOT_MADE.has(event["state"])) versionEnded(runId);
  if (type === "delivered") {
    versionDelivered(runId);
    if (!byId("page-edits").hidden) void showEdits();
  }
}

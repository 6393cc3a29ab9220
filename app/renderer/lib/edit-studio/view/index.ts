/**
 * NAME     view: everything that the Edit Studio's page draws, from what the main process sent
 * PURPOSE  The page redraws from one record. It starts nothing: the yes to a plan is given on Moxel's card.
 * SCOPE    EditStudioView
 * NOTES    Pure: this folder works out words and states. What has the same name outside it, such as ../export-sheet.ts,
 *          draws them.
 */
import { editedTimelineOf, editedTracksOf, handTimelineOf } from "./edited-timeline.ts";
import { exportSheetOf } from "./export-sheet.ts";
import { editedFooter, footer } from "./footer.ts";
import { handCardOf, handFootOf } from "./hand-card.ts";
import { askOf, header, historyOf } from "./header.ts";
import { chatOf } from "./chat.ts";
import { overviewOf, partsOf, sentenceOf } from "./overview.ts";
import { cardOf } from "./part-card.ts";
import { timelineOf, tracksOf } from "./plan-timeline.ts";
import { stopsOf } from "./rows.ts";
import {
  changedList,
  clock,
  itemValue,
  parseClock,
  rangeFrom,
  tagsAdd,
  tagsRemove,
} from "./typed-values.ts";
import type { EditorInput, EditorModel, MadeInput } from "./types.ts";
import { editedTransportOf, previewOf, transportOf } from "./viewer.ts";

export type * from "./types.ts";

function build(input: EditorInput): EditorModel {
  return input.made ? buildMade(input, input.made) : buildPlan(input);
}

function buildPlan(input: EditorInput): EditorModel {
  const { sections, spec, ctx, part } = input;
  const { byId, preview, card } = commonOf(input);
  const timeline = timelineOf(byId, spec, ctx, preview.at_s);
  return {
    header: header(spec, ctx, input),
    footer: footer(input.price),
    parts: partsOf(sections, spec, ctx, part),
    preview,
    transport: transportOf(preview, ctx),
    card,
    timeline,
    tracks: tracksOf(timeline, part, byId, spec, ctx),
    hand: null,
    chat: null,
    sheet: null,
  };
}

function buildMade(input: EditorInput, made: MadeInput): EditorModel {
  const { sections, spec, ctx, part } = input;
  const { edit, version, hands, player, frame = 0 } = made;
  const { preview, card } = commonOf(input);

  const sending = hands?.sending === true;
  const waiting = hands?.count ?? 0;
  const ask = askOf(made.ask, { waiting, sending });
  const busy = ask.busy || made.travelling === true;
  const history = historyOf(made.history, {
    busy,
    waiting,
    hasDiscarded: hands?.hasDiscarded === true,
  });
  const hand = handFootOf(waiting, version, ask.busy, sending);
  return {
    header: { ...header(spec, ctx, {}, true), history, ask },
    footer: editedFooter(made),
    parts: partsOf(sections, spec, ctx, part, edit),
    preview,
    transport: player ? editedTransportOf(edit, frame, player.playing) : transportOf(preview, ctx),
    card: (hands && handCardOf(hands, ask, Boolean(history?.redo))) ?? card,
    timeline: editedTimelineOf(edit, frame, version),
    tracks: editedTracksOf(edit, part, hands ? handTimelineOf(hands, frame) : {}),
    hand,
    chat: chatOf(made.thread ?? [], ask, history, version, {
      skin: ctx.skin ?? null,
      platform: ctx.editorOnly ? "windows" : "mac",
    }),
    sheet: exportSheetOf(made, edit, {
      onWindows: ctx.editorOnly,
      hand,
      hasUntaken: hands?.hasUntaken === true,
      isChanging: ask.busy,
    }),
    ...(player && { player }),
  };
}

/** What a plan and a made edit share. */
function commonOf(input: EditorInput) {
  const { sections, spec, ctx, part, more = [], made } = input;
  const byId = new Map<string, (typeof sections)[number]>(sections.map((page) => [page.id, page]));
  const preview = previewOf(sections, spec, ctx, input, Boolean(made));
  const card =
    cardOf(byId, spec, ctx, part, more, preview.card.image, Boolean(made)) ??
    overviewOf(sentenceOf(sections, spec, ctx, made?.edit), ctx, made?.edit);
  return { byId, preview, card };
}

export const EditStudioView = Object.freeze({
  build,
  stopsOf,
  tagsAdd,
  tagsRemove,
  clock,
  parseClock,
  rangeFrom,
  changedList,
  itemValue,
});

/**
 * NAME     done-card: a finished edit, and what of it still needs the user
 */
import { EDITOR_LABELS } from "#main/jobs/video-options/index.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import type { LaneCardKind } from "./actions.ts";
import { GAP_WORDS, isDeclined, LEFT_OPEN } from "./gap-words.ts";
import { bit, type LaneCard, listBit, sheet } from "./sheet.ts";
import { askText, capitalised, cleanName, clockText, curl, movieName } from "./text.ts";

export const DONE_TIMEOUT_MS = 20_000;

export interface DoneCardInput {
  project?: string | null;
  library?: string | null;
  movie?: { name?: string | null; duration_s?: number | null } | null;
  /** The project stays a file, to be brought in by hand. */
  file?: { folder?: string | null; editor?: string | null } | null;
  passed?: number;
  /** The labels of failed checks. */
  failed?: readonly string[];
  /** What was not done. */
  blocked?: readonly string[];
  gaps?: readonly string[];
  /** What to know about the film's music before it is published. */
  music?: string | null;
  /** What the loudness check says, when the movie isn't at its level. */
  loudness?: string | null;
  inEditor?: boolean;
  /** A change of an edit. The editor shows it by itself, and the card stands over the editor's conversation. */
  isNewVersion?: boolean;
  /** False when Final Cut can't take the edit. */
  finalCut?: boolean;
  /** On Windows there is no Final Cut Pro, and another file browser. */
  onWindows?: boolean;
}

export function doneCard(edit: DoneCardInput): LaneCard {
  const kind = kindOf(edit);
  const isBrief = kind === "done" || kind === "done-project" || edit.isNewVersion === true;
  const needs = needsYourEye(edit);
  const notDone = once((edit.blocked ?? []).map(askText));
  const one = needs.length === 1 ? "One thing needs" : "A few things need";
  const card = sheet(
    kind,
    {
      title: edit.movie ? "Your movie is ready." : "Your edit is ready.",
      subline: sublineOf(edit, kind),
      rows: [
        {
          icon: "dot",
          bits: [
            listBit(needs, (list) => `${one} your eye: ${list}`, 1, { separator: "; ", first: 3 }),
          ],
        },
        { icon: "dot", bits: [listBit(notDone, (list) => `Not done: ${list}`, 2, { first: 3 })] },
        { icon: "dot", bits: [bit(declinedWords(edit.gaps), 3, 40)] },
        { icon: "dot", bits: [bit(edit.music)] },
        { icon: "dot", bits: [bit(edit.loudness)] },
      ],
    },
    { timeoutMs: isBrief ? DONE_TIMEOUT_MS : 0 },
  );
  const editor = cleanName(edit.file?.editor, 40);
  for (const action of card.actions) {
    if (editor && action.id === "video-open-project")
      action.label = `Open in ${editor}`.slice(0, 30);
    if (edit.onWindows && action.id === "video-show-file") action.label = "Show in Explorer";
  }
  const isOffered = new Map<string, boolean>([
    ["video-fcp-open", edit.finalCut !== false && !edit.onWindows],
    // Windows would show Premiere Pro's XML in a browser.
    ["video-open-project", !edit.onWindows || editor === EDITOR_LABELS.resolve],
  ]);
  card.actions = card.actions.filter(({ id }) => isOffered.get(id) ?? true);
  return card;
}

function kindOf({ movie, inEditor, file }: DoneCardInput): LaneCardKind {
  if (movie) return "done";
  if (inEditor) return "done-editor";
  return file ? "done-file" : "done-project";
}

function sublineOf(edit: DoneCardInput, kind: LaneCardKind): string {
  const { movie, file, passed } = edit;
  const project = `“${movieName(edit.project) || "your edit"}”`;
  const checked = isPositiveCount(passed) ? "checked by your producer" : "";
  const folder = cleanName(file?.folder, 40);
  const library = cleanName(edit.library, 40);
  const pieces =
    kind === "done"
      ? [movieName(movie?.name) || "your movie", clockText(movie?.duration_s), checked]
      : kind === "done-editor"
        ? [`${project} in the editor`, checked]
        : kind === "done-file"
          ? [folder ? `${project} in the ${folder} folder` : project]
          : [library ? `${project} in ${library}` : project, checked];
  return pieces.filter(Boolean).join(" · ");
}

function needsYourEye({ failed = [], gaps = [] }: DoneCardInput): string[] {
  const checks = once(failed.map(askText));
  const open = gaps.filter(
    (gap) => !isDeclined(gap) && (gap !== "qc-failed" || checks.length === 0),
  );
  const said = once(open.map((gap) => curl(GAP_WORDS.get(gap) ?? "")));
  return [...checks, ...(open.length > 0 && said.length === 0 ? [LEFT_OPEN] : said)];
}

/** "There’s no movie, as you said" */
function declinedWords(gaps: readonly string[] = []): string {
  return capitalised(
    once(gaps.filter(isDeclined).map((gap) => GAP_WORDS.get(gap) ?? "")).join("; "),
  );
}

function once(items: readonly string[]): string[] {
  return [...new Set(items.filter(Boolean))];
}

/**
 * NAME     export-sheet: the sheet that sets a movie up and shows how it goes
 */
import type { EditLayout } from "../edited/index.ts";
import { shorten } from "../text.ts";
import type { Button, ExportChoices, ExportSheet, HandFoot, MadeInput, SheetRow } from "./types.ts";
import { isText, joined, lengthOf, positive } from "./values.ts";

const WHAT_MAX = 48;
const FORMATS = [
  ["h264", "H.264"],
  ["hevc", "HEVC"],
] as const;
const CAPTIONS = [
  ["burned", "On the picture"],
  ["sidecar", "As a file"],
  ["none", "None"],
] as const;

const action = (id: string, label: string, primary = false): Button => ({
  key: `export.${id}`,
  id,
  label,
  primary,
});
const DONE = action("done", "Done", true);

interface Surroundings {
  /** Names the system's file browser. */
  onWindows?: boolean | undefined;
  /** The changes made by hand that wait. */
  hand: HandFoot | null;
  /** Words typed into a caption are no change yet. */
  hasUntaken: boolean;
  /** Moxel has a change of the edit, which isn't made yet. */
  isChanging: boolean;
}

export function exportSheetOf(
  { exporting, sheet, finalCut }: Pick<MadeInput, "exporting" | "sheet" | "finalCut">,
  edit: EditLayout,
  { onWindows, hand, hasUntaken, isChanging }: Surroundings,
): ExportSheet | null {
  const blank: Pick<ExportSheet, "key" | "rows" | "line" | "progress" | "note"> = {
    key: "sheet",
    rows: [],
    line: null,
    progress: null,
    note: null,
  };
  if (!exporting || exporting.state === "idle") {
    if (!sheet) return null;
    return {
      ...blank,
      phase: "setup",
      title: "Export Movie",
      rows: setupRows(sheet, edit, Boolean(finalCut?.ready && !finalCut.done)),
      line: notMadeYet(hand, hasUntaken, isChanging),
      note: noteOf(edit.held),
      actions: [
        action("close", "Cancel"),
        ...(hand && !hand.make.disabled ? [action("make", hand.make.label)] : []),
        action("next", "Next…", true),
      ],
    };
  }
  const phase = exporting.state;
  switch (phase) {
    case "choosing":
      return {
        ...blank,
        phase,
        title: "Export Movie",
        line: "Choose where to save it",
        actions: [],
      };
    case "running": {
      const pct = Math.round(Math.min(Math.max(exporting.frac || 0, 0), 1) * 100);
      return {
        ...blank,
        phase,
        title: "Exporting…",
        line: joined([`${pct}%`, timeLeft(exporting.eta_s)]),
        progress: { pct, label: `Exported ${pct}%` },
        actions: [action("stop", "Stop")],
      };
    }
    case "done": {
      const { name, duration_s, bytes, srtMissed, fontsMissed } = exporting;
      return {
        ...blank,
        phase,
        title: "Exported",
        line: joined([
          name,
          positive(duration_s) && lengthOf(duration_s),
          positive(bytes) && sizeOf(bytes),
          srtMissed && "Captions file not saved",
          fontsMissed && `Another font in place of ${fontsMissed}`,
        ]),
        actions: [action("reveal", onWindows ? "Show in Explorer" : "Show in Finder"), DONE],
      };
    }
    case "failed":
      return {
        ...blank,
        phase,
        title: "Couldn’t export",
        line: isText(exporting.words) ? exporting.words : "The export stopped",
        actions: [action("retry", "Try Again"), DONE],
      };
    case "stopped":
      return { ...blank, phase, title: "Stopped", line: "Nothing was saved", actions: [DONE] };
  }
}

/** The movie is of the version that is shown. */
function notMadeYet(
  hand: HandFoot | null,
  hasUntaken: boolean,
  isChanging: boolean,
): string | null {
  if (hasUntaken) {
    const waiting = hand ? `${hand.words} and your new caption words` : "Your new caption words";
    return `${waiting} aren’t made yet, so they won’t be in this movie`;
  }
  if (hand && hand.count > 1)
    return `${hand.words} aren’t made yet, so they won’t be in this movie`;
  if (hand) return `${hand.words} isn’t made yet, so it won’t be in this movie`;
  return isChanging ? "Your change isn’t made yet, so it won’t be in this movie" : null;
}

function setupRows(
  { codec = "h264", captions = "burned", alsoFinalCut }: ExportChoices,
  edit: EditLayout,
  canSend: boolean,
): SheetRow[] {
  const choice = (
    key: string,
    label: string,
    options: readonly (readonly [value: string, label: string])[],
    chosen: string,
  ): SheetRow => ({
    key,
    label,
    kind: "segmented",
    options: options.map(([value, words], at) => ({
      key: `${key}.${at}`,
      value,
      label: words,
      selected: value === chosen,
    })),
  });
  const rows = [choice("export.codec", "Format", FORMATS, codec)];
  if (edit.tracks.captions.length > 0) {
    rows.push(choice("export.captions", "Captions", CAPTIONS, captions));
  }
  if (canSend) {
    const label = "Also send to Final Cut Pro";
    rows.push({ key: "export.fcp", label, kind: "switch", on: alsoFinalCut === true });
  }
  return rows;
}

function noteOf(given: EditLayout["held"]): ExportSheet["note"] {
  const held = given.filter(({ what }) => isText(what));
  const [first] = held;
  if (!first) return null;
  const others = held.length > 1 ? ` and ${held.length - 1} more` : "";
  return {
    text: `Not in this movie: ${shorten(first.what, WHAT_MAX)}${others}`,
    detail: held.map(({ what, why }) => (isText(why) ? `${what} (${why})` : what)).join("; "),
  };
}

function timeLeft(eta_s: number | null): string | null {
  if (!positive(eta_s) || eta_s === null) return null;
  return eta_s < 60 ? "less than a minute left" : `about ${Math.round(eta_s / 60)} min left`;
}

/** "148 MB", in thousands as Finder counts. */
function sizeOf(bytes: number): string {
  if (bytes < 1e6) return `${Math.max(1, Math.round(bytes / 1e3))} KB`;
  if (bytes < 1e9) return `${Math.round(bytes / 1e6)} MB`;
  return `${(bytes / 1e9).toFixed(1)} GB`;
}

/**
 * NAME     plan-card: what an edit will do, how long it takes and what it costs
 * PURPOSE  The yes is bound to this card's text, so the same plan always gives the same text.
 */
import { STUDIO } from "#main/jobs/video-options/editors.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import {
  blockedWords,
  brollWords,
  colourWords,
  musicWords,
  nativeText,
  premiereOwnText,
  skinWords,
  soundWords,
} from "./plan-words.ts";
import { costText, type Price } from "./price.ts";
import { bit, type LaneCard, listBit, type Row, sheet } from "./sheet.ts";
import {
  capitalised,
  cleanName,
  clockText,
  minutesText,
  movieName,
  rateText,
  shortened,
} from "./text.ts";

/**
 * Stands in when the editor label is missing or cleans to nothing. placeWords also names it as the
 * editor that can take the edit later.
 */
const DEFAULT_EDITOR = "Final Cut Pro";

/**
 * Apart from the price, each field feeds one phrase of the card. A missing field drops its phrase
 * or brings in a default wording, so a nearly empty plan still gives a card.
 */
export interface PlanCardInput extends Price {
  name?: string | null;
  rate?: { num: number; den: number } | null;
  width?: number;
  height?: number;
  duration_s?: number;
  /** The separate sound's file name. */
  companion?: string | null;
  /** The editor's project plays the camera's sound all the same. */
  cameraOnly?: boolean;
  sound?: string | null;
  music?: string | null;
  skin?: string | null;
  colour?: string | null;
  logo?: string | null;
  broll?: string | null;
  description?: string | null;
  editorLabel?: string;
  project?: string | null;
  library?: string | null;
  /** The import asks before it adds the edit to the library. */
  asksFirst?: boolean;
  importBy?: string | null;
  blocked?: unknown;
  skinCheckOff?: boolean;
  pc?: boolean;
  eta_s?: number | null;
  /**
   * planCard passes this on as listenS. It replaces a listenS inherited from Price, even when it
   * is undefined.
   */
  listen_s?: number | null;
  exports?: boolean;
  native?: readonly string[];
  fcOnly?: readonly string[];
  /**
   * Goes into the folder row as a sentence of its own, between the project and the movie. It is
   * not used when the edit opens in the studio.
   */
  resolveLine?: string | null;
  toEditor?: boolean;
  editorOnly?: boolean;
  /** A movie was asked for, too. */
  movie?: boolean;
  exportYours?: boolean;
  stills?: boolean;
}

/**
 * The number after each text is its rank, and sheet shortens the lowest first when the card passes
 * MAX_CARD. The order of loss is what can't be done yet (1), the description (2), the Final
 * Cut-only list (3), sound (4), music, colour and B-roll (5), skin and the editor's own features
 * (6), then the place (7). The logo, time and cost have no rank, so that step leaves them whole.
 * Changing a rank changes which facts the user loses on a full card.
 */
export function planCard(plan: PlanCardInput): LaneCard {
  const { skinCheckOff = false, pc = false } = plan;
  const editor = cleanName(plan.editorLabel, 30) || DEFAULT_EDITOR;
  // The test is on the cleaned label and must match exactly. Any other editor gets the Final Cut
  // wording, and an empty list gives null, which drops the phrase.
  const own = editor === "Premiere Pro" ? premiereOwnText(plan.native) : nativeText(plan.native);
  const description = cleanName(plan.description, 200);
  return sheet(
    "plan",
    {
      title: `Edit “${cleanName(plan.name) || "your recording"}”?`,
      subline: factsLine(plan),
      rows: [
        { icon: "cut", bits: [bit(capitalised(description) || "The edit you asked for", 2, 60)] },
        {
          icon: "eye",
          bits: [
            bit(soundWords(plan.sound), 4, 40),
            bit(musicWords(plan.music), 5, 30),
            bit(colourWords(plan.colour), 5, 30),
            bit(plan.logo && "Your logo goes in"),
          ],
        },
        {
          icon: "eye",
          bits: [
            bit(skinWords(plan.skin, { checkOff: skinCheckOff, pc }), 6, 40),
            bit(brollWords(plan.broll), 5, 40),
          ],
        },
        { icon: "folder", bits: [bit(placeWords(plan, editor), 7, 60), bit(own, 6, 40)] },
        notYetRow(plan.blocked, 1, 80),
        {
          icon: "dot",
          bits: [
            listBit(
              (plan.fcOnly ?? []).map((name) => cleanName(name, 60)),
              (list) => `Only Final Cut Pro does: ${list}`,
              3,
              { first: 4 },
            ),
          ],
        },
        ...priceRows({ ...plan, listenS: plan.listen_s }),
      ],
    },
    { stills: plan.stills === true },
  );
}

/** "12:30 · 1920 × 1080 · 25 fps · voice from “lav.wav”" */
function factsLine(plan: PlanCardInput): string {
  // Width and height show only as a pair, and each missing fact falls out before the join, so no
  // stray dots are left between the rest.
  const { duration_s, width, height, rate, companion, cameraOnly } = plan;
  // An empty name hides the voice phrase altogether, so cameraOnly has no effect without a
  // companion.
  const sound = cleanName(companion, 40);
  return [
    clockText(duration_s),
    isPositiveCount(width) && isPositiveCount(height) && `${width} × ${height}`,
    rateText(rate),
    sound && (cameraOnly ? `the camera’s sound, not “${sound}”` : `voice from “${sound}”`),
  ]
    .filter(Boolean)
    .join(" · ");
}

function placeWords(plan: PlanCardInput, editor: string): string {
  const { toEditor, editorOnly, movie, exports, exportYours, asksFirst, importBy } = plan;
  const project = movieName(plan.project);
  const library = cleanName(plan.library, 40);
  const finish = cleanName(plan.resolveLine, 200);
  // The studio route returns here, so the project, library, import and export fields have no
  // effect on it. Only movie and editorOnly change its wording.
  if (toEditor) {
    const place = `Opens in the ${STUDIO}${movie ? ", where you export the movie" : ""}`;
    return editorOnly ? place : `${place}. ${DEFAULT_EDITOR} can take it later`;
  }
  const made = project ? `Makes the project “${project}”` : "Makes a project file";
  // A library name takes the place of the editor's name, so the two are not shown together.
  const into = library ? ` in your ${library} library` : ` for ${editor}`;
  const asks = asksFirst || importBy ? "; I ask before it goes in" : "";
  // exports wins when both flags are set. With neither, the value is falsy and the filter below
  // removes it.
  const movieWords = exports
    ? "Then the movie, on a card of its own"
    : exportYours && "Exporting the movie is up to you";
  return [`${made}${into}${asks}`, finish, movieWords].filter(Boolean).join(". ");
}

/**
 * Shared by the plan, batch and revision cards, each with its own rank. With nothing blocked,
 * listBit gives null and sheet leaves the row out. A missing or zero first leaves listBit's own
 * default, which starts with every item shown.
 */
export function notYetRow(blocked: unknown, rank: number, whyMax: number, first?: number): Row {
  const items = blockedWords(blocked, whyMax);
  const say = (list: string) => `Not yet: ${list}`;
  return {
    icon: "asks",
    bits: [listBit(items, say, rank, { separator: "; ", ...(first && { first }) })],
  };
}

/** Never cut. */
export function priceRows(price: Price & { eta_s?: unknown }): Row[] {
  // Without a rank these bits are skipped by sheet's shrinking loop. costText gives words even for
  // an unknown price, so the cost row stays, while an empty time drops the clock row.
  return [
    { icon: "clock", bits: [bit(capitalised(minutesText(price.eta_s)))] },
    { icon: "gauge", bits: [bit(costText(price))] },
  ];
}

/** How many recordings one request takes. */
export const MAX_RECORDINGS = 20;

export interface BatchCardInput extends Price {
  names?: readonly string[];
  /** Recordings that couldn't be read. */
  failed?: readonly string[];
  /** Recordings beyond the most that one request takes. */
  tooMany?: readonly string[];
  editorLabel?: string;
  description?: string | null;
  /** Only when every recording has the same. */
  skin?: string | null;
  skinCheckOff?: boolean;
  pc?: boolean;
  blocked?: unknown;
  eta_s?: number | null;
  stills?: boolean;
}

/**
 * Names that clean to nothing are removed here, so they count neither in the batch title nor in
 * the batch number.
 */
const cleanNames = (names: readonly string[] = []): string[] =>
  names.map((name) => cleanName(name, 40)).filter(Boolean);

/**
 * One card covers several recordings. The ranks differ from planCard: the description goes first
 * (1), then the names (2), then skin, failed and surplus recordings (3), and what can't be done
 * yet goes last (5).
 */
export function batchCard(batch: BatchCardInput): LaneCard {
  const names = cleanNames(batch.names);
  const failed = cleanNames(batch.failed);
  const tooMany = cleanNames(batch.tooMany);
  const editor = cleanName(batch.editorLabel, 30) || DEFAULT_EDITOR;
  // Counts the cleaned names, the same number that sheet receives as batch. With none left, the
  // title says “your recordings” instead and batch is 0.
  const count = `these ${names.length} ${names.length === 1 ? "recording" : "recordings"}`;
  const they = failed.length === 1 ? "it" : "they";
  const { skinCheckOff = false, pc = false } = batch;
  const skin = skinWords(batch.skin, { checkOff: skinCheckOff, pc });
  return sheet(
    "plan",
    {
      title: `Edit ${names.length > 0 ? count : "your recordings"}?`,
      subline: `One approval for all: the same edit, one project each, in ${editor}`,
      rows: [
        {
          icon: "cut",
          bits: [
            bit(
              capitalised(shortened(cleanName(batch.description, 400), 160)) ||
                "The edit you asked for",
              1,
              24,
            ),
          ],
        },
        { icon: "eye", bits: [bit(skin && shortened(skin, 300), 3, 60)] },
        { icon: "folder", bits: [listBit(names, (list) => list, 2, { first: 4 })] },
        {
          icon: "dot",
          bits: [
            listBit(failed, (list) => `Left out, because ${they} couldn’t be read: ${list}`, 3, {
              first: 3,
            }),
          ],
        },
        {
          icon: "dot",
          bits: [
            listBit(
              tooMany,
              (list) => `Left out, because ${MAX_RECORDINGS} is the most at once: ${list}`,
              3,
              {
                first: 3,
              },
            ),
          ],
        },
        notYetRow(batch.blocked, 5, 80),
        ...priceRows({
          credits: batch.credits,
          engine: batch.engine,
          listenS: batch.listenS,
          eta_s: batch.eta_s,
        }),
      ],
    },
    { stills: batch.stills === true, batch: names.length },
  );
}

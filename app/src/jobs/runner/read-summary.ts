/**
 * NAME     read-summary: checks what the engine says of a job
 * PURPOSE  The engine is outside this computer. Whoever asks the job runner gets only what has the form it should have.
 * NOTES    A field of another form counts as not said.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import type {
  JobSummary,
  PlanNotes,
  SkipReason,
  Stage,
  Storyboard,
  StoryPrice,
  StoryTile,
} from "#main/shared/video-wire.ts";

/** A film's storyboard, as far as the engine has said it. */
export type Board = Pick<Storyboard, "hash"> & Partial<Storyboard>;

/**
 * Makes each field optional but takes undefined out of its type, so a field is either there with a
 * value or not there.
 */
type Kept<Of> = { [Field in keyof Of]?: Exclude<Of[Field], undefined> };
/**
 * The nested parts are replaced by looser forms, because the engine may have said only some of
 * their fields.
 */
export type Summary = Kept<Omit<JobSummary, "price" | "organise" | "story" | "storyboard">> & {
  price?: Kept<StoryPrice>;
  organise?: Kept<NonNullable<JobSummary["organise"]>>;
  story?: Kept<NonNullable<JobSummary["story"]>>;
  storyboard?: Board;
};

/** Returns undefined for a value of another form. */
type Reader<Value> = (given: unknown) => Value | undefined;
/**
 * The `-?` asks for a reader even where the field is optional, so a field added to the wire type
 * doesn't compile until someone decides how to read it.
 */
type Readers<Of> = { readonly [Field in keyof Of]-?: Reader<Exclude<Of[Field], undefined>> };

const MAX_TEXT = 300;
const MAX_FAILURES = 10;

/**
 * Long text is cut to the limit, not refused.
 */
const text = (given: unknown) => (typeof given === "string" ? given.slice(0, MAX_TEXT) : undefined);
/**
 * Doesn't return undefined, so a field read with it is present in the result even when the engine
 * left it out. `numberOrZero` does the same for numbers.
 */
const textOrNone = (given: unknown) => text(given) ?? "";
const number = (given: unknown) => (isNumber(given) ? given : undefined);
const numberOrZero = (given: unknown) => number(given) ?? 0;
const flag = (given: unknown) => (typeof given === "boolean" ? given : undefined);

const oneOf =
  <Word extends string>(...words: readonly Word[]): Reader<Word> =>
  (given) =>
    words.find((word) => word === given);

/** Keeps the entries that have the right form. */
const listOf =
  <Item>(read: Reader<Item>): Reader<Item[]> =>
  (given) =>
    Array.isArray(given)
      ? given.map((item: unknown) => read(item)).filter((item) => item !== undefined)
      : undefined;

const mapOf =
  <Value>(read: Reader<Value>): Reader<Record<string, Value>> =>
  (given) => {
    if (!isRecord(given)) return undefined;
    // Reads each value by itself: with `number`, `{ dark: 2, shaky: "x" }` becomes `{ dark: 2 }`.
    // The keys are kept as they came.
    const entries = Object.entries(given).map(([key, value]) => [key, read(value)] as const);
    return Object.fromEntries(
      entries.filter((entry): entry is [string, Value] => entry[1] !== undefined),
    );
  };

/** Keeps the fields that have the right form. */
function partOf<Of extends object>(readers: Readers<Of>): Reader<Kept<Of>> {
  return (given) => {
    if (!isRecord(given)) return undefined;
    const kept: Kept<Of> = {};
    // Goes through the readers and not through what was given, so a field that has no reader
    // doesn't get into the result.
    for (const field in readers) {
      const value = readers[field](given[field]);
      // An undefined value must not be stored: `allOf` tests with `in`, and a key that held
      // undefined would count as present.
      if (value !== undefined) kept[field] = value;
    }
    return kept;
  };
}

/** Without one of the fields in `needed`, nothing of it counts. */
function allOf<Of extends object>(
  readers: Readers<Of>,
  ...needed: readonly (keyof Of & string)[]
): Reader<Of> {
  const read = partOf(readers);
  // Fields outside `needed` may be missing at run time although the type claims the whole, so
  // `needed` has to name each required field whose reader can return undefined.
  const isWhole = (part: Kept<Of>): part is Kept<Of> & Of => needed.every((key) => key in part);
  return (given) => {
    const part = read(given);
    return part && isWhole(part) ? part : undefined;
  };
}

/**
 * Counts by reason. The reasons aren't checked against the known words here, unlike those in the
 * storyboard's own `skipped` list.
 */
const skipped = mapOf(number);
const skipReason = oneOf<SkipReason>(
  "shaky",
  "blurry",
  "dark",
  "clipped",
  "obstruction",
  "handling",
  "duplicate",
  "too-short",
  "protected",
  "unreadable",
);
/**
 * Needs no field, since both readers fall back to empty text: `{}` gives an entry with two empty
 * texts, and a value that isn't a record is dropped.
 */
const blocked = allOf<{ ask: string; why: string }>({ ask: textOrNone, why: textOrNone });

/**
 * A stage without an id or a known status is dropped from the list, while missing attempts or cost
 * count as zero.
 */
const stage = allOf<Stage>(
  {
    id: text,
    status: oneOf("pending", "running", "waiting", "done", "skipped", "failed"),
    attempts: numberOrZero,
    cost: numberOrZero,
    error: text,
    role: text,
    label: text,
  },
  "id",
  "status",
);

const price = partOf<StoryPrice>({
  hash: text,
  credits: number,
  eta_s: number,
  clips: number,
  raw_s: number,
  cameras: number,
  skipped,
  sheets: number,
  stt_s: number,
  unknown_encodings: listOf(text),
  songs: number,
  no_vision: flag,
});

/**
 * The three numbers count together or not at all; one bad number makes the whole footage unsaid.
 */
const footage = allOf<Storyboard["footage"]>(
  { used_s: number, raw_s: number, ratio: number },
  "used_s",
  "raw_s",
  "ratio",
);

const tile = allOf<StoryTile>(
  {
    slot: text,
    shot: text,
    clip: text,
    stage: text,
    secs: number,
    reason: text,
    must_have: flag,
    alternates: listOf(text),
  },
  "slot",
  "shot",
);

/**
 * Only the hash is required. A malformed row, quote or camera drops out by itself and the rest of
 * the board stays.
 */
const readBoard = allOf<Board>(
  {
    hash: text,
    rows: listOf(
      allOf({ chapter: textOrNone, title: text, tiles: (given) => listOf(tile)(given) ?? [] }),
    ),
    logline: text,
    label: text,
    curve: listOf(allOf({ event: text, valence: number }, "event", "valence")),
    clock: allOf<Storyboard["clock"]>(
      {
        kind: oneOf("song", "loops", "phrase"),
        length_s: numberOrZero,
        bpm: number,
        bars: number,
        sections: listOf(allOf({ label: textOrNone, s: number, e: number }, "s", "e")),
      },
      "kind",
    ),
    quotes: mapOf(allOf({ text }, "text")),
    footage,
    cameras: listOf(allOf({ id: text, model: textOrNone, encoding: textOrNone }, "id")),
    blocked: listOf(blocked),
    skipped: listOf(
      (given) =>
        allOf({ shot: text, why: textOrNone }, "shot")(given) ??
        allOf({ reason: skipReason, count: number }, "reason", "count")(given),
    ),
    change: allOf({ credits: number }, "credits"),
    candidates: listOf(allOf({ id: text, total: numberOrZero }, "id")),
    plan: text,
    songs: listOf(text),
    music: allOf({ ref: text }, "ref"),
    settings: allOf({ target_s: numberOrZero, aspect: textOrNone, look: textOrNone }),
    thumbs: mapOf((given) => {
      // Entries that aren't text are removed before the pair is taken, and further ones are
      // ignored. `["a", "b", "c"]` gives a and b, while `["a"]` is dropped.
      const [sheet, shot] = listOf(text)(given) ?? [];
      return sheet !== undefined && shot !== undefined ? [sheet, shot] : undefined;
    }),
  },
  "hash",
);

/**
 * The outermost reader requires nothing, so one malformed part doesn't cost the rest of the
 * summary.
 */
const read = partOf<Summary>({
  kind: oneOf("video-edit", "video-story", "video-organise"),
  title: text,
  stages: listOf(stage),
  done: number,
  eta: allOf({ p50_s: number }, "p50_s"),
  spent: number,
  budget: number,
  review: allOf({
    // Cut after filtering, so malformed entries don't use up the ten places. A value that isn't a
    // list counts as no failures.
    failures: (given) =>
      (listOf(allOf({ stage: textOrNone, why: textOrNone }))(given) ?? []).slice(0, MAX_FAILURES),
    // Only a literal true is a pass; a missing verdict or the text "true" reads as false.
    pass: (given) => given === true,
  }),
  revision: allOf<NonNullable<JobSummary["revision"]>>(
    {
      status: oneOf("mapping", "priced", "failed", "blocked"),
      error: text,
      blocked: listOf(blocked),
    },
    "status",
  ),
  open: text,
  project: text,
  importable: flag,
  notes: partOf<PlanNotes>({
    sound: text,
    music: text,
    skin: text,
    colour: text,
    logo: text,
    broll: text,
    font: text,
  }),
  blocked: listOf(allOf({ ask: textOrNone, why: textOrNone, kind: textOrNone })),
  organise: partOf({
    event: listOf(text),
    clips: number,
    raw_s: number,
    cameras: number,
    skipped,
  }),
  story: partOf({
    file: text,
    projects: mapOf(text),
    revision: number,
    event: text,
    footage,
  }),
  price,
  questions: listOf(allOf<{ kind: string; camera?: string }>({ kind: text, camera: text }, "kind")),
  storyboard: readBoard,
});

/**
 * Anything that isn't a record gives an empty summary, so callers can read fields without checking
 * for undefined.
 */
export const readSummary = (given: unknown): Summary => read(given) ?? {};

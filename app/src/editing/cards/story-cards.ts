/**
 * NAME     story-cards: a pile of clips, read, sorted and made into a film
 */
import { isNumber, isPositiveCount } from "#main/shared/values.ts";
import { counted } from "#page/lib/video-lane/text.ts";
import { blockedWords } from "./plan-words.ts";
import { amountText, costText } from "./price.ts";
import { bit, type LaneCard, listBit, MAX_ROWS, type Row, sheet } from "./sheet.ts";
import { capitalised, cleanName, clockText, curl, listed, minutesText } from "./text.ts";

type Text = string | null | undefined;
type Num = number | null | undefined;

/**
 * Gives an empty text for zero or a missing number, so that dotted or a fallback after || can take
 * over.
 */
const countedOver0 = (value: Num, one: string): string =>
  isPositiveCount(value) ? counted(value, one) : "";
/**
 * Empty, null and false pieces are dropped before the join, so callers can pass a condition in
 * place and no separator is left dangling.
 */
const dotted = (pieces: readonly (string | null | false)[]): string =>
  pieces.filter(Boolean).join(" · ");

// ---- The read

const SKIP_WORDS: ReadonlyMap<string, string> = new Map([
  ["shaky", "shaky"],
  ["blurry", "blurry"],
  ["dark", "dark"],
  ["clipped", "blown out"],
  ["obstruction", "covered"],
  ["handling", "handling"],
  ["duplicate", "copies"],
  ["too-short", "too short"],
  ["protected", "protected"],
  ["unreadable", "unreadable"],
]);

/** "38 parts skipped (shaky 21, blurry 9, copies 8)" */
export function skippedText(
  skipped: Readonly<Record<string, number>> | null | undefined,
): string | null {
  // Turns the counts into words, drops what can't be told, and sorts by count. The sort is stable,
  // so equal counts keep the order of the input.
  const kept = Object.entries(skipped ?? {})
    .flatMap(([reason, count]) => {
      // A reason without an entry in SKIP_WORDS is left out altogether, from the total as well as
      // from the list. A new reason needs an entry there before it is counted.
      const words = SKIP_WORDS.get(reason);
      return words && isPositiveCount(count) ? [{ words, count }] : [];
    })
    .toSorted((a, b) => b.count - a.count);
  if (kept.length === 0) return null;
  // Summed before the list is cut to four, so the total can be higher than the named counts add up
  // to.
  const total = kept.reduce((sum, { count }) => sum + count, 0);
  const most = kept.slice(0, 4).map(({ words, count }) => `${words} ${count}`);
  return `${counted(total, "part")} skipped (${most.join(", ")})`;
}

/**
 * Builds the progress line from whatever numbers are there so far; a missing one shortens the line
 * and never puts a gap in it.
 */
export function readingLine(read: { done?: Num; total?: Num; cameras?: Num; eta_s?: Num }): string {
  const total = isPositiveCount(read.total) ? read.total : 0;
  // Held to the total, so the line can't claim more clips than there are. With no total this is 0
  // as well: done 5 without a total reads "Reading 0 clips".
  const done = isPositiveCount(read.done) ? Math.min(read.done, total) : 0;
  const left = minutesText(read.eta_s);
  return dotted([
    `Reading ${done > 0 ? `${done.toLocaleString("en-US")} of ` : ""}${counted(total, "clip")} on your Mac`,
    countedOver0(read.cameras, "camera"),
    left && `${left} left`,
    "nothing leaves your Mac",
  ]);
}

/**
 * Without a usable count the title falls back to plain "clips" and not to "0 clips".
 */
export function carryOnReadCard({ clips }: { clips?: Num }): LaneCard {
  return sheet("carry-on", {
    title: `Carry on reading your ${countedOver0(clips, "clip") || "clips"}?`,
    subline: "What I read so far is kept.",
  });
}

// ---- The sorted event

export function organiseCard(pile: {
  event?: Text;
  clips?: Num;
  raw_s?: Num;
  cameras?: Num;
  skipped?: Readonly<Record<string, number>>;
  library?: Text;
}): LaneCard {
  const library = cleanName(pile.library, 40);
  // Null when nothing was skipped. The row below then hands that null on to bit and has no text to
  // show.
  const skipped = skippedText(pile.skipped);
  return sheet("organise", {
    title: `Add your sorted clips as “${cleanName(pile.event, 80) || "the new event"}”?`,
    subline: dotted([
      counted(isPositiveCount(pile.clips) ? pile.clips : 0, "clip"),
      clockText(pile.raw_s),
      countedOver0(pile.cameras, "camera"),
    ]),
    rows: [
      { icon: "cut", bits: [bit(skipped && `${capitalised(skipped)}, marked, never deleted`)] },
      {
        icon: "folder",
        bits: [bit(`They go into ${library ? `your ${library} library` : "Final Cut Pro"}`)],
      },
      { icon: "shield", bits: [bit("Nothing you have is changed")] },
    ],
  });
}

/** Offered once, while the film is made. */
export function earlyOrganiseCard(film: { event?: Text; eta_s?: Num; library?: Text }): LaneCard {
  const library = cleanName(film.library, 40);
  // An empty text when there is no estimate, which makes the subline say "later". An estimate of
  // 180 seconds gives "in about 3 min".
  const time = minutesText(film.eta_s);
  return sheet("organise", {
    title: `Add the sorted clips as “${cleanName(film.event, 80) || "the new event"}” now?`,
    subline: `${library ? `They go into your ${library} library. ` : ""}The film follows ${time ? `in ${time}` : "later"}.`,
  });
}

// ---- The film's price

const MON = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];
/**
 * Milliseconds in a day, the unit in which Date.parse results differ.
 */
const DAY_MS = 86_400_000;

/** "12-16 Sep" */
export function daysText(from: Text, to: Text): string | null {
  const start = Date.parse(from ?? "");
  const end = Date.parse(to ?? "");
  // Without a readable start there is nothing to tell, whatever the end is.
  if (Number.isNaN(start)) return null;
  // Reads the date in UTC, because a plain "2026-09-12" parses as midnight UTC. Local getters
  // would show 11 Sep to anyone west of Greenwich.
  const day = (at: number) => {
    const date = new Date(at);
    return { number: date.getUTCDate(), month: MON[date.getUTCMonth()] ?? "" };
  };
  const first = day(start);
  const whole = `${first.number} ${first.month}`;
  // Written as a negated >= so that an unreadable end, where the difference is NaN, lands here
  // too, along with an end before the start. From 08:00 to 19:00 is 11 hours, under the 12 that a
  // range needs.
  if (!(end - start >= DAY_MS / 2)) return whole;
  const last = day(end);
  // The month is told once when both ends share it, as in "12-16 Sep"; otherwise the first day
  // keeps its own, as in "30 Aug-2 Sep".
  return `${first.month === last.month ? first.number : whole}-${last.number} ${last.month}`;
}

/**
 * What is known of the film before it is made. Every field may be missing, and storyPriceCard then
 * leaves out its words or uses a general phrase. Fields ending in _s are seconds.
 */
export interface StoryPriceInput {
  name?: Text;
  clips?: Num;
  raw_s?: Num;
  cameras?: Num;
  from?: Text;
  to?: Text;
  skipped?: Readonly<Record<string, number>>;
  /** Contact sheets that the read made. */
  sheets?: Num;
  /** Seconds of speech to hear. */
  stt_s?: Num;
  credits?: Num;
  engine?: Text;
  eta_s?: Num;
  /**
   * Open questions in order of weight for the card, since those after the third are not shown.
   */
  needs?: readonly string[];
  /**
   * True means that the pictures are not used, even when there are contact sheets.
   */
  no_vision?: boolean;
}

/**
 * Works out first what the film will use (pictures, speech) and how many rows are taken, then
 * builds the card from that. The same flags drive both the promise in the first row and the list
 * of what leaves the Mac, so the two can't disagree.
 */
export function storyPriceCard(film: StoryPriceInput): LaneCard {
  const name = cleanName(film.name);
  const seesPictures = isPositiveCount(film.sheets) && film.no_vision !== true;
  const hasSpeech = isNumber(film.stt_s) && film.stt_s > 0;
  const skipped = skippedText(film.skipped);
  const time = minutesText(film.eta_s);
  // The cut to three comes before the blanks are filtered out, so a blank among the first three is
  // not replaced by a fourth question.
  const questions = (film.needs ?? [])
    .slice(0, 3)
    .map((need) => curl(cleanName(need, 140)))
    .filter(Boolean);
  // Counts the rows other than questions: three that are there for any film (eye, gauge and
  // shield), and one each for skipped parts and the time. Adding or removing a row below means
  // changing this sum.
  const fixed = 3 + (skipped ? 1 : 0) + (time ? 1 : 0);
  const apart = fixed + questions.length <= MAX_ROWS;
  // Names what is sent, for the row about privacy. Anything further that leaves the Mac has to be
  // added here, or that row would no longer be true.
  const sent = [
    "details of your clips",
    ...(seesPictures ? ["some stills from them"] : []),
    ...(hasSpeech ? ["the speech"] : []),
  ];
  // When separate rows would go past MAX_ROWS, the questions share one row, joined by semicolons,
  // so that they don't push out the price or privacy row.
  const asks: Row[] = (apart ? questions : [questions.join("; ")]).map((question) => ({
    icon: "asks",
    bits: [bit(question)],
  }));
  return sheet(
    "story-price",
    {
      title: isPositiveCount(film.clips)
        ? `Make a film from these ${counted(film.clips, "clip")}?`
        : "Make a film from your clips?",
      subline: dotted([
        name && `“${name}”`,
        clockText(film.raw_s),
        countedOver0(film.cameras, "camera"),
        daysText(film.from, film.to),
      ]),
      rows: [
        {
          icon: "eye",
          bits: [
            bit(
              seesPictures
                ? "I watch your clips to find the story"
                : "I find the story from when and where you filmed, the sound and what’s said, without the pictures",
              1,
              40,
            ),
          ],
        },
        { icon: "cut", bits: [bit(skipped && capitalised(skipped), 2, 24)] },
        ...asks,
        { icon: "clock", bits: [bit(capitalised(time))] },
        {
          icon: "gauge",
          bits: [
            bit(costText({ credits: film.credits, engine: film.engine, listenS: film.stt_s })),
          ],
        },
        {
          icon: "shield",
          bits: [
            bit(`Your video files stay on your Mac; ${listed(sent)} go to Ottervale’s service`),
          ],
        },
      ],
    },
    { stills: seesPictures },
  );
}

// ---- The storyboard

export interface StoryboardInput {
  name?: Text;
  logline?: Text;
  label?: Text;
  chapters?: Num;
  shots?: Num;
  length_s?: Num;
  /**
   * "song" and "loops" have words of their own in soundOf; anything else counts as natural sound.
   */
  clock?: { kind?: Text } | null;
  footage?: { used_s?: Num; raw_s?: Num; ratio?: Num } | null;
  /**
   * Unknown in type because blockedWords turns it into words.
   */
  blocked?: unknown;
  /**
   * Set when the storyboard was changed; without credits in it the card shows no price.
   */
  change?: { credits?: Num } | null;
  engine?: Text;
  /** The clips gave a further storyline. */
  hasAnother?: boolean;
}

/**
 * Collects the facts that are known, lets sheet build the card and its actions, and then takes
 * away the one action that this storyboard may not offer.
 */
export function storyboardCard(board: StoryboardInput): LaneCard {
  const name = cleanName(board.name);
  const label = cleanName(board.label, 80);
  const logline = cleanName(board.logline, 140);
  const length = clockText(board.length_s);
  const { chapters, change } = board;
  // A single chapter is not worth telling, so chapters count from two. The last piece is there for
  // any film, which keeps this row from being empty.
  const shape = [
    isPositiveCount(chapters) && chapters > 1 && counted(chapters, "chapter"),
    countedOver0(board.shots, "shot"),
    length && `${length} long`,
    soundOf(board.clock?.kind),
  ].filter(Boolean);
  const credits = change?.credits;
  // Zero passes on purpose, since a free change should say so. A missing or negative amount gives
  // no row.
  const price =
    isNumber(credits) && credits >= 0
      ? `This change needs about ${amountText(credits)}${board.engine === "dev" ? " (development build, no charge)" : ""}`
      : null;
  const card = sheet("storyboard", {
    title: name ? `Make the film from “${name}”?` : "Make this film?",
    subline: label || (logline && `“${logline}”`),
    rows: [
      { icon: "cut", bits: [bit(capitalised(shape.join(", ")))] },
      { icon: "eye", bits: [bit(footageWords(board.footage))] },
      {
        icon: "asks",
        bits: [
          listBit(blockedWords(board.blocked, 80), (list) => `Not possible: ${list}`, 1, {
            separator: "; ",
            first: 2,
          }),
        ],
      },
      { icon: "gauge", bits: [bit(price)] },
    ],
  });
  // sheet hands out the actions by the kind of card and knows nothing of further storylines, so
  // the offer of another one is removed here unless the clips gave one.
  const actions = card.actions.filter(({ id }) => board.hasAnother || id !== "video-story-another");
  return { ...card, actions };
}

/** Names the music, but never its tempo. */
function soundOf(kind: Text): string {
  // A missing or unknown kind falls through to natural sound, so a board without a clock still
  // gets a phrase.
  if (kind === "song") return "cut to your song";
  return kind === "loops" ? "cut to a music bed" : "cut to its natural sound";
}

/**
 * Gives one sentence or nothing: both times must be tellable and the ratio above 1, as a film that
 * uses all its footage has nothing to compare. The ratio is taken as given, not worked out from
 * the times: 95 s of 5700 s comes with 60 and reads "(1:60)".
 */
function footageWords(footage: StoryboardInput["footage"]): string | null {
  const used = clockText(footage?.used_s);
  const raw = clockText(footage?.raw_s);
  const ratio = footage?.ratio;
  if (!used || !raw || !isNumber(ratio) || ratio <= 1) return null;
  return `Uses ${used} of your ${raw} of footage (1:${Math.round(ratio)})`;
}

// ---- Questions and the handover

export interface StoryQuestion {
  kind: "camera-clock" | "encoding" | "copy" | "music";
  text: string;
}

export function storyQuestions(film: {
  /** Cameras whose clock nothing fixed. */
  clocks?: readonly string[];
  /** Cameras whose way of recording colour is unknown. */
  encodings?: readonly string[];
  card?: { name?: Text; bytes?: Num } | null;
  music?: boolean;
}): StoryQuestion[] {
  // Two cameras per kind at most, so that one kind can't fill all three places. The default covers
  // a missing list.
  const named = (cameras: readonly string[] = []) =>
    cameras.slice(0, 2).map((camera) => cleanName(camera, 30));
  const bytes = film.card?.bytes;
  // The order is the priority, because the cut at the end keeps the first three. Clocks come
  // first, then colour, the card and the music.
  const questions: StoryQuestion[] = [
    ...named(film.clocks).map((camera) => ({
      kind: "camera-clock" as const,
      text: `What time zone was the ${camera} set to? Its clock doesn't match the others`,
    })),
    ...named(film.encodings).map((camera) => ({
      kind: "encoding" as const,
      text: `How was the ${camera} set to record colour (log, HDR or standard)? Or add its maker's LUT`,
    })),
  ];
  if (isNumber(bytes) && bytes > 0) {
    // Dividing by 1e8 before rounding and by 10 after it keeps one decimal: 12.34e9 bytes become
    // 123.4, then 123, then 12.3 GB.
    const size = Math.round(bytes / 1e8) / 10;
    questions.push({
      kind: "copy",
      text: `Copy the clips off “${cleanName(film.card?.name, 40)}” (${size} GB) first, so the film keeps working after the card is out?`,
    });
  }
  if (film.music) {
    questions.push({
      kind: "music",
      text: "Use a song of yours? Only a song you own or license; otherwise I'll use a music bed or the natural sound",
    });
  }
  // Two clock and two colour questions already go past the limit, so the card and music are then
  // not asked about.
  return questions.slice(0, 3);
}

export function storyHandover(film: {
  imported?: boolean;
  editorLabel?: Text;
  library?: Text;
  folder?: Text;
  projects?: readonly string[];
  footage?: { used_s?: Num; raw_s?: Num } | null;
}): string {
  const library = cleanName(film.library, 40);
  // Used only when the film was imported; otherwise the sentence names a folder.
  const editor = cleanName(film.editorLabel, 30) || "Final Cut Pro";
  const where = film.imported
    ? `${editor}${library ? ` (${library})` : ""}`
    : `the ${cleanName(film.folder, 40) || "results"} folder`;
  // The first project is named and the others are only counted: two projects give "“Oslo” and 1
  // more cut". If the first has no usable name, the count is left out with it.
  const [first, ...others] = (film.projects ?? []).map((name) => cleanName(name, 80));
  const more = others.length > 0 ? ` and ${counted(others.length, "more cut")}` : "";
  const used = film.footage?.used_s;
  // Both times must be numbers, and the used one above zero, or the sentence about footage is left
  // out whole.
  const footage =
    isNumber(used) && used > 0 && isNumber(film.footage?.raw_s)
      ? ` It uses ${clockText(used)} of your ${clockText(film.footage.raw_s)} of footage.`
      : "";
  return `Your film is in ${where}${first ? `: “${first}”${more}` : ""}.${footage}`;
}

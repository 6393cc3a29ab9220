/**
 * NAME     tiles: the Usage page's credits meter and day strip
 * PURPOSE  Shows at a glance how much is left and how far the month has run.
 * SCOPE    bentoOf computes the figures; bentoBlock and tile draw them.
 */
import { make } from "../../dom/make.ts";
import { creditsOf, fieldsOf, type Credits } from "./credits.ts";
import { DAY_MS, dateOf, dayNumber, shortDate, type DisplayOptions } from "./dates.ts";

/**
 * Delay added per day cell: the first starts at 0 ms and the thirtieth at 290 ms.
 */
const STAGGER_MS = 10;

/**
 * The text of one tile. The aria line labels the tile's drawing, which has the img role and so is
 * announced by that label.
 */
interface Figures {
  kick: string;
  fig: string;
  sub: string;
  aria: string;
}
/**
 * Both used and at are fractions of the limit from 0 to 1, so the bar and its ticks share one
 * scale.
 */
interface CreditsTile extends Figures {
  ruler: { used: number; ticks: { at: number; label: string }[] };
  today: string;
  areas: string;
}
interface MonthTile extends Figures {
  days: ("gone" | "today" | "ahead")[];
}
export interface Tiles {
  credits: CreditsTile | null;
  month: MonthTile | null;
}

/**
 * Each tile stands alone: a snapshot with a valid period but no credits still gives the month
 * tile, and the reverse holds too. Null comes back only when the snapshot is not an object.
 */
export function bentoOf(snapshot: unknown, options: DisplayOptions = {}): Tiles | null {
  if (typeof snapshot !== "object" || snapshot === null) return null;
  const credits = creditsOf(snapshot);
  return {
    credits: credits && creditsTile(credits, options),
    month: monthTile(fieldsOf(snapshot), credits !== null, options),
  };
}

function creditsTile(
  { limit, shown, left, day, by }: Credits,
  options: DisplayOptions,
): CreditsTile {
  const count = (value: number) => value.toLocaleString(options.locale);
  // Quarter marks are kept only where they fall on a whole credit. A limit of 100 has ticks at 0,
  // 25, 50, 75 and 100, while a limit of 50 loses 12.5 and 37.5.
  const ticks = [0, 0.25, 0.5, 0.75, 1].filter((at) => Number.isInteger(at * limit));
  // The division below relies on creditsOf, which returns null for a limit of 0. The bar stops at
  // full, but the text does not: 120 used of 100 still reads 120.
  return {
    kick: `${count(shown)} of ${count(limit)} used`,
    fig: count(left),
    sub: "left this month",
    ruler: {
      used: Math.min(1, shown / limit),
      ticks: ticks.map((at) => ({ at, label: count(at * limit) })),
    },
    aria: `${count(shown)} of ${count(limit)} credits used`,
    today: day ? `Today: ${count(day.used)} of ${count(day.limit)}` : "",
    areas: by?.map((area) => `${area.label}\u00A0${count(area.count)}`).join(" · ") ?? "",
  };
}

function monthTile(
  snapshot: Record<string, unknown>,
  hasCredits: boolean,
  options: DisplayOptions,
): MonthTile | null {
  const period = fieldsOf(snapshot["period"]);
  const start = dateOf(period["start"]);
  const end = dateOf(period["end"]);
  // An empty or reversed period has no days to draw, so there is no tile.
  if (!start || !end || end <= start) return null;
  // Rounding absorbs the hour that daylight saving adds or removes: 30 days and 1 hour still give
  // 30.
  const length = Math.max(1, Math.round((end.getTime() - start.getTime()) / DAY_MS));
  const elapsed = dayNumber(dateOf(options.now) ?? new Date(), options) - dayNumber(start, options);
  // The start date itself is day 1. The clamp keeps the figure inside the strip when now lies
  // before the start or after the end.
  const today = Math.min(length, Math.max(1, elapsed + 1));
  const reset = shortDate(dateOf(snapshot["resets_at"]) ?? end, options);
  return {
    kick: `resets ${reset}`,
    fig: `Day ${today}`,
    sub: `of ${length}. ${hasCredits ? "Credits refill" : "Usage resets"} on ${reset}.`,
    days: Array.from({ length }, (_, index) => {
      // The index counts from 0 and today from 1. With today at 3, indexes 0 and 1 are gone, 2 is
      // today and the rest are ahead.
      if (index + 1 === today) return "today";
      return index < today ? "gone" : "ahead";
    }),
    aria: `Day ${today} of ${length}`,
  };
}

export function bentoBlock(page: Document, { credits, month }: Tiles): HTMLElement {
  const block = make(page, "div", { class: "usage-tiles" });
  if (credits) {
    // Both lines can be empty strings, and filtering them avoids blank paragraphs.
    const lines = [credits.today, credits.areas]
      .filter(Boolean)
      .map((line) => make(page, "p", { class: "usage-line" }, line));
    block.append(tile(page, "Credits", "ink", credits, ruler(page, credits), ...lines));
  }
  if (month) block.append(tile(page, "The month", "paper", month, dayStrip(page, month)));
  return block;
}

/**
 * The name serves twice, as the visible heading text and as the group's accessible label. Extra
 * content goes after the figures, in the order given.
 */
export function tile(
  page: Document,
  name: string,
  tone: "ink" | "paper",
  figures: Figures,
  ...content: Node[]
): HTMLElement {
  return make(
    page,
    "div",
    { class: "usage-tile", role: "group", "aria-label": name, "data-tone": tone },
    make(
      page,
      "div",
      { class: "usage-kick" },
      make(page, "span", {}, name),
      make(page, "span", {}, figures.kick),
    ),
    make(page, "p", { class: "usage-figure" }, figures.fig),
    make(page, "p", { class: "usage-line" }, figures.sub),
    ...content,
  );
}

function ruler(page: Document, credits: CreditsTile): HTMLElement {
  const sweep = make(page, "i");
  sweep.style.width = percent(credits.ruler.used);
  const ticks = credits.ruler.ticks.map(({ at, label }) => {
    // Comparing with exactly 0 and 1 works because the positions are the literal fractions from
    // creditsTile, not computed values.
    const edge = at === 1 ? "end" : "middle";
    const tick = make(page, "span", { "data-edge": at === 0 ? "start" : edge }, label);
    tick.style.left = percent(at);
    return tick;
  });
  return make(
    page,
    "div",
    { class: "usage-ruler", role: "img", "aria-label": credits.aria },
    make(page, "div", { class: "usage-track" }, sweep),
    ...ticks,
  );
}

function dayStrip(page: Document, month: MonthTile): HTMLElement {
  const cells = month.days.map((day, index) => {
    const cell = make(page, "i", { "data-day": day });
    cell.style.animationDelay = `${index * STAGGER_MS}ms`;
    return cell;
  });
  return make(
    page,
    "div",
    { class: "usage-days", role: "img", "aria-label": month.aria },
    ...cells,
  );
}

/**
 * Takes a fraction, not a percentage: 0.25 gives "25.00%".
 */
function percent(fraction: number): string {
  return `${(fraction * 100).toFixed(2)}%`;
}

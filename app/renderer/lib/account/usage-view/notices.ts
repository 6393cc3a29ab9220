/**
 * NAME     notices: what the Usage page says when something is paused or the read failed
 * PURPOSE  The user learns what is paused and until when.
 * SCOPE    The notices as records, and paintNotice.
 */
import { make } from "../../dom/make.ts";
import { fieldsOf, type Credits } from "./credits.ts";
import { dateOf, shortDate, timeOfDay, type DisplayOptions } from "./dates.ts";

/**
 * An absent or empty requestId means that no request line is painted.
 */
export interface Notice {
  tone: "warning" | "error";
  label: string;
  body: string;
  requestId?: string;
}
/** `resetsAt`: when the month resets. */
type NoticeOptions = DisplayOptions & { resetsAt?: unknown };

/**
 * Gives at most one notice, and the used-up month is tested first. With 0 credits left and a day
 * at 50 of 50, the user reads about the monthly refill, because the end of the day would not bring
 * credits back.
 */
export function creditsNoticeFor(
  credits: Credits | null,
  options: NoticeOptions = {},
): Notice | null {
  if (!credits) return null;
  if (credits.left <= 0) {
    const reset = dateOf(options.resetsAt);
    const when = reset ? `on ${shortDate(reset, options)}` : "when the month resets";
    return { tone: "warning", label: "Credits used up", body: `Your credits refill ${when}.` };
  }
  const { day } = credits;
  // Reaching the limit counts: 40 of 40 gives the notice, 39 of 40 does not.
  if (!day || day.used < day.limit) return null;
  const body = `Talk, Dictation and Notetaker are paused until ${dayEnd(day.resetsAt, options)}.`;
  return { tone: "warning", label: "Daily limit reached", body };
}

/** For an older gateway, which reports lanes instead of credits. */
export function noticeFor(fairUse: unknown, options: NoticeOptions = {}): Notice | null {
  // A missing fair_use reads as an empty record, so no lane matches and the result is null.
  const { talk, aux, resets_at: dayReset } = fieldsOf(fairUse);
  const reset = dateOf(options.resetsAt);
  const monthEnd = reset ? shortDate(reset, options) : "your usage resets";
  // The two lists grow together, one entry per paused lane. With both lanes paused for the month,
  // the label is "Talk, Dictation and Notetaker paused" and the body has two sentences.
  const lanes: string[] = [];
  const sentences: string[] = [];
  if (talk === "paused_today" || talk === "paused_month") {
    lanes.push("Talk");
    sentences.push(
      `Talk is paused until ${talk === "paused_today" ? dayEnd(dateOf(dayReset), options) : monthEnd}.`,
    );
  }
  if (aux === "paused_month") {
    lanes.push("Dictation and Notetaker");
    sentences.push(`Dictation and Notetaker are paused until ${monthEnd}.`);
  }
  if (lanes.length === 0) return null;
  return { tone: "warning", label: `${lanes.join(", ")} paused`, body: sentences.join(" ") };
}

export function errorNotice(result: unknown): Notice {
  const { error, status, requestId } = fieldsOf(result);
  // A status that is missing or 0 is taken as no answer at all, as are the two error words. A 503
  // with another error word gives "Try again later."
  const offline = error === "failed" || error === "network" || !status;
  return {
    tone: "error",
    label: "Couldn’t load",
    body: `Your plan and usage couldn’t be loaded. ${offline ? "Check your connection and try again." : "Try again later."}`,
    requestId: typeof requestId === "string" ? requestId : "",
  };
}

/**
 * Resets the classes, content and data-tone on each call, so one element can go from an error to a
 * warning to hidden with nothing left over.
 */
export function paintNotice(
  element: HTMLElement | null,
  notice: Notice | null,
  page: Document,
): void {
  if (!element) return;
  element.replaceChildren();
  element.classList.toggle("is-warning", notice?.tone === "warning");
  element.classList.toggle("is-error", notice?.tone === "error");
  element.hidden = !notice;
  element.removeAttribute("data-tone");
  if (!notice) return;
  element.setAttribute("data-tone", notice.tone);
  element.append(make(page, "b", {}, notice.label), make(page, "p", {}, notice.body));
  if (notice.requestId) element.append(make(page, "p", {}, `Request ID ${notice.requestId}`));
}

/**
 * Completes the phrase "paused until", so the fallback has to be a word that fits there.
 */
function dayEnd(date: Date | null, options: DisplayOptions): string {
  return date ? timeOfDay(date, options) : "tomorrow";
}

/**
 * NAME     usage-view: paints the Usage page from the gateway's usage snapshot
 * PURPOSE  One result decides the whole page: loading, signed out, error or ready.
 * SCOPE    Stateless, and makes no requests. Styled by usage-view.css.
 */
import { createRoot } from "./blocks.ts";
import { creditsOf, fieldsOf } from "./credits.ts";
import { dateOf, dayNumber, formatPeriod, formatResets, type DisplayOptions } from "./dates.ts";
import { creditsNoticeFor, errorNotice, noticeFor, paintNotice } from "./notices.ts";
import { bentoBlock, bentoOf, tile } from "./tiles.ts";

export type UsageState = "loading" | "signed-out" | "error" | "ready";

/**
 * Can be called again with each new result, as it clears what the last call painted before filling
 * anything. Elements that can't be found are skipped.
 */
export function render(
  root: HTMLElement,
  result: unknown,
  page: Document,
  options: DisplayOptions & { reveal?: boolean } = {},
): UsageState {
  // Searching the root first lets a root that is not yet in the page be painted.
  const find = (id: string) => root.querySelector<HTMLElement>(`#${id}`) ?? page.getElementById(id);
  const state = stateOf(result);
  const periodLine = find("usage-period");
  const meters = find("usage-meters");
  root.setAttribute("data-state", state);
  root.setAttribute("aria-busy", String(state === "loading"));
  // Clearing happens before the state is acted on, so an error or a sign-out never leaves the
  // previous account figures in place.
  periodLine?.replaceChildren();
  periodLine?.removeAttribute("title");
  meters?.replaceChildren();

  if (state !== "ready") {
    const error = state === "error" ? errorNotice(result) : null;
    const errorText = find("usage-error-text");
    if (error && errorText)
      errorText.textContent =
        error.body + (error.requestId ? ` Request ID ${error.requestId}` : "");
    // The error has one home: the error block if it has a text element, otherwise the notice.
    // Passing null also hides a notice left from an earlier ready paint.
    paintNotice(find("usage-notice"), errorText ? null : error, page);
    return state;
  }

  const snapshot = fieldsOf(result);
  const period = fieldsOf(snapshot["period"]);
  // The snapshot's own reset time wins; the period's end stands in when it is missing or
  // unreadable.
  const resetsAt = dateOf(snapshot["resets_at"]) ?? dateOf(period["end"]);
  if (periodLine) {
    periodLine.textContent = formatPeriod(period, resetsAt, options.now, options);
    if (resetsAt)
      periodLine.title = resetsAt.toLocaleString(options.locale, {
        timeZone: options.timeZone,
        dateStyle: "full",
        timeStyle: "short",
      });
  }
  // Null here means the snapshot has no usable credits, and the notice then comes from the
  // fair_use lanes.
  const credits = creditsOf(snapshot);
  const dated = { ...options, resetsAt };
  paintNotice(
    find("usage-notice"),
    credits ? creditsNoticeFor(credits, dated) : noticeFor(snapshot["fair_use"], dated),
    page,
  );
  const tiles = bentoOf(snapshot, options);
  // Only an explicit false sets the attribute; leaving reveal out removes it.
  meters?.toggleAttribute("data-still", options.reveal === false);
  if (tiles) meters?.append(bentoBlock(page, tiles));
  return state;
}

/**
 * The order matters: no result yet means loading, and signedOut wins over ok. Whatever else lacks
 * ok set to true, even a bare string, is an error.
 */
function stateOf(result: unknown): UsageState {
  if (result === undefined || result === null) return "loading";
  const { signedOut, ok } = fieldsOf(result);
  if (signedOut === true) return "signed-out";
  return ok === true ? "ready" : "error";
}

export const UsageView = {
  createRoot,
  render,
  creditsOf,
  creditsNoticeFor,
  noticeFor,
  errorNotice,
  formatResets,
  formatPeriod,
  dayNumber,
  bentoOf,
  paintNotice,
  tile,
  bentoBlock,
};

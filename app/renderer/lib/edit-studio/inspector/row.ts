/**
 * NAME     row: one setting, with its control, its line and its detail
 */
import { button, el, pict } from "../shell/elements.ts";
import { isOk } from "../shell/answers.ts";
import type { StudioPage } from "../shell/page-state.ts";
import type { ViewRow } from "../view/index.ts";
import { control } from "./controls.ts";

/** Controls that take the card's whole width, under the label. */
const WIDE: ReadonlySet<ViewRow["kind"]> = new Set(["tags", "range", "text", "slider"]);
const SEGMENTS_BESIDE_LABEL = 2;

export function row(page: StudioPage, r: ViewRow): HTMLElement {
  const { key, label, held, heldBy, reason, note, heldLine, more } = r;
  const isOpen = more !== null && page.state.opened.has(key);
  const line = held
    ? reason
      ? `Held: ${reason}`
      : "Held"
    : [note, heldLine].filter(Boolean).join(". ");
  const sub = line ? el("p", { class: "ws-sub", id: `${key}.sub` }, line) : null;

  const drawn = control(page, r);
  const described = [heldBy, sub?.id].filter(Boolean).join(" ");
  if (described) describedPart(r, drawn).setAttribute("aria-describedby", described);
  const isWide =
    WIDE.has(r.kind) || (r.kind === "segmented" && r.options.length > SEGMENTS_BESIDE_LABEL);
  return el(
    "div",
    { class: `ws-row${isWide ? " is-wide" : ""}${held ? " is-held" : ""}` },
    el("div", { class: "ws-label" }, el("b", {}, label), more ? moreOf(page, r, isOpen) : null),
    drawn,
    retryButton(page, r),
    sub,
    isOpen ? el("p", { class: "ws-detail", id: `${key}.more` }, more) : null,
  );
}

function describedPart({ kind }: ViewRow, drawn: HTMLElement): Element {
  if (kind === "choose") return drawn.lastElementChild ?? drawn;
  return kind === "slider" ? (drawn.firstElementChild ?? drawn) : drawn;
}

function moreOf(page: StudioPage, { key, label }: ViewRow, isOpen: boolean): HTMLElement {
  const { opened } = page.state;
  const id = `${key}.more`;
  return button(
    {
      key: id,
      label: pict("info", 14),
      name: `About ${label}`,
      class: "ot-icon",
      attributes: { "aria-expanded": String(isOpen), "aria-controls": isOpen ? id : null },
    },
    () => {
      if (!opened.delete(key)) opened.add(key);
      page.render();
      page.focusKey(id);
    },
  );
}

const RETRIES: readonly { what: string; label: string; said: string }[] = [
  { what: "look", label: "Check the look again", said: "I’ll check the look again" },
  { what: "hand", label: "Check by hand again", said: "I’ll ask you to check it again" },
  { what: "round-trip", label: "Check Final Cut again", said: "I’ll check Final Cut again" },
];

/** The main process checks once more whether the editor can carry this. */
function retryButton(page: StudioPage, { key, retry = [], held }: ViewRow): HTMLElement | null {
  const found = RETRIES.find(({ what }) => retry.includes(what));
  if (!found || held) return null;
  const own = `${key}.retry`;
  return button({ key: own, label: found.label, class: "ot-btn is-small" }, async () => {
    const answer = await page.studio.skinRetry(found.what).catch(() => null);
    page.say(isOk(answer) ? found.said : "I couldn’t ask that again");
    page.focusKey(own);
  });
}

/**
 * NAME     inspector: the open part's card, and the conversation under it
 */
import { chatPanel } from "../ask/index.ts";
import { selectPart } from "../sidebar.ts";
import { button, el, pict } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { handBody } from "../timeline/hand-card.ts";
import { handFoot } from "../timeline/make-version.ts";
import type { EditorModel, OverviewCard, PartCard, SentenceItem, ViewRow } from "../view/index.ts";
import { gallery } from "./gallery.ts";
import { row } from "./row.ts";

export function inspector(
  page: StudioPage,
  { header, card, hand, chat }: EditorModel,
): HTMLElement {
  return el(
    "aside",
    { class: "ws-inspector", id: "ws-inspector", "aria-label": card.title },
    el("h2", {}, card.title),
    el("div", { class: "ws-cards", "data-scroll": `insp.${card.id}` }, cardBody(page, card)),
    hand && handFoot(page, hand),
    chat && chatPanel(page, chat, header.skin),
  );
}

function cardBody(page: StudioPage, card: EditorModel["card"]): (HTMLElement | null)[] {
  switch (card.kind) {
    case "overview":
      return overview(page, card);
    case "part":
      return partBody(page, card);
    case "hand":
      return handBody(page, card);
  }
}

function overview(page: StudioPage, card: OverviewCard): (HTMLElement | null)[] {
  const { lead, words, label, line, stats } = card;
  return [
    el(
      "section",
      { class: "ws-card", "aria-label": line },
      el("h3", {}, label),
      el("p", { class: "ws-words" }, lead && `${lead} `, sentence(page, words)),
    ),
    stats.length > 0
      ? el(
          "div",
          { class: "ws-card ws-stats" },
          stats.map((stat) => el("div", {}, el("b", {}, stat.value), el("small", {}, stat.label))),
        )
      : null,
  ];
}

/** "and" stays with the phrase after it, and a comma or full stop with the phrase before. */
function sentence(page: StudioPage, words: readonly SentenceItem[]): (Node | string)[] {
  return words.map((item) => {
    if (item.key) return phrase(page, item);
    return item.text === " and " ? " and\u00A0" : `\u2060${item.text}`;
  });
}

/** Not a button element: only text breaks across lines. */
function phrase(page: StudioPage, { key, id, text, title }: SentenceItem): HTMLElement {
  const attributes = { class: "ws-phrase", role: "button", tabindex: 0, "data-key": key, title };
  const made = el("span", attributes, text);
  const open = () => selectPart(page, id ?? "overview");
  made.addEventListener("click", open);
  made.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    open();
  });
  return made;
}

function partBody(page: StudioPage, card: PartCard): (HTMLElement | null)[] {
  const { title, line, notice, rows, more } = card;
  return [
    el("p", { class: "ws-line" }, line),
    heldLine(page, card),
    notice
      ? el("p", { class: "ws-card ws-notice", role: "note" }, pict("info"), el("span", {}, notice))
      : null,
    card.gallery && gallery(page, card.gallery),
    rows.length > 0 ? rowGroup(page, `${title} choices`, rows) : null,
    more && moreButton(page, card.id, more),
    more?.open ? rowGroup(page, `More ${title.toLowerCase()} choices`, more.rows, more.id) : null,
  ];
}

/** Keeps its place once it has gone, or the control that took the hold away would move from under the pointer. */
function heldLine({ state }: StudioPage, { id, held }: PartCard): HTMLElement | null {
  if (held) state.heldPart = id;
  else if (state.heldPart !== id) return null;
  return el("p", { class: "ws-held", id: held?.id }, held && `Held: ${held.why}`);
}

const rowGroup = (page: StudioPage, label: string, rows: readonly ViewRow[], id?: string) =>
  el(
    "div",
    { class: "ws-card ws-rows", role: "group", "aria-label": label, id },
    rows.map((it) => row(page, it)),
  );

function moreButton(
  page: StudioPage,
  part: string,
  { key, id, open, label }: NonNullable<PartCard["more"]>,
): HTMLElement {
  const { moreOpen } = page.state;
  const made = button(
    {
      key,
      label,
      class: "ws-card ws-more",
      attributes: { "aria-expanded": String(open), "aria-controls": open ? id : null },
    },
    () => {
      if (!moreOpen.delete(part)) moreOpen.add(part);
      page.render();
      page.focusKey(key);
    },
  );
  made.append(el("small"), pict("chevron", 14));
  return made;
}

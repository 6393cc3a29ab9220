/**
 * NAME     build: one card as an element
 * PURPOSE  A card is read at a glance, answered by key, and makes sense to a screen reader.
 * SCOPE    build, for the overlay's stack and the taskbar panel; its looks stand in `look/say.css`
 * NOTES    The caller handles presses, position and focus. A control gets the same id on every
 *          build, so that focus can be restored.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { make } from "../../dom/make.ts";
import { CLOSE, INFO, rowIcon, stepIcon, svgOf, TICK } from "./icons.ts";
import {
  CARD_APP_ICON_MAX,
  CARD_DETAIL_MAX,
  CONSENT_PREFIX,
  ROW_TEXT_MAX,
  CARD_STEPS_MAX,
} from "./limits.ts";
import { field, listOf, sanitizeActions, sanitizeRows, sanitizeToggles } from "./sanitize.ts";
import { skinFor } from "./skin.ts";
import { collapse, cut, MIDDLE_DOT, type Words, wordsOf } from "./words.ts";

export interface BuildOptions {
  /** Moxel's current skin. The card uses a different one. */
  moxelSkin: MoxelSkin;
  /** The prefix of every id in the card. */
  idBase: string;
  /** An answer or a tick box was pressed. */
  onAction?: (id: string, button: HTMLButtonElement) => void;
  onDismiss?: (button: HTMLButtonElement) => void;
  /** The full text was shown or hidden. */
  onDetail?: (detail: HTMLElement) => void;
}

/** The class of a card's own controls, to which the main process may pass a click. */
const CONTROL = "moxel-tape-ctl";

export function build(doc: Document, payload: unknown, options: BuildOptions): HTMLElement {
  const words = wordsOf({
    text: field(payload, "text"),
    lead: field(payload, "lead"),
    sub: field(payload, "sub"),
    meta: field(payload, "meta"),
  });
  const kind = cut(field(payload, "kind"), 16) || "info";
  const id = (part: string) => `${options.idBase}.${part}`;
  const actions = sanitizeActions(field(payload, "actions"));
  const detail = cut(field(payload, "detail"), CARD_DETAIL_MAX).trim();
  const canClose = field(payload, "dismissible") === true && options.onDismiss !== undefined;

  const card = make(
    doc,
    "section",
    {
      class: "say-card",
      role: "group",
      tabindex: -1,
      "data-kind": kind,
      "data-skin": skinFor(kind, options.moxelSkin),
      "aria-labelledby": words.lead ? id("lead") : null,
      "aria-describedby": words.sub ? id("sub") : null,
    },
    heading(doc, payload, words, id),
    progressBar(doc, payload, words),
    rowList(doc, payload, words),
    stepList(doc, payload),
    toggleList(doc, payload, { actions, id, onAction: options.onAction }),
    answers(doc, { actions, id, onAction: options.onAction }),
  );
  const corner = make(doc, "div", { class: "say-corner" });
  if (detail) card.append(fullWords(doc, { detail, corner, id, onDetail: options.onDetail }));
  if (canClose) {
    const close = button(doc, { id: id("close"), class: "say-close", "aria-label": "Dismiss" });
    close.append(svgOf(doc, CLOSE));
    close.addEventListener("click", () => options.onDismiss?.(close));
    corner.append(close);
  }
  // after the words and before the answers, as the eye meets them
  if (corner.hasChildNodes()) card.firstElementChild?.after(corner);
  return card;
}

type IdOf = (part: string) => string;

function heading(doc: Document, payload: unknown, words: Words, id: IdOf): HTMLElement {
  const icon = cut(field(payload, "appIcon"), CARD_APP_ICON_MAX + 1);
  const hasIcon = icon.length <= CARD_APP_ICON_MAX && icon.startsWith("data:image/png;base64,");
  return make(
    doc,
    "div",
    { class: hasIcon ? "say-head has-app" : "say-head" },
    hasIcon ? make(doc, "img", { class: "say-app", src: icon, alt: "" }) : null,
    words.lead ? make(doc, "div", { class: "say-lead", id: id("lead") }, words.lead) : null,
    words.sub
      ? make(doc, "div", { class: "say-sub", id: id("sub") }, ...factsOf(doc, words.sub))
      : null,
  );
}

/** Facts between dots. Where the line wraps, the dot hangs outside it and is not seen. */
function factsOf(doc: Document, sub: string): (string | HTMLElement)[] {
  const [first = "", ...others] = sub.includes("\n") ? [sub] : sub.split(MIDDLE_DOT);
  if (others.length === 0) return [sub];
  const dotted = others.flatMap((fact) => [
    " ",
    make(doc, "span", { class: "say-fact" }, make(doc, "span", { class: "say-dot" }, "· "), fact),
  ]);
  return [make(doc, "span", { class: "say-fact" }, first), ...dotted];
}

/** A job without progress or steps still shows an indeterminate bar. */
function progressBar(doc: Document, payload: unknown, words: Words): HTMLElement | null {
  const share = field(payload, "progress");
  const isKnown = typeof share === "number" && Number.isFinite(share);
  if (!isKnown && (share !== null || listOf(field(payload, "steps")).length > 0)) return null;
  const percent = isKnown ? Math.round(Math.min(1, Math.max(0, share)) * 100) : null;
  const filled = make(doc, "div");
  if (percent !== null) filled.style.width = `${percent}%`;
  return make(
    doc,
    "div",
    {
      class: percent === null ? "say-bar is-open" : "say-bar",
      role: "progressbar",
      "aria-valuenow": percent,
      "aria-label": words.lead || "Progress",
    },
    filled,
  );
}

/** The rows that came with the card repeat its words with icons; else the words' own rows stand. */
function rowList(doc: Document, payload: unknown, words: Words): HTMLElement | null {
  const given = sanitizeRows(field(payload, "rows"));
  const rows = given ?? words.rows.map((text) => ({ icon: "dot", text }));
  if (rows.length === 0) return null;
  const isNumbered = !given && words.numbered;
  const items = rows.map(({ icon, text }) =>
    make(doc, "li", {}, isNumbered ? null : rowIcon(doc, icon), make(doc, "span", {}, text)),
  );
  // each numbered row keeps its own number
  return make(doc, "ul", { class: isNumbered ? "say-rows is-numbered" : "say-rows" }, ...items);
}

function stepList(doc: Document, payload: unknown): HTMLElement | null {
  const steps = listOf(field(payload, "steps")).slice(0, CARD_STEPS_MAX);
  if (steps.length === 0) return null;
  const items = steps.map((step) => {
    const status = cut(field(step, "status"), 16) || "pending";
    const label = collapse(cut(field(step, "label"), ROW_TEXT_MAX));
    const said = STATUS_SAID.get(status);
    return make(
      doc,
      "li",
      { "data-status": status, "aria-current": status === "running" ? "step" : null },
      stepIcon(doc, status),
      make(doc, "span", {}, label),
      said ? make(doc, "span", { class: "say-sr-only" }, `, ${said}`) : null,
    );
  });
  return make(doc, "ul", { class: "say-steps" }, ...items);
}
const STATUS_SAID: ReadonlyMap<string, string> = new Map([
  ["done", "done"],
  ["failed", "failed"],
  ["skipped", "skipped"],
  ["vetoed", "stopped"],
]);

interface Pressed {
  actions: ReturnType<typeof sanitizeActions>;
  id: IdOf;
  onAction: BuildOptions["onAction"];
}

/** The main process owns the checkbox state: a press only requests a change. */
function toggleList(doc: Document, payload: unknown, pressed: Pressed): HTMLElement | null {
  const toggles = sanitizeToggles(field(payload, "toggles"), pressed.actions);
  if (!toggles) return null;
  const boxes = toggles.map(({ id, label, on }) => {
    const toggle = button(doc, {
      id: pressed.id(id),
      class: `say-toggle ${CONTROL}`,
      "data-action": id,
      role: "checkbox",
      "aria-checked": String(on),
    });
    const tick = make(doc, "span", { class: "say-tick" }, on ? svgOf(doc, TICK) : null);
    toggle.append(tick, label);
    toggle.addEventListener("click", () => pressed.onAction?.(id, toggle));
    return toggle;
  });
  return make(doc, "div", { class: "say-toggles" }, ...boxes);
}

/** Returns the id of the primary answer. Where one is irreversible, that one is a warning and the others stay plain. */
export function mainAnswer(actions: Pressed["actions"]): string | undefined {
  if (actions.some(({ tone }) => tone === "danger")) return undefined;
  return actions.at(actions[0]?.id.startsWith(CONSENT_PREFIX) ? -1 : 0)?.id;
}

function answers(doc: Document, { actions, id, onAction }: Pressed): HTMLElement | null {
  if (actions.length === 0) return null;
  const main = mainAnswer(actions);
  const buttons = actions.map((action) => {
    const look = action.tone === "danger" ? " is-danger" : action.id === main ? " is-primary" : "";
    const answer = button(doc, {
      id: id(action.id),
      class: `say-btn${look} ${CONTROL}`,
      "data-action": action.id,
    });
    answer.append(action.label);
    answer.addEventListener("click", () => onAction?.(action.id, answer));
    return answer;
  });
  return make(doc, "div", { class: "say-acts" }, ...buttons);
}

function fullWords(
  doc: Document,
  it: { detail: string; corner: HTMLElement; id: IdOf; onDetail: BuildOptions["onDetail"] },
): HTMLElement {
  const words = make(doc, "div", {
    class: "say-detail",
    id: it.id("detail"),
    tabindex: 0,
    role: "region",
    "aria-label": "More about this",
  });
  words.append(it.detail);
  words.hidden = true;
  const info = button(doc, {
    id: it.id("info"),
    class: "say-info",
    "aria-label": "More about this",
    "aria-expanded": "false",
    "aria-controls": it.id("detail"),
  });
  info.append(svgOf(doc, INFO));
  info.addEventListener("click", () => {
    words.hidden = !words.hidden;
    info.setAttribute("aria-expanded", String(!words.hidden));
    it.onDetail?.(words);
  });
  it.corner.append(info);
  return words;
}

function button(
  doc: Document,
  attributes: Record<string, string | number | null>,
): HTMLButtonElement {
  return make(doc, "button", { type: "button", ...attributes });
}

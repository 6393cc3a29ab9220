/**
 * NAME     export-sheet: sets a movie up, and shows how it goes
 */
import { arrows } from "./inspector/radios.ts";
import { isOk, refusalIn } from "./shell/answers.ts";
import { button, css, el, pict } from "./shell/elements.ts";
import type { StudioPage } from "./shell/page-state.ts";
import { takeWords } from "./timeline/hand-card.ts";
import { makeVersion } from "./timeline/make-version.ts";
import type { ExportChoices, ExportSheet, SheetRow } from "./view/index.ts";

const POLL_MS = 300;
const TITLE_ID = "ws-sheet-title";
let timer = 0;

export function sheetUp(page: StudioPage): void {
  const { state } = page;
  if (!state.st?.export || state.shown?.sheet) return;
  takeWords(page);
  state.sheet ??= defaultsOf(page);
  page.render();
  page.focusKey("export.codec.0");
}

function defaultsOf(page: StudioPage): ExportChoices {
  const hasCaptions = (page.edit()?.tracks.captions.length ?? 0) > 0;
  return { codec: "h264", captions: hasCaptions ? "burned" : "none", alsoFinalCut: false };
}

export function exportSheet(page: StudioPage, sheet: ExportSheet): HTMLElement {
  const { phase, title, rows, line, progress, note, actions } = sheet;
  const isNew = document.querySelector(".ws-sheet") === null; // a redraw must not bring it down again
  return el(
    "div",
    { class: "ws-backdrop" },
    el(
      "div",
      {
        class: isNew ? "ws-sheet is-new" : "ws-sheet",
        role: "dialog",
        "aria-modal": "true",
        "aria-labelledby": TITLE_ID,
        "data-phase": phase,
      },
      el("h2", { id: TITLE_ID }, title),
      rows.length > 0
        ? el(
            "div",
            { class: "ot-rows" },
            rows.map((row) => sheetRow(page, row)),
          )
        : null,
      progress &&
        el(
          "div",
          {
            class: "ot-bar",
            role: "progressbar",
            "aria-label": progress.label,
            "aria-valuemin": 0,
            "aria-valuemax": 100,
            "aria-valuenow": progress.pct,
          },
          css(el("i"), { "--to": `${progress.pct}%` }),
        ),
      line ? el("p", { class: "ws-sheet-line" }, line) : null,
      note && leftOut(page, note),
      el(
        "div",
        { class: "ws-sheet-acts" },
        actions.map(({ key, id, label, primary }) =>
          button(
            { key, label, class: primary ? "ot-btn is-primary" : "ot-btn" },
            () => void sheetAction(page, id),
          ),
        ),
      ),
    ),
  );
}

/** What the app's own export can't make. The reasons wait behind the button. */
function leftOut(page: StudioPage, note: NonNullable<ExportSheet["note"]>): HTMLElement {
  const key = "export.note";
  const { opened } = page.state;
  const isOpen = opened.has(key);
  const look = {
    key,
    label: pict("info", 14),
    name: `What is not in this movie: ${note.detail}`,
    class: "ot-icon",
    attributes: { title: note.detail, "aria-expanded": String(isOpen) },
  };
  const about = button(look, () => {
    if (!opened.delete(key)) opened.add(key);
    page.render();
    page.focusKey(key);
  });
  return el(
    "div",
    { class: "ws-sheet-note" },
    el("span", {}, note.text),
    about,
    isOpen ? el("p", {}, note.detail) : null,
  );
}

function sheetRow(page: StudioPage, row: SheetRow): HTMLElement {
  const { key, label } = row;
  const change = (choices: object, focus: string) => {
    page.state.sheet = { ...page.state.sheet, ...choices };
    page.render();
    page.focusKey(focus);
  };
  if (row.kind === "switch") {
    const attributes = { role: "switch", "aria-checked": String(row.on) };
    const look = { key, label: "", name: label, class: "ot-switch", attributes };
    const flip = button(look, () => change({ alsoFinalCut: !row.on }, key));
    return el("div", { class: "ot-row" }, el("b", {}, label), flip);
  }
  const field = key === "export.codec" ? "codec" : "captions";
  const options = row.options.map((option) => ({ ...option, disabled: false }));
  const radios = options.map((option) => {
    const pick = (it: typeof option) => change({ [field]: it.value }, it.key);
    const attributes = {
      role: "radio",
      "aria-checked": String(option.selected),
      tabindex: option.selected ? 0 : -1,
    };
    const look = { key: option.key, label: option.label, class: "", attributes };
    const radio = button(look, () => pick(option));
    arrows(radio, options, option, pick);
    return radio;
  });
  return el(
    "div",
    { class: "ot-row" },
    el("b", {}, label),
    el("div", { class: "ot-seg", role: "radiogroup", "aria-label": label }, radios),
  );
}

export async function sheetAction(page: StudioPage, id: string): Promise<void> {
  const { state, studio } = page;
  switch (id) {
    case "close":
      state.sheet = null;
      page.render();
      return page.focusKey("footer.export");
    case "make":
      state.sheet = null;
      page.render();
      return makeVersion(page);
    case "next": {
      const choices = { ...defaultsOf(page), ...state.sheet };
      const answer = await page.send(studio.exportMovie(choices));
      if (!isOk(answer) && state.st)
        page.say(refusalIn(answer) || "Couldn’t export it just now. Try again.");
      return;
    }
    case "stop":
      await page.send(studio.exportCancel());
      return;
    case "reveal":
      if (!isOk(await page.send(studio.exportReveal())) && state.st)
        page.say("That movie isn’t there any more.");
      return;
    case "retry":
      state.sheet ??= defaultsOf(page);
      await page.send(studio.exportDismiss());
      return page.focusKey("export.next");
    case "done":
      state.sheet = null;
      await page.send(studio.exportDismiss());
      page.focusKey("footer.export");
  }
}

/** Called after every drawing: reads the state again for as long as a movie is set up or made. */
export function watchExport(page: StudioPage, refresh: () => Promise<void>): void {
  clearTimeout(timer);
  const { state } = page;
  const before = state.exportPhase;
  const phase = state.st?.export?.state ?? null;
  state.exportPhase = phase;
  if (phase === "choosing" || phase === "running") {
    timer = window.setTimeout(() => void refresh(), POLL_MS);
  } else if (before === "choosing" || before === "running") {
    page.focusKey(NEXT_KEYS[phase ?? "idle"]);
  }
}

/** What can be pressed once the movie is no longer being made. */
const NEXT_KEYS = {
  idle: "export.next",
  done: "export.done",
  stopped: "export.done",
  failed: "export.retry",
} as const;

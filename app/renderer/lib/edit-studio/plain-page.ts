/**
 * NAME     plain-page: the Edit Studio's first page, as a list of choices
 * PURPOSE  A plan's menus and switches can be changed and priced, and an edit that was made plays,
 *          changes and exports, before the editor's own page is there.
 * SCOPE    createPlainPage
 */
import type { Studio } from "#bridge/studio/studio.ts";
import { isRecord } from "#page/lib/common/records.ts";
import { make } from "#page/lib/dom/make.ts";
import { EditStudioSections, type Row } from "./sections/index.ts";
import type { MadeEditView, StudioState } from "./studio-state.ts";

/** While an export is under way. */
const POLL_MS = 300;
const PLAIN_EXPORT = { codec: "h264", captions: "none", alsoFinalCut: false };

const isState = (answer: unknown): answer is StudioState => isRecord(answer) && "spec" in answer;

export function createPlainPage(doc: Document, studio: Studio): void {
  const root = doc.querySelector("#studio");
  let poll = 0;
  /** The version whose player is drawn. It goes on playing through new states. */
  let playing: string | null = null;

  async function run(work: () => Promise<unknown>): Promise<void> {
    const answer = await work();
    const said = isRecord(answer) && typeof answer["line"] === "string" ? answer["line"] : null;
    if (isState(answer)) draw(answer, said);
    else if (isRecord(answer) && answer["why"] === "closed") drawClosed();
    else await refresh();
  }
  const refresh = async () => {
    const answer = await studio.state();
    if (isState(answer)) draw(answer);
    else drawClosed();
  };

  function button(label: string, work: () => Promise<unknown>, more: { primary?: boolean } = {}) {
    const style = more.primary ? "ot-btn is-primary" : "ot-btn";
    const made = make(doc, "button", { type: "button", class: style }, label);
    made.addEventListener("click", () => {
      made.disabled = true;
      void run(work);
    });
    return made;
  }

  function drawClosed(): void {
    const words = make(doc, "p", {}, "This edit is closed. Ask Moxel again to change it.");
    root?.replaceChildren(make(doc, "header", {}), make(doc, "section", {}, words));
    playing = null;
  }

  function draw(state: StudioState, said: string | null = null): void {
    clearTimeout(poll);
    const isMade = state.mode === "editor";
    const name = make(doc, "h1", {}, state.ctx.file?.name ?? "");
    const actions = isMade ? madeActions(state, said) : planActions(state);
    const header = make(doc, "header", {}, name, ...actions);
    const shown = isMade ? JSON.stringify([state.edit?.spec, state.ask]) : null;
    if (shown !== null && shown === playing) root?.querySelector("header")?.replaceWith(header);
    else {
      const body = make(doc, "section", {}, ...(isMade ? madeBody(state) : planBody(state)));
      const scrolled = root?.querySelector("section")?.scrollTop ?? 0;
      root?.replaceChildren(header, body);
      body.scrollTop = scrolled;
    }
    playing = shown;
    const exporting = state.export?.state;
    if (exporting === "choosing" || exporting === "running")
      poll = window.setTimeout(() => void refresh(), POLL_MS);
  }

  // ---- a plan

  function planBody({ spec, ctx }: StudioState): HTMLElement[] {
    return EditStudioSections.list().flatMap((section) => {
      const rows = section.rows(spec, ctx).flatMap((row) => rowOf(row) ?? []);
      if (rows.length === 0) return [];
      const title = make(doc, "h2", {}, section.title);
      return [
        make(
          doc,
          "div",
          { class: "ot-group" },
          title,
          make(doc, "div", { class: "ot-rows" }, ...rows),
        ),
      ];
    });
  }

  /** Returns null for a row whose control needs the editor's own page. */
  function rowOf(row: Row): HTMLElement | null {
    const control =
      row.kind === "switch" && !row.member
        ? switchOf(row)
        : row.kind === "menu" || row.kind === "segmented"
          ? menuOf(row)
          : null;
    if (!control) return null;
    const note = row.held?.why ?? row.note;
    const words = make(
      doc,
      "div",
      {},
      make(doc, "b", {}, row.label),
      note ? make(doc, "small", {}, note) : null,
    );
    control.setAttribute("aria-label", row.label);
    control.toggleAttribute("disabled", row.held !== undefined);
    return make(doc, "div", { class: "ot-row" }, words, control);
  }

  function switchOf({ path, value }: Row): HTMLElement {
    const isOn = value === true;
    const made = make(doc, "button", {
      type: "button",
      class: "ot-switch",
      role: "switch",
      "aria-checked": String(isOn),
      "data-path": path,
    });
    made.addEventListener("click", () => void run(() => studio.set(path, !isOn)));
    return made;
  }

  function menuOf({ path, value, options = [] }: Row): HTMLElement {
    const choices = options.map((option, index) =>
      make(
        doc,
        "option",
        { value: index, selected: option.value === value, disabled: option.held !== undefined },
        option.label,
      ),
    );
    const made = make(doc, "select", { class: "ot-select", "data-path": path }, ...choices);
    made.addEventListener(
      "change",
      () => void run(() => studio.set(path, options[Number(made.value)]?.value)),
    );
    return made;
  }

  function planActions({ price }: StudioState): HTMLElement[] {
    const isOld = price.state === "stale" && "The price is from before your last change.";
    const words = price.why || isOld || price.line || "";
    return [
      make(doc, "p", { role: "status" }, words),
      button("Close", () => studio.cancel()),
      button("Show the plan", () => studio.price(), { primary: true }),
    ];
  }

  // ---- an edit that was made

  function madeBody({ edit, editWhy, ask }: StudioState): HTMLElement[] {
    if (!edit) return [make(doc, "p", {}, `The edit couldn’t be read (${editWhy}).`)];
    const url = firstMovie(edit);
    const player = url ? make(doc, "video", { src: url, controls: true, preload: "auto" }) : null;
    const field = make(doc, "input", {
      class: "ot-field",
      placeholder: "What should change?",
      "aria-label": "What should change?",
      disabled: ask?.change !== undefined,
    });
    const send = make(doc, "button", { class: "ot-btn", type: "submit" }, "Ask Moxel");
    const form = make(doc, "form", {}, field, send);
    form.addEventListener("submit", (event) => {
      event.preventDefault();
      void run(() => studio.ask(field.value));
    });
    return [...(player ? [player] : []), form];
  }

  function firstMovie({ spec }: MadeEditView): string | null {
    const media = isRecord(spec) && Array.isArray(spec["media"]) ? spec["media"] : [];
    const urls = media.map((entry: unknown) => (isRecord(entry) ? entry["url"] : null));
    return urls.find((url) => typeof url === "string") ?? null;
  }

  function madeActions(state: StudioState, said: string | null): HTMLElement[] {
    const { history, finalCut } = state;
    const exporting = state.export?.state === "running";
    const undo = button("Undo", () => studio.undo());
    const redo = button("Redo", () => studio.redo());
    undo.disabled = !history?.back;
    redo.disabled = !history?.forward;
    return [
      make(doc, "p", { role: "status" }, said ?? exportWords(state)),
      undo,
      redo,
      ...(finalCut?.ready ? [button("Open in Final Cut", () => studio.openInFinalCut())] : []),
      exporting
        ? button("Stop", () => studio.exportCancel())
        : button("Export…", () => studio.exportMovie(PLAIN_EXPORT), { primary: true }),
    ];
  }

  studio.onChanged(() => void refresh());
  void refresh();
}

function exportWords({ export: made }: StudioState): string {
  if (made?.state === "running") return `Making the movie: ${Math.round(100 * made.frac)} per cent`;
  if (made?.state === "done") return `Saved “${made.name}”`;
  if (made?.state === "stopped") return "The export was stopped.";
  return made?.state === "failed" ? (made.words ?? "The export stopped.") : "";
}

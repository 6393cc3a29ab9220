/**
 * NAME     transcript-editor: changes a delivered edit by its words
 * PURPOSE  "Make" has the changes priced. Only a yes on Moxel's card makes the next version.
 * SCOPE    wireTranscript, showEdits, versionDelivered, versionEnded
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { keyLetter } from "#page/lib/common/key-letter.ts";
import {
  type Changed,
  type EditRow,
  type TranscriptModel,
  VideoTranscriptView as View,
} from "#page/lib/video-lane/transcript/index.ts";
import { byId } from "../../elements.ts";
import { answered, VT_TOLD, vtError } from "./errors.ts";

const state = {
  edits: [] as EditRow[],
  /** The edit whose words are open. */
  open: null as string | null,
  model: null as TranscriptModel | null,
  /** Edits with changes that wait, left for another one. By run. */
  left: new Map<string, TranscriptModel>(),
  /** A newer version was delivered since the words were read. */
  isStale: false,
  isPricing: false,
  /** Said until the user goes on. The window may be closed, or behind others, when it comes up. */
  news: "",
  /** The versions that "Make" asked for, by run, with the words that they change. */
  asked: new Map<string, TranscriptModel>(),
  /** Those that did not work out, with what was sent. The user may still carry them on. */
  ended: new Map<string, { model: TranscriptModel; sent: string | null }>(),
  /** By word. A folded word has none. */
  spans: [] as (HTMLElement | undefined)[],
  /** What the transcript's elements show. */
  painted: null as { snap: TranscriptModel["snap"]; folded: string } | null,
};

const LEFT_BEHIND =
  "There’s a newer version of this edit, without these changes. Open it to make them again there.";

/** The next version was turned down or did not work out. The same changes can be made again. */
export function versionEnded(runId: unknown): void {
  const model = takeAsked(runId);
  if (!model || isAsked(model)) return;
  state.ended.set(String(runId), { model, sent: model.sent });
  model.sent = null;
  if (model !== state.model) return;
  vtSay("");
  vtPaintTools();
}

function takeAsked(runId: unknown): TranscriptModel | undefined {
  if (typeof runId !== "string") return undefined;
  const model = state.asked.get(runId);
  state.asked.delete(runId);
  return model;
}

const isAsked = (model: TranscriptModel): boolean => [...state.asked.values()].includes(model);

let reads = 0;

const vtSay = (line: string) => (byId("vt-status").textContent = line);
const vtStore = () => attempt(() => window.localStorage);

/** Another account is in use. */
export function forgetEdits(): void {
  reads += 1;
  state.left.clear();
  state.asked.clear();
  state.ended.clear();
  Object.assign(state, {
    edits: [],
    open: null,
    model: null,
    spans: [],
    painted: null,
    news: "",
  });
  vtSay("");
  vtPaintEdits();
  vtRender();
}

/** Called whenever the page comes on screen. Changes that wait are never thrown away. */
export async function showEdits(): Promise<void> {
  const answer = await answered(window.editing.list());
  // What can't be read now is not gone, and neither are the changes that wait.
  if (answer["ok"] !== true) {
    vtSay(vtError(answer["error"]));
    return;
  }
  state.edits = View.editsOf(answer);
  state.news ||= newsOfLeft();
  vtPaintEdits();
  const { edits, open, model, isStale } = state;
  byId("vt-empty").hidden = edits.length > 0;
  const here = edits.filter(({ inEditor, hasWords }) => !inEditor && hasWords);
  const shown = here.find(({ runId }) => runId === open);
  if (shown && model && (!isStale || hasWaiting(model))) {
    vtSay(shown.older === "earlier" && hasWaiting(model) ? LEFT_BEHIND : state.news);
    return;
  }
  const next = shown && !shown.older ? shown : here.find(({ older }) => !older);
  if (next) {
    await vtOpenEdit(next.runId);
    return;
  }
  Object.assign(state, { open: null, model: null });
  vtSay(state.news);
  vtPaintEdits();
  vtRender();
}

/** Changes that were left with an edit can't be opened any more once it has a newer version. */
function newsOfLeft(): string {
  for (const { runId, older, project } of state.edits) {
    const model = state.left.get(runId);
    if (older !== "earlier" || !model || !hasUnsent(model)) continue;
    state.left.delete(runId);
    return `“${project}” has a newer version, without your last changes. Make them again there.`;
  }
  return "";
}

/** The user acts on the page, and has read what it says. */
function newsIsRead(): void {
  if (byId("vt-status").textContent === state.news) state.news = "";
}

/** Too many changes for one version can't be sent, but the user can undo some. */
const hasUnsent = (model: TranscriptModel): boolean =>
  View.canSend(model) || View.counts(model).over;

/** Sent changes come back after a no. */
function hasWaiting(model: TranscriptModel): boolean {
  return hasUnsent(model) || (isAsked(model) && View.counts(model).pending > 0);
}

/** The words of the version before can no longer be changed. */
export function versionDelivered(runId: unknown): void {
  state.isStale = true;
  const carriedOn = state.ended.get(String(runId));
  if (carriedOn) carriedOn.model.sent = carriedOn.sent;
  const model = takeAsked(runId) ?? carriedOn?.model;
  if (!model || hasWaiting(model)) return; // it lacks what was changed since it was asked for
  // At another edit, the user stays there. Words that were read again since have changes of their own.
  if (model === state.model && model.runId === state.open) state.open = null;
  else if (state.left.get(model.runId ?? "") === model) state.left.delete(model.runId ?? "");
}

async function vtOpenEdit(runId: string): Promise<void> {
  const { model, left } = state;
  const before = state.edits.find((edit) => edit.runId === model?.runId);
  // An older version takes no changes any more, and the page has said so.
  if (model && before && before.runId !== runId && !before.older && hasWaiting(model))
    left.set(before.runId, model);
  state.open = runId;
  const read = ++reads;
  vtPaintEdits();
  vtSay("Reading the words…");
  const answer = await answered(window.editing.transcript({ runId }));
  if (read !== reads || state.open !== runId) return; // opened again, or another edit was
  const snapshot = View.readSnapshot(answer["snapshot"]);
  const hidden = View.readFolded(vtStore(), runId);
  state.model = snapshot && (left.get(runId) ?? View.create(snapshot, { runId, hidden }));
  if (snapshot) left.delete(runId);
  state.isStale = false;
  if (snapshot) vtSay(state.news);
  else
    vtSay(answer["ok"] === true ? "I couldn't read this edit's words." : vtError(answer["error"]));
  vtPaintEdits();
  vtRender();
}

// ---- Painting

function vtPaintEdits(): void {
  const open = state.model ? state.open : null;
  const host = byId("vt-edits");
  const focused = host.querySelector(":focus-visible");
  host.replaceChildren(...View.renderEdits(document, state.edits, open));
  host.hidden = state.edits.length === 0;
  if (!focused) return;
  const buttons = [...host.querySelectorAll("button")];
  const same = buttons.find(({ outerHTML }) => outerHTML === focused.outerHTML);
  (same ?? byId("vt-text")).focus({ preventScroll: true }); // an edit that was opened has no button
}

function vtRender(): void {
  const { model, edits, open } = state;
  byId("vt-editor").hidden = !model;
  if (!model) return;
  const { duration_s, revision, removals } = model.snap;
  const row = edits.find(({ runId }) => runId === open);
  byId("vt-title").textContent = model.snap.project || row?.project || "Transcript";
  const cuts = removals.length === 1 ? "1 cut" : `${removals.length} cuts`;
  const version = revision ? ` This is r${revision}.` : "";
  byId("vt-lede").textContent = `${View.clock(duration_s)} long, ${cuts}.${version}`;
  const project = byId("vt-project");
  project.hidden = !row?.opensIn;
  project.textContent = row?.opensIn ? `Open in ${row.opensIn}` : "";
  vtPaintText(model);
  byId("vt-pending").replaceChildren(...View.renderPending(document, model));
  byId("vt-cuts").replaceChildren(...View.renderCuts(document, model));
  vtPaintTools();
}

function vtPaintText(model: TranscriptModel): void {
  const text = byId("vt-text");
  const folded = View.foldedCuts(model);
  if (state.painted?.snap === model.snap && state.painted.folded === folded) {
    View.restyle(model, state.spans);
  } else {
    text.replaceChildren(...View.renderTranscript(document, model));
    state.painted = { snap: model.snap, folded };
    state.spans = [];
    for (const span of text.querySelectorAll<HTMLElement>("[data-w]")) {
      state.spans[Number(span.dataset["w"])] = span;
    }
  }
  vtPaintSelection();
}

/** One range for the whole selection: a class on each word would make a long one slow. */
function vtPaintSelection(): void {
  const { model, spans } = state;
  if (!model) return;
  const chosen = View.selection(model);
  const shown = chosen ? spans.slice(chosen.first, chosen.last + 1).filter((it) => it) : [];
  const [first, last] = [shown[0], shown.at(-1)];
  if (first && last) {
    const range = document.createRange();
    range.setStartBefore(first);
    range.setEndAfter(last);
    CSS.highlights.set("vt-selected", new Highlight(range));
  } else CSS.highlights.delete("vt-selected");
  vtNote(View.selectionText(model));
  vtPaintTools();
}

const vtNote = (line: string) => (byId("vt-sel").textContent = line);

function vtPaintTools(): void {
  const { model, isPricing } = state;
  if (!model) return;
  const { selected, pending, next, ops, over, ...open } = View.counts(model);
  for (const id of ["vt-cut", "vt-strike", "vt-back"]) enable(id, selected > 0);
  for (const [id, label, count] of [
    ["vt-fillers", "Cut fillers", open.fillers],
    ["vt-retakes", "Cut retakes", open.retakes],
    ["vt-pauses", "Tighten pauses", open.pauses],
  ] as const) {
    byId(id).textContent = count > 0 ? `${label} (${count})` : label;
    enable(id, count > 0);
  }
  enable("vt-discard", pending > 0 && !isPricing);
  enable("vt-make", !isPricing && View.canSend(model));
  byId("vt-make").textContent = `Make r${next}`;
  byId("vt-changes-title").textContent = `Changes for r${next}`;
  if (over) {
    const most = `one version takes ${View.MAX_OPS}`;
    vtSay(`That's ${ops} changes, and ${most}. Undo some, make r${next}, then make the rest.`);
  }
}

function enable(id: string, isOn: boolean): void {
  byId(id).toggleAttribute("disabled", !isOn);
}

// ---- Changes

function vtChanged(result: Changed, hasChanged = true): void {
  if (!hasChanged) return;
  newsIsRead();
  vtSay("");
  vtRender();
  const line = result.ok ? result.note : result.why;
  if (line) vtSay(line);
}

/** Words that are out already are only folded, or shown again. */
function vtCut(model: TranscriptModel, mode: "cut" | "strike"): void {
  const { runId, hidden } = model;
  const result = View.cut(model, mode);
  if (runId && model.hidden !== hidden) View.writeFolded(vtStore(), runId, model.hidden);
  vtChanged(result);
}

async function vtMake(): Promise<void> {
  const { model, isPricing } = state;
  if (!model?.runId || isPricing || !View.canSend(model)) return;
  const ops = View.opsOf(model);
  const { next, revision } = View.counts(model);
  const { runId } = model;
  newsIsRead();
  state.isPricing = true;
  vtPaintTools();
  vtSay(`Pricing r${next}…`);
  const answer = await answered(window.editing.applyOps({ runId, ops, base: revision }));
  state.isPricing = false;
  if (answer["ok"] === true) {
    const folded = View.markSent(model, ops);
    const version = answer["runId"];
    View.writeFolded(vtStore(), runId, folded);
    if (typeof version === "string") {
      state.asked.set(version, model);
      View.writeFolded(vtStore(), version, folded);
    }
    const stays = revision ? ` Version ${revision} stays as it is.` : "";
    vtSay(`Approve it on screen to make version ${next}.${stays}`);
  } else vtSay(vtError(answer["error"]));
  vtPaintTools();
}

/** A quiet answer clears the flow's own earlier line, and no other. */
function createFlow(run: (id: string) => Promise<string>): (id?: string) => Promise<void> {
  let isBusy = false;
  let said = "";
  return async (id = "") => {
    if (isBusy) return;
    isBusy = true;
    const line = await run(id).finally(() => (isBusy = false));
    if (line || byId("vt-status").textContent === said) vtSay(line);
    said = line;
  };
}

const vtOpenInEditor = createFlow(async (runId) => {
  const { ok, error } = await answered(window.editing.openEditor({ runId }));
  return ok === true ? "" : vtError(error);
});

/** In the app that it was made for. */
const vtOpenProject = createFlow(async (runId) => {
  const { ok, error } = await answered(window.editing.openProject({ runId }));
  const editor = state.edits.find((edit) => edit.runId === runId)?.opensIn;
  return ok === true ? `Opening it in ${editor ?? "its editor"}.` : vtError(error);
});

const vtOpenMovie = createFlow(async (runId) => {
  const { ok, error } = await answered(window.editing.openMovie({ runId }));
  return ok === true || VT_TOLD.has(error) ? "" : vtError(error);
});

const vtNewEdit = createFlow(async () => {
  const answer = await answered(window.editing.request({ words: "" }));
  const { ok, why, state: ended, line, error } = answer;
  if (ok !== false || why === "cancelled" || ended === "stopped") return "";
  return typeof line === "string" && line ? line : vtError(error ?? why);
});

// ---- Mouse and keys

export function wireTranscript(): void {
  const withModel = (act: (model: TranscriptModel) => void) => () => {
    if (state.model) act(state.model);
  };
  const actions: readonly [string, (model: TranscriptModel) => void][] = [
    ["vt-cut", (m) => vtCut(m, "cut")],
    ["vt-strike", (m) => vtCut(m, "strike")],
    ["vt-back", (m) => vtChanged(View.bringBack(m))],
    ["vt-fillers", (m) => vtChanged(View.cutFillers(m))],
    ["vt-retakes", (m) => vtChanged(View.cutRetakes(m))],
    ["vt-pauses", (m) => vtChanged(View.tightenPauses(m))],
    ["vt-discard", (m) => vtChanged({ ok: true }, View.discard(m))],
    ["vt-make", () => void vtMake()],
  ];
  for (const [id, act] of actions) byId(id).addEventListener("click", withModel(act));
  // After a click, the keys act on the words again: Ctrl+Z takes the change back. A key press leaves the focus on the button,
  // unless that is gone or disabled now.
  byId("vt-editor").addEventListener("click", ({ detail, target }) => {
    const button = target instanceof Element ? target.closest("button") : null;
    if (button && (detail > 0 || button.disabled || !button.isConnected))
      byId("vt-text").focus({ preventScroll: true });
  });
  byId("vt-new").addEventListener("click", () => void vtNewEdit());
  onButton("vt-edits", "open", (runId) => {
    newsIsRead();
    void vtOpenEdit(runId);
  });
  byId("vt-project").addEventListener("click", () => void vtOpenProject(state.open ?? ""));
  onButton("vt-edits", "project", (runId) => void vtOpenProject(runId));
  onButton("vt-edits", "movie", (runId) => void vtOpenMovie(runId));
  onButton("vt-edits", "editor", (runId) => void vtOpenInEditor(runId));
  const change = (act: (model: TranscriptModel, id: string) => void) => (id: string) => {
    if (state.model) act(state.model, id);
  };
  onButton(
    "vt-pending",
    "undo",
    change((m, id) => vtChanged({ ok: true }, View.undo(m, id))),
  );
  onButton(
    "vt-cuts",
    "restore",
    change((m, id) => vtChanged(View.restore(m, id))),
  );
  onButton(
    "vt-cuts",
    "restoreGroup",
    change((m, id) => vtChanged(View.restoreGroup(m, id))),
  );
  onButton("vt-text", "unfold", change(showFolded));
  // A drag may end outside the text.
  const released = (event: PointerEvent) => state.model && onRelease(event, state.model);
  byId("vt-text").addEventListener("pointerdown", () =>
    document.addEventListener("pointerup", released, { once: true }),
  );
  byId("vt-text").addEventListener("keydown", (event) => {
    if (state.model && onKey(event, state.model)) event.preventDefault();
  });
}

/** Runs `act` with the value of the pressed button's data attribute. */
function onButton(host: string, name: string, act: (value: string) => void): void {
  byId(host).addEventListener("click", ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>("button") : null;
    const value = button?.dataset[name];
    if (value && !button?.disabled) act(value);
  });
}

function showFolded(model: TranscriptModel, removalId: string): void {
  if (!View.unhide(model, removalId)) return;
  if (model.runId) View.writeFolded(vtStore(), model.runId, model.hidden);
  vtPaintText(model);
}

function onRelease({ button, target, shiftKey }: PointerEvent, model: TranscriptModel): void {
  if (button !== 0) return;
  const marked = window.getSelection();
  const range = marked && !marked.isCollapsed ? marked.getRangeAt(0) : null;
  const touched = range && !shiftKey ? wordsIn(range) : null;
  if (touched) View.selectRange(model, ...touched);
  else {
    const word = target instanceof Element ? target.closest<HTMLElement>("[data-w]") : null;
    if (!word) return;
    View.select(model, Number(word.dataset["w"]), { extend: shiftKey });
  }
  marked?.removeAllRanges();
  vtPaintSelection();
}

/** The words that a drag touched, also when it began or ended between two of them. */
function wordsIn(range: Range): [number, number] | null {
  const words = state.spans.filter((span) => span !== undefined);
  const side = (word: HTMLElement | undefined, offset: "last" | "first") => {
    const text = word?.firstChild;
    if (!text) return 0;
    const length = text.textContent?.length ?? 0;
    return range.comparePoint(
      text,
      offset === "last" ? Math.max(0, length - 1) : Math.min(1, length),
    );
  };
  const first = countUntil(words.length, (at) => side(words[at], "last") >= 0);
  const last = countUntil(words.length, (at) => side(words[at], "first") > 0) - 1;
  const numbers = [words[first], words[last]].map((word) => Number(word?.dataset["w"]));
  const [from = NaN, to = NaN] = numbers;
  return first <= last && from <= to ? [from, to] : null;
}

/** Binary search: how many indices come before the first that passes. */
function countUntil(count: number, passes: (at: number) => boolean): number {
  let [low, high] = [0, count];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Returns true if the key was used. Every other key is left to the window. */
function onKey(event: KeyboardEvent, model: TranscriptModel): boolean {
  const { key, metaKey, ctrlKey, shiftKey } = event;
  const steps: Readonly<Record<string, number>> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    Home: -Infinity,
    End: Infinity,
  };
  const step = steps[key];
  if (step !== undefined) {
    View.move(model, step, { extend: shiftKey });
    vtPaintSelection();
    const word = model.sel && state.spans[model.sel.focus];
    word?.scrollIntoView({ block: "nearest" });
    return true;
  }
  if (key === "Escape") {
    if (!model.sel) return false;
    View.clear(model);
    vtPaintSelection();
    return true;
  }
  const isCommand = metaKey || ctrlKey;
  if ((key === "Delete" || key === "Backspace") && !isCommand) {
    vtCut(model, "cut");
    return true;
  }
  if (keyLetter(event) === "z" && isCommand && !shiftKey) {
    vtChanged({ ok: true }, View.undo(model));
    return true;
  }
  return false;
}

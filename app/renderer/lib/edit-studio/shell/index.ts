/**
 * NAME     shell: the Edit Studio's page
 * PURPOSE  Shows the one edit that the main process holds open. Each change goes there, and its answer is drawn.
 * SCOPE    EditStudioShell.start
 * NOTES    A redraw replaces everything. Focus, scroll positions and unsent words are carried over by key.
 */
import type { Studio } from "#bridge/studio/studio.ts";
import { isRecord, valueAt } from "#page/lib/common/records.ts";
import { pressAsked } from "../ask/press.ts";
import { readThread, threadVersion } from "../ask/thread.ts";
import { EditStudioEdited, type EditLayout } from "../edited/index.ts";
import { watchExport } from "../export-sheet.ts";
import { EditStudioHandEdits, type HandEditModel } from "../hand-edits/index.ts";
import { handlePageKey, leaveField } from "../keyboard.ts";
import { EditStudioSections } from "../sections/index.ts";
import { takeWords } from "../timeline/hand-card.ts";
import { type EditorModel, EditStudioView, type HandInput } from "../view/index.ts";
import { createPlayer, type Player } from "../viewer/player.ts";
import { isClosed, isOk, isState, pictureIn, stillsIn, takeState } from "./answers.ts";
import { el } from "./elements.ts";
import type { MadeEditView } from "../studio-state.ts";
import { newPageState, type StudioPage } from "./page-state.ts";
import { closedScreen, drawEditor, unreadLines, unreadScreen } from "./render.ts";
import { steady } from "./steady.ts";

const CHAT_END_PX = 8;
/** How long a line stays on the screen. */
const LINE_MS = 6000;

interface FieldChange {
  path: string;
  /** Works the new value out from the one before. */
  change: (value: unknown) => unknown;
  /** Null until it is sent. */
  answer: Promise<unknown> | null;
}

function start(mount: Element, studio: Studio): StudioPage {
  const state = newPageState();
  const root = el("div");
  const live = el("p", { class: "ws-live", role: "status" });
  const line = el("p", { class: "ws-said", "aria-hidden": "true" });
  mount.replaceChildren(root, line, live);
  readThread(state);
  const motion = matchMedia("(prefers-reduced-motion: reduce)");
  const seen = new Set<string>();
  let laid: { spec: object; pictureKey: string; layout: EditLayout } | null = null;
  let signature = "";
  let hand: { layout: EditLayout; handles: object | null; model: HandEditModel | null } | null =
    null;
  /** The items that the waiting changes were made on. */
  let handShown: { edit: MadeEditView; model: HandEditModel | null } | null = null;
  let lineTimer = 0;
  let reading: Promise<void> | null = null;
  let readAgain = false;
  let isReadingStills = false;
  let bedFor: object | null = null;
  let said = "";
  let lastChange: Promise<unknown> = Promise.resolve();
  /** Changes that wait for the answer to the one before. */
  const waiting = new Set<FieldChange>();
  /** By path: what was sent, until it is answered. */
  const unanswered = new Map<string, unknown>();

  const render = steady(draw);
  const page: StudioPage = {
    studio,
    state,
    send,
    render,
    say(words) {
      state.flash = words;
      render();
      showLine(words);
    },
    press: (step) => pressAsked(page, player, step),
    sayHeld() {
      state.heldAsked = true;
      render();
      showLine(state.shown?.header.ask?.why ?? "");
    },
    async setField(path, value) {
      unanswered.set(path, value);
      const answer = await send(studio.set(path, value));
      if (unanswered.get(path) === value) unanswered.delete(path);
      if (state.st && !isOk(answer)) page.say("I couldn’t keep that choice");
      return answer;
    },
    changeField(path, change) {
      const field: FieldChange = { path, change, answer: null };
      waiting.add(field);
      const sent = lastChange.then(() => sendOnce(field));
      lastChange = sent.catch(() => null); // one that fails holds up neither the next one nor the window
      return sent;
    },
    changesSent: () => lastChange,
    focusKey,
    returnTo(key, caretEnd) {
      const { activeElement: at } = document;
      const isElsewhere = at instanceof HTMLElement && at !== document.body;
      if (!isElsewhere || at.dataset["key"] === key) focusKey(key, caretEnd);
    },
    edit: layoutOf,
    handModel,
    reduceMotion: () => motion.matches,
  };
  const player: Player = createPlayer(page, root);

  function sendOnce(field: FieldChange): Promise<unknown> {
    if (field.answer) return field.answer;
    waiting.delete(field);
    const { path, change } = field;
    const before = unanswered.has(path)
      ? unanswered.get(path)
      : state.st && valueAt(state.st.spec, path);
    return (field.answer = page.setField(path, change(before)));
  }

  /** Sends all that was typed at once: the page has no time left for an answer. */
  function leavePage(): void {
    leaveField(document.activeElement);
    takeWords(page);
    for (const field of waiting) void sendOnce(field);
  }

  async function send(asked: Promise<unknown>): Promise<unknown> {
    const answer = await asked.catch(() => null);
    // Another version may have taken the place of the edit that this was asked of.
    if (isClosed(answer)) await refresh();
    else takeState(state, answer);
    state.flash = "";
    void loadLogo();
    render();
    return answer;
  }

  /** The main process only says that something changed. Several changes during one read need one more. */
  function refresh(): Promise<void> {
    readAgain = true;
    reading ??= readState();
    return reading;
  }

  async function readState(): Promise<void> {
    try {
      while (readAgain) {
        readAgain = false;
        const answer = await studio.state().catch(() => null);
        if (isState(answer)) {
          state.st = answer;
          void loadLogo();
          render();
          void loadBed();
        } else if (isClosed(answer)) {
          state.st = null;
          render();
        }
      }
    } finally {
      reading = null; // in the same turn, or a change could be missed
    }
  }

  async function loadStills(): Promise<void> {
    if (isReadingStills) return;
    isReadingStills = true;
    if (state.stills === false) {
      state.stills = null;
      if (state.st) render();
    }
    state.stills = stillsIn(await studio.stills().catch(() => null));
    isReadingStills = false;
    if (state.st) render();
  }

  async function loadLogo(): Promise<void> {
    const edit = state.st?.edit;
    const hasLogo = edit?.logo && "has" in edit.logo;
    const key = hasLogo ? `version ${edit.revision}` : "";
    if (key === state.logo.key) return;
    state.logo = { key, picture: null };
    if (!key) return;
    const picture = pictureIn(await studio.logo().catch(() => null));
    if (state.logo.key !== key || !picture) return;
    state.logo.picture = picture;
    if (state.st) render();
  }

  /** The preview of an edit's music loops is made while the edit is already shown. */
  async function loadBed(): Promise<void> {
    const edit = state.st?.edit;
    if (!edit || state.st?.bed?.state !== "making" || bedFor === edit.spec) return;
    bedFor = edit.spec;
    const answer = await studio.bed().catch(() => null);
    if (!isState(answer) || answer.edit?.revision !== state.st?.edit?.revision) return;
    state.st = answer;
    render();
    player.syncMusic();
  }

  function layoutOf(): EditLayout | null {
    const edit = state.st?.mode === "editor" ? state.st.edit : null;
    if (!edit) return null;
    const { picture } = state.logo;
    const pictureKey = picture ? `${picture.width}x${picture.height}` : "";
    if (laid?.spec !== edit.spec || laid.pictureKey !== pictureKey) {
      const media: unknown = Reflect.get(edit.spec, "media");
      const next = JSON.stringify([edit.revision, media]);
      if (next !== signature) player.reset();
      signature = next;
      const held = edit.held.flatMap((it) => {
        const { what, why } = isRecord(it) ? it : {};
        return typeof what === "string" ? [{ what, why: typeof why === "string" ? why : "" }] : [];
      });
      const layout = EditStudioEdited.fromSpec(edit.spec, { held, picture });
      laid = { spec: edit.spec, pictureKey, layout };
    }
    return laid.layout.ok ? laid.layout : null;
  }

  function handModel(): HandEditModel | null {
    const layout = layoutOf();
    const handles = state.st?.edit?.handles ?? null;
    if (!layout) return null;
    if (hand?.layout !== layout || hand.handles !== handles)
      hand = { layout, handles, model: EditStudioHandEdits.model(layout, handles) };
    return hand.model;
  }

  function followVersion(edit: MadeEditView): void {
    const model = handModel();
    threadVersion(state, edit, (hands) => {
      const { edit: before, model: items } = handShown ?? {};
      const isTheirs = before?.id === edit.id && before.revision === hands.base;
      if (!isTheirs || !items || !model) return { pending: [], typed: null };
      return EditStudioHandEdits.carry(items, model, hands);
    });
    handShown = { edit, model };
  }

  function handsOf(): HandInput | null {
    const model = handModel();
    const { pending, chosen, roving, sending, typed } = state.hands;
    const isTyped = typed !== null && typed.id === chosen;
    return (
      model && {
        model,
        stateOf: (id) => EditStudioHandEdits.stateOf(model, pending, id),
        count: EditStudioHandEdits.count(pending),
        full: EditStudioHandEdits.isFull(model, pending),
        omitted: state.st?.edit?.handlesOmitted ?? null,
        select: chosen,
        roving,
        sending,
        ...(isTyped && { words: typed.text, refused: typed.refused }),
      }
    );
  }

  function modelOf(layout: EditLayout | null): EditorModel | null {
    const { st, busy } = state;
    if (!st) return null;
    const version = st.edit?.revision ?? null;
    if (layout && st.edit) followVersion(st.edit);
    return EditStudioView.build({
      sections: EditStudioSections.list(),
      spec: st.spec,
      ctx: st.ctx,
      part: state.part,
      more: [...state.moreOpen],
      presets: st.presets,
      preset: st.preset,
      price: busy ? { state: "pricing" } : st.price,
      stills: state.stills,
      moment: state.moment,
      reduceMotion: motion.matches,
      made: layout && {
        edit: layout,
        version,
        finalCut: st.finalCut ?? null,
        opening: busy,
        sheet: state.sheet,
        exporting: st.export ?? null,
        ask: st.ask ?? null,
        plan: st.plan,
        frame: player.frame(),
        ...(player.canPlay() && { player: { playing: player.isPlaying() } }),
        hands: handsOf(),
        history: st.history ?? null,
        travelling: state.travelling,
        thread: state.thread,
      },
    });
  }

  function draw(): void {
    const focused = document.activeElement;
    const key = focused instanceof HTMLElement ? focused.dataset["key"] : undefined;
    const { selectionStart, selectionEnd } = hasCaret(focused) ? focused : {};
    const scrolled = new Map(regions().map((region) => [region.dataset["scroll"] ?? "", region]));
    const places = new Map(
      [...scrolled].map(([name, region]) => {
        const { scrollTop, scrollLeft } = region;
        return [name, { scrollTop, scrollLeft, hidden: hiddenAbove(region) }];
      }),
    );

    state.holding = true;
    const screen = drawScreen(key);
    // Moves the player's elements in the same turn that removed them, so that they go on playing.
    if (root.firstElementChild !== screen) root.replaceChildren(screen);
    state.holding = false;
    root.classList.toggle("is-still", motion.matches);

    for (const region of regions()) {
      const name = region.dataset["scroll"] ?? "";
      const place = places.get(name);
      // The conversation counts from its end, where it stays by itself. Scrolled back, it keeps its lines.
      if (name === "chat" && place && place.scrollTop < -CHAT_END_PX)
        region.scrollTop = place.hidden - hiddenAbove(region);
      else if (name === "chat") region.scrollTop = 0;
      else if (place) region.scrollTo(place.scrollLeft, place.scrollTop);
      else if (!seen.has(name)) showChosen(region);
      seen.add(name);
    }
    announce();
    if (key) focusKey(key, false, true);
    const field = document.activeElement;
    if (selectionStart !== undefined && hasCaret(field))
      field.setSelectionRange(selectionStart, selectionEnd ?? null);
    watchExport(page, refresh);
  }

  const hiddenAbove = ({ scrollTop, scrollHeight, clientHeight }: HTMLElement) =>
    scrollHeight - clientHeight + scrollTop;
  const regions = () => [...root.querySelectorAll<HTMLElement>("[data-scroll]")];

  /** `focused` is the key of the control in use. */
  function drawScreen(focused?: string): HTMLElement {
    const { st } = state;
    state.shown = null;
    if (!st) {
      player.stop();
      return closedScreen(page);
    }
    const layout = layoutOf();
    if (st.mode === "editor" && !layout) {
      player.stop();
      return unreadScreen(page, refresh);
    }
    let model = modelOf(layout);
    if (model && !model.parts.some(({ id }) => id === state.part)) {
      state.part = "overview";
      model = modelOf(layout);
    }
    if (model && focused && isFolded(model, focused)) {
      state.moreOpen.add(state.part);
      model = modelOf(layout);
    }
    state.shown = model;
    return model ? drawEditor(page, player, model) : closedScreen(page);
  }

  /** A strip of looks begins at the chosen one. */
  function showChosen(strip: HTMLElement): void {
    const chosen = strip.querySelector("[aria-checked=true]")?.getBoundingClientRect();
    const box = strip.getBoundingClientRect();
    if (strip.role !== "radiogroup" || !chosen) return;
    if (chosen.left < box.left || chosen.right > box.right)
      strip.scrollLeft = chosen.left - box.left - 4;
  }

  /** Shows a line over the picture for a moment. */
  function showLine(words: string): void {
    clearTimeout(lineTimer);
    line.textContent = words;
    if (words) lineTimer = window.setTimeout(() => line.replaceChildren(), LINE_MS);
  }

  function announce(): void {
    const { shown, flash, picking, st } = state;
    const ask = shown?.header.ask;
    if (!ask?.why) state.heldAsked = false;
    const held = state.heldAsked ? ask?.why : "";
    const isUnread = st?.mode === "editor" && !shown;
    const words = [
      ...(isUnread ? unreadLines(st) : []),
      shown?.footer.words,
      shown?.hand?.words,
      flash || held || (ask?.busy ? ask.placeholder : ""),
      shown && st?.mode !== "editor" && shown.preview.card.state === "loading"
        ? shown.preview.card.status
        : "",
      picking ? "Waiting for your choice in the panel" : "",
    ];
    const next = words.filter(Boolean).join(". ");
    if (next !== said) live.textContent = next;
    said = next;
  }

  /** A redraw keeps the scroll positions. A step of the user's brings the element into view. */
  function focusKey(key: string, caretEnd = false, preventScroll = false): void {
    const found = mount.querySelector<HTMLElement>(`[data-key="${key.replaceAll('"', "")}"]`);
    found?.focus({ preventScroll });
    if (caretEnd && hasCaret(found))
      found.setSelectionRange(found.value.length, found.value.length);
  }

  document.addEventListener("keydown", (event) => handlePageKey(page, event));
  // The title bar's close button takes no focus. Before another edit's load, the main process refuses the change.
  window.addEventListener("beforeunload", leavePage);
  motion.addEventListener("change", render);
  window.addEventListener("focus", () => void loadStills());
  studio.onChanged(() => void refresh());
  studio.onStep((step) => page.press(step));
  void refresh().then(loadStills);
  return page;
}

/** A new row can push the field in use under "more settings", where the keys that follow would be lost. */
function isFolded({ card }: EditorModel, focused: string): boolean {
  const more = card.kind === "part" ? card.more : null;
  return !!more && !more.open && more.rows.some(({ key }) => `${focused}.`.startsWith(`${key}.`));
}

/** A slider, too, is an input, but has no caret. */
function hasCaret(element: Element | null): element is HTMLInputElement | HTMLTextAreaElement {
  const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
  return isField && element.selectionStart !== null;
}

export const EditStudioShell = Object.freeze({ start });

/**
 * NAME     shell: the Edit Studio's page
 * PURPOSE  Shows the one edit that the main process holds open. Each change goes there, and its answer is drawn.
 * SCOPE    EditStudioShell.start
 * NOTES    A redraw replaces everything. Focus, scroll positions and unsent words are carried over by key.
 */
import type { Studio } from "#bridge/studio/studio.ts";
import { pressAsked } from "../ask/press.ts";
import { readThread } from "../ask/thread.ts";
import { watchExport } from "../export-sheet.ts";
import { handlePageKey, leaveField } from "../keyboard.ts";
import { takeWords } from "../timeline/hand-card.ts";
import type { EditorModel } from "../view/index.ts";
import { createPlayer, type Player } from "../viewer/player.ts";
import { isClosed, takeState } from "./answers.ts";
import { el } from "./elements.ts";
import { createFieldChanges } from "./field-changes.ts";
import { createModels } from "./models.ts";
import { newPageState, type StudioPage } from "./page-state.ts";
import { createReader } from "./reader.ts";
import { closedScreen, drawEditor, unreadLines, unreadScreen } from "./render.ts";
import { steady } from "./steady.ts";

const CHAT_END_PX = 8;
/** How long a line stays on the screen. */
const LINE_MS = 6000;

function start(mount: Element, studio: Studio): StudioPage {
  const state = newPageState();
  const root = el("div");
  const live = el("p", { class: "ws-live", role: "status" });
  const line = el("p", { class: "ws-said", "aria-hidden": "true" });
  mount.replaceChildren(root, line, live);
  readThread(state);
  const motion = matchMedia("(prefers-reduced-motion: reduce)");
  /** The look that each strip showed as chosen. */
  const chosenKeys = new Map<string, string>();
  let lineTimer = 0;
  let said = "";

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
    setField: (path, value) => fields.setField(path, value),
    changeField: (path, change) => fields.changeField(path, change),
    changesSent: () => fields.changesSent(),
    focusKey,
    returnTo(key, caretEnd) {
      const { activeElement: at } = document;
      const isElsewhere = at instanceof HTMLElement && at !== document.body;
      if (!isElsewhere || at.dataset["key"] === key) focusKey(key, caretEnd);
    },
    edit: () => models.editLayout(),
    frame: () => player.frame(),
    seek: (frame) => player.seek(frame),
    handModel: () => models.handModel(),
    reduceMotion: () => motion.matches,
  };
  const player: Player = createPlayer(page, root);
  const fields = createFieldChanges(page);
  const reader = createReader(page, player);
  const models = createModels(page, player);

  /** Sends all that was typed at once: the page has no time left for an answer. */
  function leavePage(): void {
    leaveField(document.activeElement);
    takeWords(page);
    fields.sendAll();
  }

  async function send(asked: Promise<unknown>): Promise<unknown> {
    const answer = await asked.catch(() => null);
    // Another version may have taken the place of the edit that this was asked of.
    if (isClosed(answer)) await reader.refresh();
    else takeState(state, answer);
    state.flash = "";
    void reader.loadLogo();
    render();
    return answer;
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
      const chosen = chosenIn(region)?.dataset["key"];
      // Also after a change in words has chosen another look.
      if (chosen && chosenKeys.get(name) !== chosen) {
        showChosen(region);
        chosenKeys.set(name, chosen);
      }
    }
    announce();
    if (key) focusKey(key, false, true);
    const field = document.activeElement;
    if (selectionStart !== undefined && hasCaret(field))
      field.setSelectionRange(selectionStart, selectionEnd ?? null);
    watchExport(page, reader.refresh);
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
    const layout = models.editLayout();
    if (st.mode === "editor" && !layout) {
      player.stop();
      return unreadScreen(page, reader.refresh);
    }
    let model = models.editorModel(layout);
    if (model && !model.parts.some(({ id }) => id === state.part)) {
      state.part = "overview";
      model = models.editorModel(layout);
    }
    if (model && focused && isFolded(model, focused)) {
      state.moreOpen.add(state.part);
      model = models.editorModel(layout);
    }
    state.shown = model;
    return model ? drawEditor(page, player, model) : closedScreen(page);
  }

  const chosenIn = (region: HTMLElement) =>
    region.role === "radiogroup" ? region.querySelector<HTMLElement>("[aria-checked=true]") : null;

  /** Scrolls a strip of looks to the chosen one. */
  function showChosen(strip: HTMLElement): void {
    const chosen = chosenIn(strip)?.getBoundingClientRect();
    const box = strip.getBoundingClientRect();
    if (!chosen) return;
    if (chosen.left < box.left || chosen.right > box.right)
      strip.scrollLeft += chosen.left - box.left - 4;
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
  window.addEventListener("focus", () => void reader.loadStills());
  studio.onChanged(() => void reader.refresh());
  studio.onStep((step) => page.press(step));
  void reader.refresh().then(reader.loadStills);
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

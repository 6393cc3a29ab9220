/**
 * NAME     edits-card: the video edits that the team works on, with their buttons
 * PURPOSE  An edit can be stopped, approved or changed from the office.
 * SCOPE    editsCard
 */
import { make } from "../../dom/make.ts";
import type { DeskCard } from "../sink.ts";
import type { DeskAction } from "../video-team/run-words.ts";

/** Resolves to false if the action was refused. */
export type OnAction = (runId: string, action: DeskAction, text?: string) => Promise<boolean>;

/**
 * Entries are kept by run id: `set` adds an unknown run and refreshes a known one. The whole card
 * is hidden while there are no entries.
 */
export interface EditsCard {
  readonly element: HTMLElement;
  set(runId: string, card: DeskCard): void;
  drop(runId: string): void;
}

const FIELD_MAX = 2000;

export function editsCard(page: Document, onAction: OnAction): EditsCard {
  const list = make(page, "ul");
  const title = make(page, "h3", {}, "Your edits");
  const element = make(page, "section", { class: "tw-card tw-edits", hidden: true }, title, list);
  const entries = new Map<string, Entry>();
  const follow = () => (element.hidden = entries.size === 0);
  return {
    element,
    set(runId, card) {
      let entry = entries.get(runId);
      if (!entry) {
        entry = new Entry(page, runId, onAction);
        entries.set(runId, entry);
        // A new edit goes on top. Later updates leave it where it is, so the list does not jump
        // under the pointer.
        list.prepend(entry.element);
      }
      entry.show(card);
      follow();
    },
    drop(runId) {
      // Dropping a run that has no entry does nothing.
      entries.get(runId)?.element.remove();
      entries.delete(runId);
      follow();
    },
  };
}

/** Elements are kept between updates, so that words being typed and the focus survive. */
class Entry {
  readonly element: HTMLElement;
  readonly #page: Document;
  readonly #title: HTMLElement;
  readonly #line: HTMLElement;
  readonly #actions: HTMLElement;
  readonly #changes: HTMLFormElement;
  readonly #field: HTMLInputElement;
  readonly #story: HTMLElement;
  readonly #act: (action: DeskAction, text?: string) => Promise<boolean>;
  /**
   * The ids of the buttons on show, joined by commas. It decides whether the buttons are rebuilt
   * and whether the form may open again.
   */
  #shown = "";

  constructor(page: Document, runId: string, onAction: OnAction) {
    this.#page = page;
    this.#act = (action, text) => onAction(runId, action, text);
    this.#title = make(page, "b");
    this.#line = make(page, "small");
    this.#actions = make(page, "div", { class: "tw-actions" });
    const label = "What should change?";
    const box = {
      class: "ot-field",
      maxlength: FIELD_MAX,
      "aria-label": label,
      placeholder: label,
    };
    this.#field = make(page, "input", box);
    const send = make(page, "button", { class: "ot-btn is-primary" }, "Send");
    this.#changes = make(page, "form", { class: "tw-changes", hidden: true }, this.#field, send);
    this.#story = make(page, "ol", { class: "tw-story", hidden: true });
    const parts = [this.#title, this.#line, this.#actions, this.#changes, this.#story];
    this.element = make(page, "li", {}, ...parts);
    this.#changes.addEventListener("submit", (event) => {
      // Without this the browser would submit the form itself and load a new page.
      event.preventDefault();
      void this.#askForChanges(this.#field.value.trim());
    });
  }

  show({ title, line, actions, story }: DeskCard): void {
    this.#title.textContent = title;
    this.#line.textContent = line;
    const ids = actions.map(({ id }) => id).join();
    // An update that offers the same actions leaves the buttons alone, so one that has the focus
    // keeps it.
    if (ids !== this.#shown) {
      this.#shown = ids;
      const { activeElement: focused } = this.#page;
      // This must be read before the buttons are replaced, because removing a focused element
      // takes the focus away from it. `focused` still holds the old button afterwards, so its
      // label can be looked up among the new ones.
      const hadFocus = this.#actions.contains(focused);
      const buttons = actions.map((action) => this.#button(action));
      this.#actions.replaceChildren(...buttons);
      // The last one changes nothing, if it is pressed once too often.
      const same = buttons.find(({ textContent }) => textContent === focused?.textContent);
      if (hadFocus) (same ?? buttons.at(-1))?.focus({ preventScroll: true });
      // If changes are no longer on offer, an open form closes. The words in its field stay.
      if (!actions.some(({ id }) => id === "changes")) this.#changes.hidden = true;
    }
    this.#story.hidden = !story;
    this.#story.replaceChildren(...(story ?? []).map((text) => make(this.#page, "li", {}, text)));
  }

  /** Refused words go back into the field, unless others were typed meanwhile. */
  async #askForChanges(words: string): Promise<void> {
    if (!words) return;
    // The field is emptied before the wait, so anything found in it afterwards was typed in the
    // meantime and must not be overwritten.
    this.#field.value = "";
    this.#changes.hidden = true;
    if ((await this.#act("changes", words)) || this.#field.value) return;
    this.#field.value = words;
    // While the answer was pending, `show` may have taken the button for changes away. The form
    // then stays closed, though the words are back in its field.
    this.#changes.hidden = !this.#shown.includes("changes");
  }

  #button({ id, label }: DeskCard["actions"][number]): HTMLElement {
    const button = make(this.#page, "button", { class: "ot-btn" }, label);
    button.addEventListener("click", () => {
      // This button only opens or closes the form. The action itself is sent when the form is
      // submitted, while other buttons act at once.
      if (id !== "changes") return void this.#act(id);
      this.#changes.hidden = !this.#changes.hidden;
      if (!this.#changes.hidden) this.#field.focus();
    });
    return button;
  }
}

/**
 * NAME     vocabulary: the words and snippets that dictation has learned
 * PURPOSE  The user can see, add and remove them. A change takes effect with the next dictation.
 * SCOPE    bindVocabSnippet, refreshWordLists
 */
import type { LearnerChanged } from "#bridge/types/dictation.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { byId, field } from "../elements.ts";
import { showStatus } from "../status.ts";

/**
 * Reaches the log only from change(), when a request rejects. The user then sees FAILED, while the
 * error itself stays in the log.
 */
const log = createLog("vocabulary");

const FULL = "That list is full. Remove something to add more.";
const UNSAVED = "That couldn’t be saved. It applies until Ottervale closes.";
const FAILED = "Couldn’t change that list. Try again.";

/**
 * One learned entry as paintChips draws it. The remove function already holds its own term or
 * trigger, so the painter needs no knowledge of which list it fills.
 */
interface Chip {
  text: string;
  remove: () => Promise<LearnerChanged>;
}

export function bindVocabSnippet(): void {
  const { ov } = window;
  // bindAdder passes one trimmed text for each field id, in the order of the ids. The order here
  // must therefore match the destructuring in the callback.
  bindAdder("vocab-add-btn", ["vocab-add-input"], ([term = ""]) => ov.dictationAddVocab({ term }));
  bindAdder("snippet-add-btn", ["snippet-trigger", "snippet-expansion"], (texts) => {
    const [trigger = "", expansion = ""] = texts;
    return ov.dictationAddSnippet({ trigger, expansion });
  });
}

export async function refreshWordLists(): Promise<void> {
  await Promise.all([refreshVocabList(), refreshSnippetList()]);
}

async function refreshVocabList(): Promise<void> {
  const { ov } = window;
  const { terms = [] } = await ov.dictationVocabulary();
  const chips = terms.map((term) => ({
    text: term,
    remove: () => ov.dictationRemoveVocab({ term }),
  }));
  paintChips("vocab-list", chips, "No learned words yet.");
}

async function refreshSnippetList(): Promise<void> {
  const { ov } = window;
  const { snippets = {} } = await ov.dictationSnippets();
  // The trigger is the key of the record, so it alone is enough to remove a snippet. The expansion
  // serves only for display.
  const chips = Object.entries(snippets).map(([trigger, expansion]) => ({
    text: `${trigger} → ${expansion}`,
    remove: () => ov.dictationRemoveSnippet({ trigger }),
  }));
  paintChips("snippet-list", chips, "No snippets yet.");
}

function paintChips(listId: string, chips: readonly Chip[], empty: string): void {
  const items = chips.map(({ text, remove }) => {
    const button = make(document, "button", { "aria-label": "Remove" }, "×");
    onSinglePress(button, () => {
      // The chip is about to go, and the focus with it.
      byId(listId).parentElement?.querySelector("input")?.focus();
      void change(remove);
    });
    return make(
      document,
      "li",
      { class: "ot-chip", "data-tip": text },
      make(document, "span", {}, text),
      button,
    );
  });
  // Replaces the whole list, so chips of an earlier read never remain beside new ones. An empty
  // list gets a single plain item, which has no button to press.
  byId(listId).replaceChildren(...(items.length > 0 ? items : [make(document, "li", {}, empty)]));
}

/** Return in the last field adds, like the button. */
function bindAdder(
  buttonId: string,
  fieldIds: readonly string[],
  add: (texts: readonly string[]) => Promise<LearnerChanged>,
): void {
  const fields = fieldIds.map(field);
  async function submit(): Promise<void> {
    const texts = fields.map(({ value }) => value.trim());
    // One blank field stops the request: the trigger "sig" with an expansion of spaces gives
    // ["sig", ""], and nothing is sent. After a refused or failed change the fields keep their
    // text, so the user can try again without retyping.
    if (texts.includes("") || !(await change(() => add(texts)))) return;
    for (const it of fields) it.value = "";
    fields[0]?.focus();
  }
  byId(buttonId).addEventListener("click", () => void submit());
  fields.at(-1)?.addEventListener("keydown", (event) => {
    // While an input method is composing, Return confirms the candidate word, so it must not
    // submit a half-written term.
    if (event instanceof KeyboardEvent && event.key === "Enter" && !event.isComposing)
      void submit();
  });
}

/** Returns whether the change was made. Either way the lists show what is stored. */
async function change(request: () => Promise<LearnerChanged>): Promise<boolean> {
  // Stays false when the request throws, which tells submit() to leave the fields alone.
  let ok = false;
  try {
    const answer = await request();
    ({ ok } = answer);
    if (!ok) showStatus(FULL, { kind: "warning" });
    // Checked apart from ok, because a change can be made and still not be saved. With ok true and
    // unsaved true, the warning appears, yet the caller counts it as a success and clears the
    // fields.
    if (answer.unsaved) showStatus(UNSAVED, { kind: "warning" });
  } catch (error) {
    log.warn("not changed:", error);
    showStatus(FAILED, { kind: "error" });
  }
  // Stands after the catch so that a failed request also redraws both lists. Since it is awaited,
  // submit() clears its fields only once the lists are drawn.
  await refreshWordLists();
  return ok;
}

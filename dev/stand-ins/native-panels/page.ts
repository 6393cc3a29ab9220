/**
 * NAME     page: renders one native panel's controls, and reports the user's actions
 * PURPOSE  A control keeps its focus and text while others around it change.
 * SCOPE    Loaded by panel.html. index.ts calls `show`, and reads events from the page's console.
 */
export interface PopUpItem {
  value: string;
  label: string;
  enabled: boolean;
}
/**
 * `on` serves two kinds: pressed for a press button, checked for a switch. Missing fields get
 * their defaults in `show`.
 */
export interface Control {
  id: string;
  kind: "press" | "switch" | "popup" | "secure" | "text";
  frame: [x: number, y: number, w: number, h: number];
  label?: string;
  visible?: boolean;
  disabled?: boolean;
  on?: boolean;
  value?: string;
  placeholder?: string;
  items?: PopUpItem[];
}
type Say = (event: string, more?: object) => void;

/**
 * Elements are reused by id from one call to the next, which is what keeps focus and caret in
 * place.
 */
const elements = new Map<string, HTMLElement>();

/**
 * Takes the full list each time: a control that is missing from it is removed, a new one is made,
 * and the others are updated in place.
 */
function show(controls: Control[]): void {
  for (const [id, element] of elements) {
    if (controls.some((one) => one.id === id)) continue;
    element.remove();
    elements.delete(id);
  }
  for (const control of controls) {
    const { id, kind, frame, label = "", visible = true, disabled = false } = control;
    // The kind counts only when the element is made, so a control must keep its kind for as long
    // as its id stays in the list.
    const element = elements.get(id) ?? make(control);
    elements.set(id, element);
    const [left, top, width, height] = frame.map((side) => `${side}px`);
    Object.assign(element.style, { left, top, width, height });
    element.hidden = !visible;
    element.ariaLabel = label;
    element.toggleAttribute("disabled", disabled);
    if (kind === "press") element.textContent = label;
    if (kind === "press") element.ariaPressed = String(control.on === true);
    if (kind === "switch") element.ariaChecked = String(control.on === true);
    if (element instanceof HTMLSelectElement) fill(element, control);
    if (element instanceof HTMLInputElement) {
      element.placeholder = control.placeholder ?? "";
      // A secure field's value is left alone, so a repaint doesn't wipe what the user has typed
      // there.
      if (kind === "text") setText(element, control.value ?? "");
    }
  }
}
// A module's functions are not global, and index.ts calls `show` by name from outside.
Object.assign(window, { show });

function make({ id, kind }: Control): HTMLElement {
  // One JSON line per event. `id` tells index.ts which control it belongs to, and `more` adds the
  // state that goes with the event.
  const say: Say = (event, more) => console.debug(JSON.stringify({ id, kind, event, ...more }));
  const element =
    kind === "popup"
      ? makePopUp(say)
      : kind === "press" || kind === "switch"
        ? makeButton(kind, say)
        : makeField(kind, say);
  element.id = id;
  document.body.append(element);
  return element;
}

function makeButton(kind: "press" | "switch", say: Say): HTMLElement {
  const button = document.createElement("button");
  if (kind === "switch") button.role = "switch";
  button.addEventListener("click", () => {
    if (kind === "press") return say("press");
    // The switch flips at once, without waiting for a repaint, and reports the new state: from
    // "true" it goes to "false" and says `on: false`.
    const on = button.ariaChecked !== "true";
    button.ariaChecked = String(on);
    say("change", { on });
  });
  return button;
}

function makePopUp(say: Say): HTMLElement {
  const list = document.createElement("select");
  list.addEventListener("change", () => say("change", { value: list.value }));
  return list;
}

function makeField(kind: "secure" | "text", say: Say): HTMLElement {
  const field = document.createElement("input");
  if (kind === "secure") field.type = "password";
  const tell = (event: string) => () => {
    // Read when the event fires, so the report has the text and selection of that moment.
    const { value: text, selectionStart, selectionEnd } = field;
    say(event, kind === "text" ? { text, selectionStart, selectionEnd } : {}); // a secret field's text is not reported
  };
  field.addEventListener("input", tell("change"));
  field.addEventListener("focus", tell("focus"));
  field.addEventListener("blur", tell("blur"));
  field.addEventListener("keydown", ({ key }) => {
    // `tell` returns a listener, hence the second pair of parentheses to run it now.
    if (key === "Enter") tell("submit")();
    if (key === "Escape") tell("cancel")();
  });
  return field;
}

function fill(list: HTMLSelectElement, { items = [], value = "" }: Control): void {
  const options = items.map((item) => {
    const option = new Option(item.label, item.value);
    option.disabled = !item.enabled;
    return option;
  });
  list.replaceChildren(...options);
  // Must follow the new options, since replacing them loses the selection. A value that matches no
  // option leaves nothing selected.
  list.value = value;
}

function setText(field: HTMLInputElement, text: string): void {
  // Assigning even the same text could move the caret, so a repaint while the user types must skip
  // it.
  if (field.value !== text) field.value = text;
}

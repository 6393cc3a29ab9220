/**
 * NAME     input: forwards the mouse and the keyboard from the viewer page
 * PURPOSE  The simulated desktop gets every key and click that is not meant for the strip.
 * SCOPE    forwardInput, and typeText
 * NOTES    Browsers compose letters such as é and 日, and paste, in text fields only. So a field has the focus for the desktop.
 */
import type { Modifier } from "../../keys.ts";
import type { Action } from "../messages.ts";
import { byId } from "./dom.ts";
import type { Screen } from "./screen.ts";

interface InputDeps {
  screen: Screen;
  post: (action: Action) => void;
  onDragEnd: () => void;
}

/** Read from `code`: under X11, `key` calls Alt "Meta" while Shift is held. */
const MODIFIER_CODE = /^(Alt|Control|Meta|Shift|OS)(Left|Right)$/;
/** Keys that the browser or an input method turns into text. */
const COMPOSING_KEYS = new Set(["Dead", "Process", "Unidentified"]);

export function forwardInput(deps: InputDeps): void {
  const field = byId("keys", HTMLTextAreaElement);
  forwardMouse(deps, field);
  forwardKeys(deps, field);
  forwardText(deps, field);
  deps.screen.element.addEventListener("focus", () => field.focus());
  field.focus();
}

/** Types as if each character had a key. */
export function typeText(text: string, post: InputDeps["post"]): void {
  for (const key of text)
    for (const phase of ["down", "up"] as const) post({ is: "key", phase, key, modifiers: [] });
}

function forwardMouse({ screen, post, onDragEnd }: InputDeps, field: HTMLElement): void {
  const { element } = screen;
  let isDragging = false;
  const postButton = (is: "down" | "up", event: MouseEvent) => {
    const { button, detail } = event;
    post({ is, at: screen.toDesktop(event), button, clicks: Math.max(1, detail) });
  };
  element.addEventListener("mousedown", (event) => {
    event.preventDefault();
    element.focus();
    // What is composed next appears at the click.
    Object.assign(field.style, { left: `${event.clientX}px`, top: `${event.clientY}px` });
    if (event.target !== element) return; // the tray icon or its menu
    isDragging = true;
    postButton("down", event);
  });
  // On the window, because a drag may end outside the desktop.
  addEventListener("mousemove", (event) => {
    if (isDragging || event.target === element) post({ is: "move", at: screen.toDesktop(event) });
  });
  addEventListener("mouseup", (event) => {
    if (!isDragging) return;
    isDragging = event.buttons !== 0;
    postButton("up", event);
    onDragEnd();
  });
  element.addEventListener("contextmenu", (event) => event.preventDefault());
  element.addEventListener("wheel", (event) =>
    post({ is: "scroll", at: screen.toDesktop(event), dx: event.deltaX, dy: event.deltaY }),
  );
}

function forwardKeys({ post }: InputDeps, field: HTMLElement): void {
  const forward = (phase: "down" | "up") => (event: KeyboardEvent) => {
    if (event.target !== field && event.target !== document.body) return;
    if (phase === "down" && makesText(event)) return;
    event.preventDefault();
    if (event.key === "F6") return byId("type", HTMLElement).focus();
    post({ is: "key", phase, key: keyOf(event), modifiers: modifiersOf(event) });
  };
  addEventListener("keydown", forward("down"));
  addEventListener("keyup", forward("up"));
  // The window manager takes some combinations, and their "up" never arrives.
  addEventListener("blur", () => post({ is: "release-keys" }));
}

/** True for a key that composes a letter or pastes. `forwardText` hears of the result. */
function makesText({ key, isComposing, ctrlKey, altKey, shiftKey }: KeyboardEvent): boolean {
  const pastes = ctrlKey ? key.toLowerCase() === "v" && !altKey : shiftKey && key === "Insert";
  return isComposing || COMPOSING_KEYS.has(key) || pastes;
}

function forwardText({ post }: InputDeps, field: HTMLTextAreaElement): void {
  const take = () => {
    typeText(field.value, post);
    field.value = "";
  };
  field.addEventListener("compositionend", take);
  field.addEventListener("input", (event) => {
    if (!(event instanceof InputEvent && event.isComposing)) take();
  });
  field.addEventListener("paste", (event) => {
    event.preventDefault();
    post({ is: "paste", text: event.clipboardData?.getData("text/plain") ?? "" });
  });
}

function keyOf({ key, code }: KeyboardEvent): string {
  const modifier = key === "AltGraph" ? undefined : MODIFIER_CODE.exec(code)?.[1];
  return modifier === "OS" ? "Meta" : (modifier ?? key);
}

function modifiersOf({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): Modifier[] {
  // Shift is already part of a typed character.
  const isTyped = Array.from(key).length === 1 && !altKey && !ctrlKey && !metaKey;
  const held: [Modifier, boolean][] = [
    ["Alt", altKey],
    ["Control", ctrlKey],
    ["Meta", metaKey],
    ["Shift", shiftKey && !isTyped],
  ];
  return held.flatMap(([name, isHeld]) => (isHeld ? [name] : []));
}

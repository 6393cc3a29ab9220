/**
 * NAME     input: forwards the mouse and the keyboard from the viewer page
 * PURPOSE  The simulated desktop gets every key and click that is not meant for the strip.
 * SCOPE    forwardInput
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

export function forwardInput(deps: InputDeps): void {
  forwardMouse(deps);
  forwardKeys(deps);
  deps.screen.element.focus();
}

function forwardMouse({ screen, post, onDragEnd }: InputDeps): void {
  const { element } = screen;
  let isDragging = false;
  const postButton = (is: "down" | "up", event: MouseEvent) => {
    const { button, detail } = event;
    post({ is, at: screen.toDesktop(event), button, clicks: Math.max(1, detail) });
  };
  element.addEventListener("mousedown", (event) => {
    event.preventDefault();
    element.focus();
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

function forwardKeys({ screen, post }: InputDeps): void {
  const forward = (phase: "down" | "up") => (event: KeyboardEvent) => {
    if (event.target !== screen.element && event.target !== document.body) return;
    event.preventDefault();
    if (event.key === "F6") return byId("type", HTMLElement).focus();
    post({ is: "key", phase, key: keyOf(event), modifiers: modifiersOf(event) });
  };
  addEventListener("keydown", forward("down"));
  addEventListener("keyup", forward("up"));
  // The window manager takes some combinations, and their "up" never arrives.
  addEventListener("blur", () => post({ is: "release-keys" }));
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

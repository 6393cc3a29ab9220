/**
 * NAME     pointer: what clicks, drags and the wheel do on the simulated desktop
 * PURPOSE  A click activates a window and places the caret, and buttons act on release.
 * SCOPE    createPointer, used by createDesktop
 */
import type { Actions } from "./actions.ts";
import type { By, Desktop, DesktopEvent, PointerButton, PressOptions } from "./contract.ts";
import type { DesktopState, LaidDesktop, LaidWindow } from "./drawing/frame.ts";
import { placeInField } from "./drawing/layout.ts";
import { isUsable, within, type Element } from "./drawing/layout-result.ts";
import { move, type Editing } from "./edit-text.ts";
import type { MenuItemData, Node, Point, WindowData } from "./scene.ts";
import type { Windows } from "./windows.ts";

interface PointerDeps {
  state: DesktopState;
  /** The keys held down. */
  held: ReadonlySet<string>;
  node: (id: string) => Node | undefined;
  lay: () => LaidDesktop;
  redraw: () => void;
  tell: (event: DesktopEvent) => void;
  bringToFront: (pid: number) => boolean;
  windows: Pick<Windows, "raise">;
  actions: Pick<Actions, "apply" | "activate">;
}

type Pointer = Pick<
  Desktop,
  "pointer" | "movePointer" | "dragTo" | "press" | "release" | "buttonDown" | "scroll"
> & {
  /** The notch loses the keyboard. */
  leaveNotch: () => void;
};

/**
 * The returned methods share one gesture through these variables: press records what was hit,
 * dragTo moves it, and release clears it and acts.
 */
export function createPointer(deps: PointerDeps, start: Point): Pointer {
  const { state, held, lay, redraw, tell } = deps;
  let pointer = start;
  let isButtonDown = false;
  let pressed: { element: Element; at: Point } | { window: WindowData; from: Point } | null = null;

  // Takes the first match, so the list must run front to back. With a pid, other apps' windows are
  // passed over, and input reaches that app even where another window covers it.
  const windowAt = (at: Point, pid?: number) =>
    lay().windows.find(
      (one) => within(one.data.at, at) && (pid === undefined || one.app.pid === pid),
    );

  // Without a pid this is the real pointer: it moves there, the press is announced, and it can hit
  // the bar and raise a window. With a pid none of that happens, and the press goes to that app's
  // window unless a menu is open.
  function press(
    at: Point,
    { button = "left", clicks = 1, by = "person", pid, taken }: PressOptions = {},
  ): void {
    isButtonDown = true;
    if (pid === undefined) {
      pointer = at;
      tell({ is: "press", at, button, by });
    }
    // A taken press hits nothing on the desktop, though the button counts as down and the notch
    // still loses the keyboard.
    if (taken) return pid === undefined ? leaveNotch() : undefined;
    // An open menu gets the press before anything beneath it. An item waits for release; a press
    // elsewhere only closes the menu.
    if (state.menu) {
      const item = elementAt(lay().menu?.elements ?? [], at);
      if (!item) state.menu = null;
      else pressed = { element: item, at };
      return redraw();
    }
    const inBar = pid === undefined && elementAt(lay().bar.elements, at);
    if (inBar) {
      if (inBar.kind === "menu-title") openMenuOf(inBar);
      // The pid follows the four-character prefix: "app:812" gives 812.
      if (inBar.id.startsWith("app:")) deps.bringToFront(Number(inBar.id.slice(4)));
      return redraw();
    }
    const under = windowAt(at, pid);
    const inNotch = under !== undefined && under.app === state.notch?.app;
    if (inNotch) return pressNotch(under, at, clicks, button);
    if (pid === undefined) leaveNotch();
    if (!under) return redraw();
    // A modal window blocks its siblings only while its id is in state.order. A blocked window is
    // still raised by the pointer, but none of its elements is hit and no drag starts.
    const blocked = under.app.windows.some(
      (w) => w.modal && w !== under.data && state.order.includes(w.id),
    );
    if (pid === undefined) deps.windows.raise(under.data, under.app);
    if (blocked) return redraw();
    // Elements win over the strip that drags the window. With the window's top at y 100, empty
    // space drags it down to y 145, and no longer at 146.
    const element = elementAt(under.layout.elements, at);
    if (element?.kind === "menu-title") openMenuOf(element);
    else if (element) pressed = { element, at };
    else if (at.y < under.data.at.y + 46) pressed = { window: under.data, from: at };
    if (element) focusBy(element, under, at, clicks, button);
    redraw();
  }

  function leaveNotch(): void {
    if (!state.notch) return;
    state.notch.hasKeys = false;
    tell({ is: "notch", what: "away", id: "", text: "" });
  }

  /** A click in the notch's field gives it the keyboard, without changing the front app. */
  function pressNotch(under: LaidWindow, at: Point, clicks: number, button: PointerButton): void {
    const element = elementAt(under.layout.elements, at);
    if (element) pressed = { element, at };
    else tell({ is: "notch", what: "press", id: "", text: "" });
    if (element?.kind === "field" && state.notch) {
      state.notch.hasKeys = true;
      focusBy(element, under, at, clicks, button);
    }
    redraw();
  }

  function focusBy(
    element: Element,
    under: LaidWindow,
    at: Point,
    clicks: number,
    button: PointerButton,
  ): void {
    const node = deps.node(element.id);
    if (state.system === "windows" && node?.is === "button" && !isInToolbar(element, under))
      state.focus.set(under.data.id, { id: element.id, anchor: 0, caret: 0 });
    if (node?.is !== "field" || node.disabled) return;
    const before = state.focus.get(under.data.id);
    // The old focus is passed on only if it belongs to this field, as offsets in another element
    // say nothing about this text.
    const caret = placeInField(node, element.at, at, before?.id === element.id ? before : null);
    // With the anchor at 4, a shift-click at 9 selects from 4 to 9.
    const keeps = before?.id === element.id && held.has("shift");
    const text = { value: node.value, anchor: keeps ? before.anchor : caret, caret };
    const isEntering = node.address === true && before?.id !== element.id;
    const count = isEntering ? 3 : clicks; // a browser selects the whole address
    const { anchor, caret: end } = count > 1 ? widen(text, count) : text;
    // A right click in the field that already has the focus leaves its selection as it was, ready
    // for Cut or Copy.
    if (button === "left" || before?.id !== element.id)
      state.focus.set(under.data.id, { id: element.id, anchor, caret: end });
    if (button === "right")
      state.menu = { from: element.id, title: "Edit", at, items: structuredClone(editItems) };
  }

  // A menu item is chosen wherever the button comes up. Other elements act only if the point is
  // inside the rectangle they had at the press, and the front window there is their own.
  function release(at: Point, { pid, taken }: PressOptions = {}): void {
    const was = pressed;
    pressed = null;
    isButtonDown = false;
    if (taken || !was || "window" in was) return;
    if (was.element.kind === "menu-item") return chooseItem(was.element);
    const under = windowAt(at, pid);
    if (!under || !within(was.element.at, at) || under.data.id !== was.element.window) return;
    deps.actions.activate(was.element, under.app);
    redraw();
  }

  function movePointer(to: Point, by: By = "person", drags = true): void {
    const notch = state.notch?.window.at;
    // Both points are compared before the pointer changes, so only crossing the notch's edge is
    // announced, not moving about inside it.
    const [was, now] = [pointer, to].map((one) => notch !== undefined && within(notch, one));
    pointer = to;
    tell({ is: "moved", at: to, by });
    if (was !== now) tell({ is: "notch", what: now ? "enter" : "leave", id: "", text: "" });
    if (drags) dragTo(to);
  }

  function dragTo(to: Point): void {
    if (!pressed) return;
    // The starting point moves along, so each step adds only the new distance: (100, 80) to (110,
    // 85) shifts the window by 10 and 5, then (115, 85) by 5 and 0.
    if ("window" in pressed) {
      const { at } = pressed.window;
      at.x += to.x - pressed.from.x;
      at.y += to.y - pressed.from.y;
      pressed.from = to;
      return redraw();
    }
    const { element } = pressed;
    const node = deps.node(element.id);
    const focus = state.focus.get(element.window);
    // Selects only while the pressed field still has the focus. The anchor stays and the caret
    // follows the pointer.
    if (node?.is !== "field" || focus?.id !== element.id) return;
    state.focus.set(element.window, { ...focus, caret: placeInField(node, element.at, to, focus) });
    redraw();
  }

  function scroll(at: Point, by: Point): void {
    // Boxes with no room to scroll are left out, so the wheel over one of them moves a box around
    // it.
    const boxes = windowAt(at)?.layout.scrolls.filter((one) => within(one.at, at) && one.most > 0);
    const box = boxes?.at(-1);
    if (!box) return;
    const moved = (state.scrolled.get(box.id) ?? 0) + by.y;
    // With a limit of 300, scrolling 50 on from 280 stops at 300.
    state.scrolled.set(box.id, Math.max(0, Math.min(box.most, moved)));
    redraw();
  }

  function openMenuOf(title: Element): void {
    const menu = state.front?.menus.find((one) => one.name === title.name);
    if (!menu) return;
    const at = { x: title.at.x, y: title.at.y + title.at.height };
    state.menu = { from: menu.name, title: menu.name, items: menu.items, at };
  }

  function chooseItem(element: Element): void {
    const menu = state.menu;
    // The first part of the path is dropped: "File > Export > PDF" finds Export in the open menu,
    // then PDF among its items. An unknown name leaves no items to search, so nothing is chosen.
    const path = element.id.split(" > ").slice(1);
    let items = menu?.items ?? [];
    let item: MenuItemData | undefined;
    for (const name of path) {
      item = items.find((one) => one.name === name);
      items = item?.items ?? [];
    }
    if (!menu || !item || item.disabled) return;
    if (item.items) menu.sub = menu.sub === item.name ? undefined : item.name;
    else {
      state.menu = null;
      if (state.front)
        for (const effect of item.does ?? []) deps.actions.apply(effect, state.front);
    }
    redraw();
  }

  return {
    // A function, as the variable is reassigned; a plain property would keep the starting point.
    pointer: () => pointer,
    movePointer,
    dragTo,
    press,
    release,
    buttonDown: () => isButtonDown,
    scroll,
    leaveNotch,
  };
}

const editItems: MenuItemData[] = [
  { name: "Cut", does: [{ run: "cut" }] },
  { name: "Copy", does: [{ run: "copy" }] },
  { name: "Paste", does: [{ run: "paste" }] },
  { name: "Select All", does: [{ run: "select-all" }] },
];

/** On Windows, pressing such a button leaves the keyboard in the text. */
function isInToolbar({ parent }: Element, under: LaidWindow): boolean {
  // The parent is an index into the window's elements. An index without an element ends the climb.
  const box = under.layout.elements[parent];
  return box !== undefined && (box.kind === "toolbar" || isInToolbar(box, under));
}

/** Returns the innermost usable element at the point. */
function elementAt(elements: Element[], at: Point): Element | undefined {
  // Relies on inner elements coming later in the list. An unusable one is skipped in favour of a
  // usable one around it.
  return elements.findLast((one) => isUsable(one) && within(one.at, at));
}

/** A double click selects the word, a triple click the paragraph. */
function widen(text: Editing, clicks: number): Editing {
  if (clicks > 2) return move({ ...move(text, "line-start", false) }, "line-end", true);
  // In "don't stop" with the caret at 2, two characters match before it and three after, which
  // selects 0 to 5. Between two spaces nothing matches and the selection is empty.
  const before = /[\p{L}\p{N}’'-]*$/u.exec(text.value.slice(0, text.caret))?.[0].length ?? 0;
  const after = /^[\p{L}\p{N}’'-]*/u.exec(text.value.slice(text.caret))?.[0].length ?? 0;
  return { ...text, anchor: text.caret - before, caret: text.caret + after };
}

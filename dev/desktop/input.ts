/**
 * NAME     input: pointer and keyboard handling of the simulated desktop
 * PURPOSE  A click activates a window and places the caret, buttons act on release, and keys go to the focused
 *          app.
 * SCOPE    createInput, used by createDesktop.
 */
import type { Actions } from "./actions.ts";
import type {
  By,
  Desktop,
  DesktopEvent,
  FocusedField,
  PointerButton,
  PressOptions,
} from "./contract.ts";
import { eraseBack, eraseForward, insert, move, type Editing, type Way } from "./edit-text.ts";
import { itemsOf } from "./apps/menus.ts";
import type { Terminals } from "./apps/terminal-session.ts";
import type { DesktopState, LaidDesktop, LaidWindow } from "./drawing/frame.ts";
import { isModifier, typedBy, type Modifier } from "./keys.ts";
import { placeInField } from "./drawing/layout.ts";
import type { AppData, Command, MenuItemData, Node, Point, WindowData } from "./scene.ts";
import { within, type Element } from "./drawing/layout-result.ts";
import type { Typing } from "./typing.ts";
import type { Windows } from "./windows.ts";

/** What input handling needs from the desktop. */
export interface InputDeps {
  state: DesktopState;
  lay: () => LaidDesktop;
  redraw: () => void;
  tell: (event: DesktopEvent) => void;
  isLocked: () => boolean;
  node: (id: string) => Node | undefined;
  bringToFront: (pid: number) => boolean;
  windows: Pick<Windows, "appOf" | "frontWindowOf" | "raise">;
  actions: Actions;
  typing: Pick<Typing, "focusedField" | "edit">;
  terminals: Pick<Terminals, "press">;
}

type Input = Pick<
  Desktop,
  | "pointer"
  | "movePointer"
  | "dragTo"
  | "press"
  | "release"
  | "buttonDown"
  | "scroll"
  | "keyDown"
  | "keyUp"
  | "held"
  | "type"
  | "takeKeys"
>;

/**
 * The returned methods share the pointer, the held keys and the pending press through this
 * closure. Focus, menus and scroll offsets live in `state`, where the layout can see them, so a
 * change there is followed by a redraw.
 */
export function createInput(deps: InputDeps, start: Point): Input {
  const { state, lay, redraw, tell } = deps;
  const { appOf, frontWindowOf, raise } = deps.windows;
  const { apply, activate, go } = deps.actions;
  const { focusedField, edit } = deps.typing;
  // Listeners that may claim a person's key before the desktop handles it. Each gets the key and
  // the keys that were held before it.
  const takers = new Set<(key: string, held: ReadonlySet<string>) => boolean>();
  const heldKeys = new Set<string>();
  let pointer = start;
  let isButtonDown = false;
  // What the button went down on, kept until release. An element waits to be activated or has its
  // selection stretched; a window is being dragged, with `from` as the last point handled.
  let pressed: { element: Element; at: Point } | { window: WindowData; from: Point } | null = null;

  // ---- the pointer --------------------------------------------------------------------------------------------------

  const windowAt = (at: Point, pid?: number) =>
    lay().windows.find(
      (one) => within(one.data.at, at) && (pid === undefined || one.app.pid === pid),
    );

  // With a `pid` the press is addressed to one app: the pointer stays put, no press event is told,
  // the bar is skipped, the window isn't raised, and a window of that app is hit even when another
  // covers it.
  function press(
    at: Point,
    { button = "left", clicks = 1, by = "person", pid, taken }: PressOptions = {},
  ): void {
    isButtonDown = true;
    if (pid === undefined) {
      pointer = at;
      tell({ is: "press", at, button, by });
    }
    // A press that something else has taken still counts as a press away from the notch, but it
    // hits nothing here.
    if (taken) return pid === undefined ? leaveNotch() : undefined;
    // An open menu takes the press whatever lies beneath. A press outside its items only closes
    // it, so a second press is needed to reach the window.
    if (state.menu) {
      const item = elementAt(lay().menu?.elements ?? [], at);
      if (!item) state.menu = null;
      else pressed = { element: item, at };
      return redraw();
    }
    const inBar = pid === undefined && elementAt(lay().bar.elements, at);
    if (inBar) {
      if (inBar.kind === "menu-title") openMenuOf(inBar);
      // The process number follows the prefix: "app:412" gives 412.
      if (inBar.id.startsWith("app:")) deps.bringToFront(Number(inBar.id.slice(4)));
      return redraw();
    }
    const under = windowAt(at, pid);
    const inNotch = under !== undefined && under.app === state.notch?.app;
    if (inNotch) return pressNotch(under, at, clicks, button);
    if (pid === undefined) leaveNotch();
    if (!under) return redraw();
    // A modal window blocks its app's other windows for as long as it is in `state.order`. A
    // blocked window can still be raised, but its elements get no press.
    const blocked = under.app.windows.some(
      (w) => w.modal && w !== under.data && state.order.includes(w.id),
    );
    if (pid === undefined) raise(under.data, under.app);
    if (blocked) return redraw();
    const element = elementAt(under.layout.elements, at);
    // A menu title acts at once, while other elements wait for release. Where no usable element is
    // hit, the top 46 points drag the window: for one at y 100, a press at 145 drags and one at
    // 146 doesn't.
    if (element?.kind === "menu-title") openMenuOf(element);
    else if (element) pressed = { element, at };
    else if (at.y < under.data.at.y + 46) pressed = { window: under.data, from: at };
    if (element) focusBy(element, under, at, clicks, button);
    redraw();
  }

  // Only the keyboard is given up; the notch itself stays. The event is told even if the notch had
  // no keys.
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
    if (node?.is !== "field" || node.disabled) return;
    const before = state.focus.get(under.data.id);
    // The earlier caret is passed on only if it belongs to this same field, as offsets from
    // another field would mean nothing here.
    const caret = placeInField(node, element.at, at, before?.id === element.id ? before : null);
    // A click with shift held in the focused field keeps the anchor, so the selection grows or
    // shrinks to the clicked place.
    const keeps = before?.id === element.id && heldKeys.has("shift");
    const text = { value: node.value, anchor: keeps ? before.anchor : caret, caret };
    const { anchor, caret: end } = clicks > 1 ? widen(text, clicks) : text;
    // A right click in the field that already has the focus leaves its selection alone, so that
    // Cut and Copy in the menu have something to act on. In another field it moves the focus
    // first.
    if (button === "left" || before?.id !== element.id)
      state.focus.set(under.data.id, { id: element.id, anchor, caret: end });
    if (button === "right")
      state.menu = { from: element.id, title: "Edit", at, items: structuredClone(editItems) };
  }

  function release(at: Point, { pid, taken }: PressOptions = {}): void {
    // The pending press is cleared before anything acts on it, so no path out of this method
    // leaves a drag running.
    const was = pressed;
    pressed = null;
    isButtonDown = false;
    if (taken || !was || "window" in was) return;
    // A menu item is chosen wherever the button comes up. Other elements need the release to be
    // within the box recorded at the press and in the same window, so sliding off a button cancels
    // it.
    if (was.element.kind === "menu-item") return chooseItem(was.element);
    const under = windowAt(at, pid);
    if (!under || !within(was.element.at, at) || under.data.id !== was.element.window) return;
    activate(was.element, under.app);
    redraw();
  }

  function movePointer(to: Point, by: By = "person", drags = true): void {
    const notch = state.notch?.window.at;
    // Both points are tested before `pointer` is overwritten; the difference between them decides
    // whether the notch is told of an enter or a leave.
    const [was, now] = [pointer, to].map((one) => notch !== undefined && within(notch, one));
    pointer = to;
    tell({ is: "moved", at: to, by });
    if (was !== now) tell({ is: "notch", what: now ? "enter" : "leave", id: "", text: "" });
    if (drags) dragTo(to);
  }

  function dragTo(to: Point): void {
    if (!pressed) return;
    if ("window" in pressed) {
      // The window moves by the step since the last point, and `from` then advances. Dragging from
      // x 100 to 110 and on to 125 adds 10 and then 15; without the advance the second step would
      // add 25.
      const { at } = pressed.window;
      at.x += to.x - pressed.from.x;
      at.y += to.y - pressed.from.y;
      pressed.from = to;
      return redraw();
    }
    const { element } = pressed;
    const node = deps.node(element.id);
    const focus = state.focus.get(element.window);
    if (node?.is !== "field" || focus?.id !== element.id) return;
    // The anchor is left as it was, so moving the caret stretches the selection from where the
    // press began.
    state.focus.set(element.window, { ...focus, caret: placeInField(node, element.at, to, focus) });
    redraw();
  }

  function scroll(at: Point, by: Point): void {
    // Boxes with nothing to scroll are passed over, so an outer one can take the movement. Of
    // those left, the last in the list wins.
    const boxes = windowAt(at)?.layout.scrolls.filter((one) => within(one.at, at) && one.most > 0);
    const box = boxes?.at(-1);
    if (!box) return;
    const moved = (state.scrolled.get(box.id) ?? 0) + by.y;
    // The offset stays between 0 and the box's `most`: at 80 of 100, a scroll by 40 ends at 100.
    state.scrolled.set(box.id, Math.max(0, Math.min(box.most, moved)));
    redraw();
  }

  // ---- menus --------------------------------------------------------------------------------------------------------

  function openMenuOf(title: Element): void {
    const menu = state.front?.menus.find((one) => one.name === title.name);
    if (!menu) return;
    const at = { x: title.at.x, y: title.at.y + title.at.height };
    state.menu = { from: menu.name, title: menu.name, items: menu.items, at };
  }
  function chooseItem(element: Element): void {
    const menu = state.menu;
    // The first part of the id is dropped and the rest are names to follow down through the
    // submenus: "File > Share > Copy" looks up Share, then Copy among its items. A name that isn't
    // found ends in no item and no action.
    const path = element.id.split(" > ").slice(1);
    let items = menu?.items ?? [];
    let item: MenuItemData | undefined;
    for (const name of path) {
      item = items.find((one) => one.name === name);
      items = item?.items ?? [];
    }
    if (!menu || !item || item.disabled) return;
    // An item with a submenu opens it, or closes it if it was open, and the menu stays. For other
    // items the menu is closed before the effects run, so an effect that opens a menu isn't
    // undone.
    if (item.items) menu.sub = menu.sub === item.name ? undefined : item.name;
    else {
      state.menu = null;
      if (state.front) for (const effect of item.does ?? []) apply(effect, state.front);
    }
    redraw();
  }

  // ---- the keyboard -------------------------------------------------------------------------------------------------

  function keyDown(key: string, by: By = "person", pid?: number): void {
    // The test runs before the key is added, so `heldKeys` holds only the keys pressed earlier.
    // Keys from others than a person are never offered.
    const taken = by === "person" && [...takers].some((test) => test(key, heldKeys));
    // A taken key is still recorded and told, so that keyUp finds it and tells the matching
    // release.
    heldKeys.add(key);
    tell({ is: "key", key, down: true, by });
    // The lock stops a person's keys only. A modifier does nothing by itself; it is read from
    // `heldKeys` when the next key arrives.
    if (isModifier(key) || taken || (deps.isLocked() && by === "person")) return;
    const { notch } = state;
    const app = pid === undefined && notch?.hasKeys ? notch.app : appOf(pid);
    if (app) pressKey(app, key);
    redraw();
    keepCaretInView();
  }

  // The order decides who gets a key: an open menu for escape, then the terminal, shortcuts, tab,
  // return and escape, caret movement, erasing and finally typing. Moving a step up takes keys
  // away from those after it.
  function pressKey(app: AppData, key: string): void {
    const command: Modifier = state.system === "mac" ? "cmd" : "ctrl";
    if (state.menu && key === "escape") {
      state.menu = null;
      return;
    }
    const focused = focusedField(app.pid);
    if (focused?.field.shell && deps.terminals.press(focused, key, heldKeys)) return;
    // Function keys count as shortcuts without a modifier. An app's own item goes before the
    // general editing keys, and a combination that matches neither goes on, so that command with
    // an arrow still moves the caret.
    if (heldKeys.has(command) || /^f\d/.test(key)) {
      const item = shortcut(app, key);
      if (item) for (const effect of item.does ?? []) apply(effect, app);
      else if (key in editKeys) apply({ run: editKeys[key] ?? "copy" }, app);
      if (item || key in editKeys) return;
    }
    const window = frontWindowOf(app);
    if (key === "tab" && window && !focused?.field.long) return tabOn(window);
    if ((key === "return" && !focused?.field.long) || key === "escape") {
      // In the notch, return sends the text and escape gives the keyboard back. Neither goes on to
      // look for a default button.
      if (state.notch && app === state.notch.app) {
        if (key === "escape") leaveNotch();
        else tell({ is: "notch", what: "sent", id: "", text: focused?.text.value ?? "" });
        return;
      }
      // If `go` doesn't accept the address, return falls through to the default button.
      if (key === "return" && focused?.field.address && go(focused.text.value, app)) return;
      return pressDefault(app, key);
    }
    const way = wayOf(key);
    const select = heldKeys.has("shift");
    if (focused && way === "up") return lineAway(focused, -1, select);
    if (focused && way === "down") return lineAway(focused, 1, select);
    if (way && way !== "up" && way !== "down")
      return edit((text) => move(text, way, select), app.pid);
    if (key === "backspace") return edit(eraseBack, app.pid);
    if (key === "delete") return edit(eraseForward, app.pid);
    // A combination that matched nothing must not type its letter. Ctrl is tested as well because
    // on a Mac the command key is cmd.
    if (heldKeys.has(command) || heldKeys.has("ctrl")) return;
    const typed = key === "return" ? "\n" : key === "tab" ? "\t" : typedBy(key, select);
    if (typed) edit((text) => insert(text, typed), app.pid);
  }

  function shortcut(app: AppData, key: string): MenuItemData | undefined {
    // Shortcuts are compared with cmd as the main modifier, so ctrl on Windows is translated. Ctrl
    // and shift held with "s" match "cmd+shift+s". The length test rejects a shortcut when an
    // extra modifier is held.
    const want = [...heldKeys]
      .filter(isModifier)
      .map((one) => (state.system === "windows" && one === "ctrl" ? "cmd" : one));
    const matches = (item: MenuItemData) => {
      const parts = item.keys?.split("+") ?? [];
      return (
        parts.at(-1) === key &&
        parts.length === want.length + 1 &&
        want.every((one) => parts.includes(one))
      );
    };
    // The window's own keys come before the menus, and disabled items are skipped, so a later
    // enabled item with the same keys can still match.
    const ofWindow = frontWindowOf(app)?.keys ?? [];
    return [...ofWindow, ...itemsOf(app.menus)].find((item) => !item.disabled && matches(item));
  }

  function wayOf(key: string): Way | "up" | "down" | null {
    // On a Mac, alt moves by word and cmd goes to the end of the line or text. Elsewhere ctrl
    // moves by word, and with home or end it covers the whole text.
    const mac = state.system === "mac";
    const byWord = heldKeys.has(mac ? "alt" : "ctrl");
    const far = mac && heldKeys.has("cmd");
    const whole = mac ? far : heldKeys.has("ctrl");
    switch (key) {
      case "left":
        return far ? "line-start" : byWord ? "word-left" : "left";
      case "right":
        return far ? "line-end" : byWord ? "word-right" : "right";
      case "home":
        return whole ? "start" : "line-start";
      case "end":
        return whole ? "end" : "line-end";
      case "up":
        return far ? "start" : "up";
      case "down":
        return far ? "end" : "down";
      default:
        return null;
    }
  }

  function lineAway({ field, window, text }: FocusedField, lines: number, select: boolean): void {
    const layout = lay().windows.find((one) => one.data === window)?.layout;
    const element = layout?.elements.find((one) => one.id === field.id);
    const caret = layout?.carets[0];
    if (!element || !caret) return;
    // Aiming 8 points beyond the caret lands in the neighbouring line. For a caret at y 100 that
    // is 18 high, down aims at 126 and up at 92.
    const y = lines < 0 ? caret.y - 8 : caret.y + caret.height + 8;
    const to = placeInField(field, element.at, { x: caret.x, y }, text);
    state.focus.set(window.id, { id: element.id, caret: to, anchor: select ? text.anchor : to });
  }

  function tabOn(window: WindowData): void {
    const layout = lay().windows.find((one) => one.data === window)?.layout;
    const fields = (layout?.elements ?? []).filter((one) => one.kind === "field" && one.enabled);
    const now = fields.findIndex((one) => one.id === state.focus.get(window.id)?.id);
    // The remainder wraps around: with three fields, going on from index 2 gives 0, and going back
    // from 0 gives -1, which `at` reads as the last. Without fields `next` is undefined and the
    // focus stays.
    const next = fields.at((now + (heldKeys.has("shift") ? -1 : 1)) % fields.length);
    const node = next && deps.node(next.id);
    // The new field's whole value is selected, so typing replaces it.
    if (node?.is === "field" && next)
      state.focus.set(window.id, { id: next.id, anchor: 0, caret: node.value.length });
  }

  function pressDefault(app: AppData, key: string): void {
    const layout = lay().windows.find((one) => one.data === frontWindowOf(app))?.layout;
    const element = layout?.elements.find((one) => {
      const node = deps.node(one.id);
      return node?.is === "button" && node.key === key;
    });
    if (element) activate(element, app);
  }

  function keepCaretInView(): void {
    const layout = lay().windows[0]?.layout;
    const caret = layout?.carets[0];
    // Only x is compared, since a caret that has to be brought into view may lie above or below
    // the box.
    const box =
      caret &&
      layout.scrolls.find(
        (one) => one.most > 0 && caret.x >= one.at.x && caret.x < one.at.x + one.at.width,
      );
    if (!caret || !box) return;
    // A margin of 12 points is kept. In a box from y 100 to 300, a caret at 290 that is 18 high
    // scrolls down by 20, and one at 95 scrolls up by 17.
    const below = caret.y + caret.height + 12 - (box.at.y + box.at.height);
    const above = box.at.y + 12 - caret.y;
    const by = below > 0 ? below : above > 0 ? -above : 0;
    if (by) scroll({ x: caret.x, y: box.at.y + 1 }, { x: 0, y: by });
  }

  return {
    pointer: () => pointer,
    movePointer,
    dragTo,
    press,
    release,
    buttonDown: () => isButtonDown,
    scroll,
    keyDown,
    keyUp(key, by = "person") {
      // A key that wasn't held tells nothing, so a repeated release gives one event.
      if (heldKeys.delete(key)) tell({ is: "key", key, down: false, by });
    },
    // This is the live set, so a caller that keeps it sees later changes.
    held: () => heldKeys,
    type(text, pid = state.notch?.hasKeys ? state.notch.app.pid : undefined) {
      const app = appOf(pid);
      // The captured break stays in the list: "a\nb" gives "a", a break and "b". Each break is
      // pressed as return, so that it sends or confirms where the key would; without an app it is
      // inserted as text.
      for (const part of text.replaceAll("\r\n", "\n").split(/(\n)/))
        if (part === "\n" && app) pressKey(app, "return");
        else if (part) edit((before) => insert(before, part), pid);
      keepCaretInView();
    },
    takeKeys(test) {
      takers.add(test);
      // The caller gets a function that removes its test again.
      return () => void takers.delete(test);
    },
  };
}

const editItems: MenuItemData[] = [
  { name: "Cut", does: [{ run: "cut" }] },
  { name: "Copy", does: [{ run: "copy" }] },
  { name: "Paste", does: [{ run: "paste" }] },
  { name: "Select All", does: [{ run: "select-all" }] },
];
const editKeys: Record<string, Command> = {
  a: "select-all",
  c: "copy",
  v: "paste",
  x: "cut",
  z: "undo",
};

const usable = new Set([
  "button",
  "tab",
  "check",
  "radio",
  "switch",
  "pick",
  "field",
  "document",
  "terminal",
  "link",
  "row",
  "menu-title",
  "menu-item",
]);
export const isUsable = (element: Element) => usable.has(element.kind);

/** Returns the innermost usable element at the point. */
function elementAt(elements: Element[], at: Point): Element | undefined {
  // Later elements win, so one listed after its container is found before it.
  return elements.findLast((one) => isUsable(one) && within(one.at, at));
}

/** A double click selects the word, a triple click the paragraph. */
function widen(text: Editing, clicks: number): Editing {
  // The first move puts both ends at the start of the line, and the second extends only the caret.
  // In "ab\ncde" with the caret at 4, this selects 3 to 6.
  if (clicks > 2) return move({ ...move(text, "line-start", false) }, "line-end", true);
  // The word grows both ways from the caret over letters, digits, apostrophes and hyphens. In
  // "it's on" with the caret at 2, two characters on each side give 0 to 4. Between two spaces
  // both counts are 0 and nothing is selected.
  const before = /[\p{L}\p{N}’'-]*$/u.exec(text.value.slice(0, text.caret))?.[0].length ?? 0;
  const after = /^[\p{L}\p{N}’'-]*/u.exec(text.value.slice(text.caret))?.[0].length ?? 0;
  return { ...text, anchor: text.caret - before, caret: text.caret + after };
}

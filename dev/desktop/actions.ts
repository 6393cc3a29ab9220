/**
 * NAME     actions: what buttons, menu items and other controls do
 * PURPOSE  A scene lists the effects of each control. They are carried out here.
 * SCOPE    createActions, used by createDesktop; setText and textOf
 */
import { itemsOf } from "./apps/menus.ts";
import type { Clip, DesktopEvent } from "./contract.ts";
import { insert, spanOf, type Editing } from "./edit-text.ts";
import type { DesktopState } from "./drawing/frame.ts";
import type { Element } from "./drawing/layout-result.ts";
import type { AppData, Command, Effect, Node, WindowData } from "./scene.ts";
import type { Typing } from "./typing.ts";
import type { Windows } from "./windows.ts";

/**
 * The type follows the returned object, so a function added there joins it without a second
 * declaration.
 */
export type Actions = ReturnType<typeof createActions>;

/** A part of a window's content. */
export interface Placed {
  node: Node;
  window: WindowData;
  app: AppData;
}

interface ActionsDeps {
  state: DesktopState;
  /**
   * Keyed by node id, the same id that effects and laid elements carry. Changes are made to the
   * nodes in this map directly, not to copies.
   */
  nodes: ReadonlyMap<string, Placed>;
  windows: Windows;
  typing: Typing;
  tell: (event: DesktopEvent) => void;
  readClipboard: () => Clip;
  writeClipboard: (content: Clip) => void;
  useMicrophone: (app: AppData, on: boolean) => void;
}

/**
 * A click enters through activate, which changes the control and then hands its effects to apply
 * one by one. The route can loop: apply calls choose, which calls apply again for each effect of
 * the menu item it finds.
 */
export function createActions(deps: ActionsDeps) {
  const { state, nodes, windows, typing, tell } = deps;

  // The key present in the effect decides its kind, the first match wins, and run takes what is
  // left. The app is the one the effect came from, which need not own the window or node it names.
  function apply(effect: Effect, app: AppData): void {
    if ("show" in effect || "hide" in effect) {
      const placed = nodes.get("show" in effect ? effect.show : effect.hide);
      if (placed) placed.node.hidden = "hide" in effect;
    } else if ("set" in effect) setText(nodes.get(effect.set)?.node, effect.to);
    else if ("open" in effect) {
      const owner = state.scene.apps.find((one) => one.windows.some((w) => w.id === effect.open));
      const window = owner?.windows.find((one) => one.id === effect.open);
      // The test is on the app that caused the effect, not on the window's owner. An app that is
      // not at the front therefore opens the window behind instead of raising it.
      if (owner && window && state.front === app) windows.raise(window, owner);
      else if (owner && window) windows.openBehind(window, owner);
    } else if ("close" in effect) windows.close(effect.close);
    else if ("go" in effect) go(effect.go, app);
    else if ("microphone" in effect) deps.useMicrophone(app, effect.microphone);
    else if ("call" in effect) tell({ is: "called", pid: app.pid, what: effect.call });
    else if ("choose" in effect) choose(textOf(nodes.get(effect.choose)?.node), app);
    else run(effect.run, app);
  }

  /** Chooses the menu item with that name. */
  function choose(name: string, app: AppData): void {
    const wanted = name.trim().toLowerCase();
    // An item called “Export…” is found by “ export ”, as case, outer spaces and the item's
    // closing ellipsis don't count. Disabled items are passed over, so a later enabled one with
    // the same name can still match.
    const item = itemsOf(app.menus).find(
      (one) => one.name.replace(/…$/, "").toLowerCase() === wanted && !one.disabled,
    );
    for (const effect of item?.does ?? []) apply(effect, app);
  }

  /** Shows the app's page with this address. Returns false if it has none. */
  function go(address: string, app: AppData): boolean {
    // Pages are gathered from every window of this app, so an address can lead to a window other
    // than the front one.
    const pages = [...nodes.values()].flatMap(({ node, window, app: owner }) =>
      owner === app && (node.is === "column" || node.is === "row") && node.as === "page"
        ? [{ node, window }]
        : [],
    );
    const page = pages.find((one) => plainAddress(one.node.address) === plainAddress(address));
    if (!page) return false;
    // Just the pages of the found window are switched, which leaves one of them visible. Other
    // windows of the app keep the page they show.
    for (const one of pages)
      if (one.window === page.window) one.node.hidden = one.node !== page.node;
    for (const { node, window } of nodes.values())
      if (window === page.window && node.is === "field" && node.address)
        node.value = plainAddress(address);
    page.window.title = page.node.name ?? "";
    // Unlike the open effect, this raises the window whichever app is at the front.
    windows.raise(page.window, app);
    return true;
  }

  // Commands act on the given app's own front window and focused field, even while another app is
  // at the front. The selection is read before the switch, so cut still has its words after the
  // field changes.
  function run(command: Command, app: AppData): void {
    const window = windows.frontWindowOf(app);
    const focused = typing.focusedField(app.pid);
    const span = focused && spanOf(focused.text);
    const chosen = focused && span ? focused.text.value.slice(span.start, span.end) : "";
    switch (command) {
      case "copy":
      case "cut":
        // With no field or just a caret, chosen is empty and the clipboard keeps what it had. Text
        // in a secure field is never copied or cut.
        if (!chosen || focused?.field.secure) return;
        deps.writeClipboard(new Map([["text/plain", new TextEncoder().encode(chosen)]]));
        if (command === "cut") typing.edit((text) => insert(text, ""), app.pid);
        return;
      case "paste": {
        // A clipboard without plain text counts as an empty string.
        const copied = deps.readClipboard().get("text/plain") ?? new Uint8Array();
        const words = new TextDecoder().decode(copied);
        return typing.edit((text) => insert(text, words), app.pid, { isPasted: true });
      }
      case "select-all":
        if (focused?.field.shell) return typing.store(focused, selectAll(focused.text));
        return typing.edit(selectAll, app.pid);
      case "undo":
        if (focused) typing.undo(focused);
        return;
      case "close-window":
        if (window) windows.close(window.id);
        return;
      case "minimise":
        if (window) state.minimised.add(window.id);
        return;
      case "quit":
        for (const one of app.windows) windows.close(one.id);
    }
  }

  /** What a click on the element does, or the key that stands for it. */
  function activate(element: Element, app: AppData): void {
    const placed = nodes.get(element.id);
    // An element without a node of its own is part of the window's frame, such as its close
    // button.
    if (!placed) return windowButton(element, app);
    const { node, window } = placed;
    // In the notch's app a press is reported and nothing else happens here: no switch turns and no
    // effects run.
    if (app === state.notch?.app)
      return tell({ is: "notch", what: "press", id: element.id, text: "" });
    // This must come before the changes below, or a disabled control would still toggle and run
    // its effects.
    if ("disabled" in node && node.disabled) return;
    if (node.is === "check" || node.is === "switch") node.on = !node.on;
    if (node.is === "radio")
      for (const one of siblings(node)) if (one.is === "radio") one.on = one === node;
    // Picking an option comes back as a set effect on this same element, so the value changes when
    // the menu item is chosen, not now. The menu starts 3 below the control: at y 200 and height
    // 28 it opens at 231.
    if (node.is === "pick")
      state.menu = {
        from: element.id,
        title: node.name,
        at: { x: element.at.x, y: element.at.y + element.at.height + 3 },
        items: node.options.map((name) => ({
          name,
          ticked: name === node.value,
          does: [{ set: element.id, to: name }],
        })),
      };
    // Siblings that have no selected property are left alone, but the clicked one gains it even if
    // it had none.
    if ((node.is === "button" && node.look === "tab") || ("as" in node && node.as === "row"))
      for (const one of siblings(node))
        if ("selected" in one || one === node) select(one, one === node);
    if ("does" in node) for (const effect of node.does ?? []) apply(effect, app);
    // Closing comes after the effects, so a dialog's button can act first. The key marks the
    // buttons that end a modal dialog: one without a key leaves it open.
    if (node.is !== "pick" && window.modal && node.is === "button" && node.key)
      windows.close(window.id);
  }

  // Finds the box that holds this very node and returns its own children array, not a copy. A node
  // that sits in no row or column is its own only sibling, so callers can loop without a check.
  function siblings(node: Node): Node[] {
    for (const { node: box } of nodes.values())
      if ((box.is === "column" || box.is === "row") && box.children.includes(node))
        return box.children;
    return [node];
  }

  // Frame buttons are told apart by name alone, so a click on any other part of the frame does
  // nothing.
  function windowButton(element: Element, app: AppData): void {
    const window = app.windows.find((one) => one.id === element.window);
    if (!window) return;
    if (element.name === "Close") windows.close(window.id);
    if (element.name === "Minimise") state.minimised.add(window.id);
  }

  return { apply, activate, go };
}

/**
 * Returns a new object with the same text: for “Harbour” the anchor is 0 and the caret 7.
 */
const selectAll = (text: Editing): Editing => ({ ...text, anchor: 0, caret: text.value.length });

/**
 * Other kinds are ignored, so callers may pass a mixed list of siblings.
 */
function select(node: Node, on: boolean): void {
  if (node.is === "button" || node.is === "row" || node.is === "column") node.selected = on;
}

/**
 * For a button the label itself changes. A missing node or any other kind is left as it is, so an
 * effect with an unknown id does nothing.
 */
export function setText(node: Node | undefined, to: string): void {
  if (node?.is === "text") node.text = to;
  else if (node?.is === "field" || node?.is === "pick") node.value = to;
  else if (node?.is === "button") node.name = to;
}

/**
 * Buttons are not covered, although setText can write them: they give an empty string, as a
 * missing node does.
 */
export function textOf(node: Node | undefined): string {
  if (node?.is === "text") return node.text;
  return node?.is === "field" || node?.is === "pick" ? node.value : "";
}

function plainAddress(text = ""): string {
  return text
    .trim()
    .replace(/^https?:\/\//, "")
    .replace(/\/$/, "");
}

/**
 * NAME     desktop: a simulated desktop that responds to pointer, keyboard and helpers like a real one
 * PURPOSE  Gives the app something to read, capture, click and type into, without any real apps.
 * SCOPE    createDesktop. serve.ts shares one between processes.
 * NOTES    It has no clock and no I/O, so unit tests can use it directly.
 */
import { itemsOf } from "./apps/menus.ts";
import { createTerminals } from "./apps/terminal-session.ts";
import type { Clip, Desktop, DesktopEvent, FocusedField, SystemFacts } from "./contract.ts";
import { insert, spanOf, type Editing } from "./edit-text.ts";
import { layDesktop, type DesktopState, type FieldFocus, type LaidDesktop } from "./frame.ts";
import { createInput, isUsable } from "./input.ts";
import type {
  AppData,
  Command,
  Effect,
  Field,
  Node,
  Rect,
  Scene,
  System,
  WindowData,
} from "./scene.ts";
import { intersect, within, type Element } from "./layout-result.ts";

interface Placed {
  node: Node;
  window: WindowData;
  app: AppData;
}

type Typed = "letters" | "run" | false;

/** The app types a longer text in runs, which break off within a sentence. */
function howTyped(before: string, after: string): Typed {
  const added = after.length - before.length;
  if (added === 1) return "letters";
  return added > 1 && !/[.!?…]\s*$/.test(before) && "run";
}

export function createDesktop(source: Scene, options: { system?: System } = {}): Desktop {
  const scene = structuredClone(source);
  const system = options.system ?? "mac";
  const nodes = new Map<string, Placed>();
  const listeners = new Set<(event: DesktopEvent) => void>();
  const undo = new Map<string, { text: Editing; typed: Typed }[]>();
  const facts: SystemFacts = {
    granted: true,
    locked: false,
    volume: 44,
    muted: false,
    micUsers: [],
    screenReader: false,
    spoken: "",
    composing: false,
  };
  const firstDisplay = scene.displays[0]?.at ?? { x: 0, y: 0, width: 1280, height: 800 };
  let clipboard: Clip = new Map();
  let clipboardCount = 1;
  let laid: LaidDesktop | null = null;

  const state: DesktopState = {
    system,
    scene,
    order: [],
    minimised: new Set(),
    front: scene.apps[0] ?? null,
    focus: new Map(),
    scrolled: new Map(),
    menu: null,
    notch: null,
  };
  const terminals = createTerminals({
    system,
    clock: scene.clock,
    openAddress: (address) => scene.apps.some((app) => go(address, app)),
    openApp: (name) => bringToFront(appNamed(name)?.pid ?? 0),
  });
  const appNamed = (name: string) =>
    scene.apps.find((app) => app.name.toLowerCase() === name.toLowerCase());
  for (const app of scene.apps)
    for (const window of app.windows) {
      if (!window.closed) state.order.push(window.id);
      register(window.content, window, app, window.id);
    }
  if (scene.clipboard) clipboard.set("text/plain", new TextEncoder().encode(scene.clipboard));

  function register(node: Node, window: WindowData, app: AppData, path: string): void {
    node.id ??= path;
    nodes.set(node.id, { node, window, app });
    if (node.is === "field" && node.shell) terminals.start(node, window, app);
    if (node.is === "field" && node.focused)
      state.focus.set(window.id, {
        id: node.id,
        anchor: node.value.length,
        caret: node.value.length,
      });
    if (node.is === "column" || node.is === "row")
      for (const [i, child] of node.children.entries())
        register(child, window, app, `${path}.${i}`);
  }

  function tell(event: DesktopEvent): void {
    for (const listener of listeners) listener(event);
  }
  function redraw(): void {
    laid = null;
    tell({ is: "drawn" });
  }
  const lay = () => (laid ??= layDesktop(state));

  // ---- windows and apps ---------------------------------------------------------------------------------------------

  function appOf(pid: number | undefined): AppData | null {
    if (pid !== undefined && pid === state.notch?.app.pid) return state.notch.app;
    return pid === undefined ? state.front : (scene.apps.find((app) => app.pid === pid) ?? null);
  }
  function frontWindowOf(app: AppData | null): WindowData | undefined {
    if (app && app === state.notch?.app) return state.notch.window;
    const id = state.order.find(
      (one) => !state.minimised.has(one) && app?.windows.some((window) => window.id === one),
    );
    return app?.windows.find((window) => window.id === id);
  }
  function raise(window: WindowData, app: AppData): void {
    // a modal sheet stays above its app, and a new one above the last
    const modal = app.windows.find((one) => one.modal && state.order.includes(one.id));
    const isNew = window.modal && !state.order.includes(window.id);
    for (const one of modal && modal !== window && !isNew ? [window, modal] : [window]) {
      state.minimised.delete(one.id);
      state.order = [one.id, ...state.order.filter((id) => id !== one.id)];
    }
    setFront(app);
  }
  /** A window that a background app opens stays behind the front app. */
  function openBehind(window: WindowData, app: AppData): void {
    const others = state.order.filter((id) => id !== window.id);
    const place = others.findIndex((id) => app.windows.some((one) => one.id === id));
    state.order = others.toSpliced(place < 0 ? others.length : place, 0, window.id);
  }
  function setFront(app: AppData | null): void {
    if (state.front === app) return;
    state.front = app;
    state.menu = null;
    if (app) tell({ is: "front", pid: app.pid });
  }
  function bringToFront(pid: number): boolean {
    const app = scene.apps.find((one) => one.pid === pid);
    if (!app) return false;
    const window =
      frontWindowOf(app) ?? app.windows.find((one) => state.minimised.has(one.id) || !one.modal);
    if (window) raise(window, app);
    else setFront(app);
    redraw();
    return true;
  }
  function closeWindow(id: string): void {
    state.order = state.order.filter((one) => one !== id);
    const next = scene.apps.find((app) => app.windows.some((one) => one.id === state.order[0]));
    if (next && !frontWindowOf(state.front)) setFront(next);
  }

  // ---- what a press does --------------------------------------------------------------------------------------------

  function apply(effect: Effect, app: AppData): void {
    if ("show" in effect || "hide" in effect) {
      const placed = nodes.get("show" in effect ? effect.show : effect.hide);
      if (placed) placed.node.hidden = "hide" in effect;
    } else if ("set" in effect) setValue(nodes.get(effect.set)?.node, effect.to);
    else if ("open" in effect) {
      const owner = scene.apps.find((one) => one.windows.some((w) => w.id === effect.open));
      const window = owner?.windows.find((one) => one.id === effect.open);
      if (owner && window && state.front === app) raise(window, owner);
      else if (owner && window) openBehind(window, owner);
    } else if ("close" in effect) closeWindow(effect.close);
    else if ("go" in effect) go(effect.go, app);
    else if ("microphone" in effect) useMicrophone(app, effect.microphone);
    else if ("call" in effect) tell({ is: "called", pid: app.pid, what: effect.call });
    else if ("choose" in effect) choose(textOf(nodes.get(effect.choose)?.node), app);
    else run(effect.run, app);
  }

  function choose(name: string, app: AppData): void {
    const wanted = name.trim().toLowerCase();
    const item = itemsOf(app.menus).find(
      (one) => one.name.replace(/…$/, "").toLowerCase() === wanted && !one.disabled,
    );
    for (const effect of item?.does ?? []) apply(effect, app);
  }

  function setFacts(change: Partial<SystemFacts>): void {
    Object.assign(facts, change);
    tell({ is: "facts" });
  }

  function useMicrophone({ pid, ids, name }: AppData, on: boolean): void {
    const others = facts.micUsers.filter((user) => user.pid !== pid);
    const user = { pid, app: ids[state.system], name, since: Date.now() };
    setFacts({ micUsers: on ? [...others, user] : others });
  }

  function setValue(node: Node | undefined, to: string): void {
    if (node?.is === "text") node.text = to;
    else if (node?.is === "field" || node?.is === "pick") node.value = to;
    else if (node?.is === "button") node.name = to;
  }

  function go(address: string, app: AppData): boolean {
    const pages = [...nodes.values()].flatMap(({ node, window, app: owner }) =>
      owner === app && (node.is === "column" || node.is === "row") && node.as === "page"
        ? [{ node, window }]
        : [],
    );
    const page = pages.find((one) => plainAddress(one.node.address) === plainAddress(address));
    if (!page) return false;
    for (const one of pages)
      if (one.window === page.window) one.node.hidden = one.node !== page.node;
    for (const { node, window } of nodes.values())
      if (window === page.window && node.is === "field" && node.address)
        node.value = plainAddress(address);
    page.window.title = page.node.name ?? "";
    raise(page.window, app);
    return true;
  }

  function run(command: Command, app: AppData): void {
    const window = frontWindowOf(app);
    const focused = focusedField(app.pid);
    const span = focused && spanOf(focused.text);
    const chosen = focused && span ? focused.text.value.slice(span.start, span.end) : "";
    switch (command) {
      case "copy":
      case "cut":
        if (!chosen || focused?.field.secure) return;
        writeClipboard(new Map([["text/plain", new TextEncoder().encode(chosen)]]));
        if (command === "cut") edit((text) => insert(text, ""), app.pid);
        return;
      case "paste": {
        const words = new TextDecoder().decode(clipboard.get("text/plain") ?? new Uint8Array());
        return edit((text) => insert(text, words), app.pid, { isPasted: true });
      }
      case "select-all":
        if (focused?.field.shell)
          return store(focused, { ...focused.text, anchor: 0, caret: focused.text.value.length });
        return edit((text) => ({ ...text, anchor: 0, caret: text.value.length }), app.pid);
      case "undo": {
        const last = focused && undo.get(focused.field.id ?? "")?.pop();
        if (focused && last) store(focused, last.text);
        return;
      }
      case "close-window":
        if (window) closeWindow(window.id);
        return;
      case "minimise":
        if (window) state.minimised.add(window.id);
        return;
      case "quit":
        for (const one of app.windows) closeWindow(one.id);
    }
  }

  function activate(element: Element, app: AppData): void {
    const placed = nodes.get(element.id);
    if (!placed) return windowButton(element, app);
    const { node, window } = placed;
    if (app === state.notch?.app)
      return tell({ is: "notch", what: "press", id: element.id, text: "" });
    if ("disabled" in node && node.disabled) return;
    if (node.is === "check" || node.is === "switch") node.on = !node.on;
    if (node.is === "radio")
      for (const one of siblings(node)) if (one.is === "radio") one.on = one === node;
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
    if ((node.is === "button" && node.look === "tab") || ("as" in node && node.as === "row"))
      for (const one of siblings(node))
        if ("selected" in one || one === node) select(one, one === node);
    if ("does" in node) for (const effect of node.does ?? []) apply(effect, app);
    if (node.is !== "pick" && window.modal && node.is === "button" && node.key)
      closeWindow(window.id);
  }
  function select(node: Node, on: boolean): void {
    if (node.is === "button" || node.is === "row" || node.is === "column") node.selected = on;
  }
  function siblings(node: Node): Node[] {
    for (const { node: box } of nodes.values())
      if ((box.is === "column" || box.is === "row") && box.children.includes(node))
        return box.children;
    return [node];
  }
  function windowButton(element: Element, app: AppData): void {
    const window = app.windows.find((one) => one.id === element.window);
    if (!window) return;
    if (element.name === "Close") closeWindow(window.id);
    if (element.name === "Minimise") state.minimised.add(window.id);
  }

  // ---- text ---------------------------------------------------------------------------------------------------------

  function focusedField(pid?: number): FocusedField | null {
    const app = appOf(pid);
    const window = frontWindowOf(app);
    const focus = window && state.focus.get(window.id);
    const field = focus && nodes.get(focus.id)?.node;
    if (!app || !focus || field?.is !== "field" || field.hidden) return null;
    return {
      app,
      window,
      field,
      text: { value: field.value, ...clamp(inTerminal(field, focus), field.value.length) },
    };
  }
  /** A terminal's cursor stays where the user types. */
  const inTerminal = ({ cursor: caret }: Field, focus: FieldFocus): FieldFocus =>
    caret === undefined || focus.anchor !== focus.caret
      ? focus
      : { ...focus, anchor: caret, caret };
  const clamp = ({ anchor, caret }: FieldFocus, most: number) => ({
    anchor: Math.min(anchor, most),
    caret: Math.min(caret, most),
  });
  function edit(change: (text: Editing) => Editing, pid?: number, { isPasted = false } = {}): void {
    const focused = focusedField(pid);
    if (!focused) return;
    const { field, window } = focused;
    if (field.shell) {
      terminals.edit(focused, change);
      state.focus.set(window.id, { id: field.id ?? "", anchor: 0, caret: 0 });
      return redraw();
    }
    const next = flat(change(focused.text), focused.field);
    if (next.value !== focused.text.value) remember(focused, next, isPasted);
    store(focused, next);
    if (focused.app === state.notch?.app)
      tell({ is: "notch", what: "typed", id: focused.field.id ?? "", text: next.value });
  }
  function remember({ field, text }: FocusedField, next: Editing, isPasted: boolean): void {
    const steps = undo.get(field.id ?? "") ?? [];
    const typed = !isPasted && howTyped(text.value, next.value);
    // consecutive typing is undone in one step
    if (!typed || steps.at(-1)?.typed !== typed) steps.push({ text, typed });
    undo.set(field.id ?? "", steps);
  }
  function store({ field, window }: FocusedField, text: Editing): void {
    field.value = text.value;
    state.focus.set(window.id, { id: field.id ?? "", anchor: text.anchor, caret: text.caret });
    redraw();
  }
  function writeClipboard(content: Clip): void {
    clipboard = new Map(content);
    clipboardCount += 1;
    tell({ is: "clipboard" });
  }

  const input = createInput(
    {
      state,
      lay,
      redraw,
      tell,
      isLocked: () => facts.locked,
      node: (id) => nodes.get(id)?.node,
      appOf,
      frontWindowOf,
      raise,
      bringToFront,
      apply,
      go,
      activate,
      focusedField,
      edit,
      terminals,
    },
    { x: firstDisplay.x + firstDisplay.width - 180, y: firstDisplay.y + firstDisplay.height - 160 },
  );

  return {
    state,
    own: null,
    facts,
    setFacts,
    change(id, to) {
      setValue(nodes.get(id)?.node, to);
      redraw();
    },
    read: (id) => textOf(nodes.get(id)?.node),
    show(id, isShown) {
      const node = nodes.get(id)?.node;
      if (node) node.hidden = !isShown;
      redraw();
    },
    openFile(pid, path) {
      bringToFront(pid);
      tell({ is: "file", pid, path });
    },
    on(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    lay,
    words() {
      const { windows, bar, menu } = lay();
      const seen = windows.flatMap((window, i) =>
        window.layout.words.filter(
          (word) => !windows.slice(0, i).some((above) => covers(above.data.at, word.at)),
        ),
      );
      return [...seen, ...bar.words, ...(menu?.words ?? [])];
    },
    find(name) {
      const { windows, bar, menu } = lay();
      const all = [
        ...(menu?.elements ?? []),
        ...windows.flatMap((one) => one.layout.elements),
        ...bar.elements,
      ];
      const named = all.filter((one) => one.name === name);
      return named.find((one) => isUsable(one)) ?? named[0];
    },
    ...input,
    click(at, how) {
      input.press(at, how);
      input.release(at, how);
    },
    bringToFront,
    ownWindowInFront(pid) {
      const other = scene.apps.find((app) => app.windows.some((one) => one.id === state.order[0]));
      setFront(pid === null ? (other ?? null) : ownApp(pid));
      redraw();
    },
    open(address) {
      const opened = scene.apps.some((app) => go(address, app));
      if (opened) redraw();
      return opened;
    },
    focusedField,
    edit,
    readClipboard: () => clipboard,
    writeClipboard,
    clipboardCount: () => clipboardCount,
    setDisplays(displays) {
      scene.displays = displays;
      redraw();
      tell({ is: "displays" });
    },
    showNotch(pid, shown) {
      const main = scene.displays[0]?.at;
      if (!shown || !main) state.notch = null;
      else {
        const { width, height, content } = shown;
        const at = { x: main.x + Math.round((main.width - width) / 2), y: main.y, width, height };
        const window: WindowData = { id: "notch", title: "", at, dark: true, content };
        const app = { ...ownApp(pid), windows: [window] };
        const box = fieldIn(content);
        // when its box closes, the keyboard returns to the front app
        const hasKeys =
          box !== undefined && (box.focused === true || state.notch?.hasKeys === true);
        state.notch = { app, window, hasKeys };
        register(content, window, app, "notch");
      }
      redraw();
    },
    dropFile(path, at) {
      const takes = state.notch !== null && within(state.notch.window.at, at);
      if (takes) tell({ is: "notch", what: "dropped", id: "", text: path });
      return takes;
    },
    power(what) {
      if (what === "lock-screen" || what === "unlock-screen") facts.locked = what === "lock-screen";
      tell({ is: "power", what });
    },
  };
}

function textOf(node: Node | undefined): string {
  if (node?.is === "text") return node.text;
  return node?.is === "field" || node?.is === "pick" ? node.value : "";
}

function fieldIn(node: Node): Field | undefined {
  if (node.is === "field") return node;
  const children = node.is === "column" || node.is === "row" ? node.children : [];
  return children.map(fieldIn).find((found) => found !== undefined);
}

function ownApp(pid: number): AppData {
  const ids = { mac: "com.ottervale.app", windows: "com.ottervale.app" };
  return { name: "Ottervale", ids, pid, menus: [], windows: [] };
}

function plainAddress(text = ""): string {
  return text
    .trim()
    .replace(/^https?:\/\//, "")
    .replace(/\/$/, "");
}

function covers(above: Rect, word: Rect): boolean {
  const part = intersect(above, word);
  return part !== null && part.width * part.height > (word.width * word.height) / 4;
}

/** A single-line field turns line breaks into spaces. */
function flat(text: Editing, field: Field): Editing {
  return field.long ? text : { ...text, value: text.value.replaceAll("\n", " ") };
}

/**
 * NAME     desktop: a simulated desktop that responds to pointer, keyboard and helpers like a real one
 * PURPOSE  Gives the app something to read, capture, click and type into, without any real apps.
 * SCOPE    createDesktop. serve.ts shares one between processes.
 * NOTES    It has no clock and no I/O, so unit tests can use it directly.
 */
import { basename } from "node:path";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { createActions, setText, textOf, type Placed } from "./actions.ts";
import { codeLines } from "./apps/code.ts";
import { createTerminals } from "./apps/terminal-session.ts";
import type { Clip, Desktop, DesktopEvent, SystemFacts } from "./contract.ts";
import { layDesktop, type DesktopState, type LaidDesktop } from "./drawing/frame.ts";
import { createKeyboard } from "./keyboard.ts";
import { createPointer } from "./pointer.ts";
import { intersect, isUsable, within } from "./drawing/layout-result.ts";
import type { AppData, Field, Node, Rect, Scene, System, WindowData } from "./scene.ts";
import { createTyping } from "./typing.ts";
import { createWindows } from "./windows.ts";

export function createDesktop(source: Scene, options: { system?: System } = {}): Desktop {
  const scene = structuredClone(source);
  const system = options.system ?? "mac";
  const nodes = new Map<string, Placed>();
  const listeners = new Set<(event: DesktopEvent) => void>();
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
  const held = new Set<string>();
  let clipboard: Clip = new Map();
  let clipboardCount = 1;
  let laid: LaidDesktop | null = null;

  const state: DesktopState = {
    system,
    scene,
    order: [],
    minimised: new Set(),
    overOwn: new Set(),
    front: scene.apps[0] ?? null,
    focus: new Map(),
    scrolled: new Map(),
    menu: null,
    notch: null,
  };
  const node = (id: string) => nodes.get(id)?.node;
  const lay = () => (laid ??= layDesktop(state));

  const windows = createWindows(state, tell);
  const terminals = createTerminals({
    system,
    clock: scene.clock,
    openAddress: go,
    saved(path, text) {
      for (const [id, line] of codeLines(basename(path), text)) setText(node(id), line);
    },
    openApp(name) {
      const app = scene.apps.find((one) => one.name.toLowerCase() === name.toLowerCase());
      return app !== undefined && bringToFront(app.pid);
    },
  });
  const typing = createTyping({ state, node, windows, terminals, redraw, tell });
  const actions = createActions({
    state,
    nodes,
    windows,
    typing,
    tell,
    readClipboard: () => clipboard,
    writeClipboard,
    useMicrophone,
  });
  const { leaveNotch, ...pointer } = createPointer(
    { state, held, node, lay, redraw, tell, bringToFront, windows, actions },
    { x: firstDisplay.x + firstDisplay.width - 180, y: firstDisplay.y + firstDisplay.height - 160 },
  );
  const keyboard = createKeyboard({
    state,
    held,
    node,
    lay,
    redraw,
    tell,
    isLocked: () => facts.locked,
    scroll: pointer.scroll,
    leaveNotch,
    windows,
    actions,
    typing,
    terminals,
  });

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

  function bringToFront(pid: number): boolean {
    const app = scene.apps.find((one) => one.pid === pid);
    if (!app) return false;
    windows.bringToFront(app);
    redraw();
    return true;
  }

  /** Shows the page with this address, in the first app that has it. */
  function go(address: string): boolean {
    return scene.apps.some((app) => actions.go(address, app));
  }

  function setFacts(change: Partial<SystemFacts>): void {
    Object.assign(facts, change);
    tell({ is: "facts" });
  }

  function useMicrophone({ pid, ids, name }: AppData, on: boolean): void {
    const others = facts.micUsers.filter((user) => user.pid !== pid);
    const user = { pid, app: ids[system], name, since: Date.now() };
    setFacts({ micUsers: on ? [...others, user] : others });
  }

  function writeClipboard(content: Clip): void {
    clipboard = new Map(content);
    clipboardCount += 1;
    tell({ is: "clipboard" });
  }

  return {
    state,
    own: null,
    facts,
    setFacts,
    change(id, to) {
      setText(node(id), to);
      redraw();
    },
    read: (id) => textOf(node(id)),
    show(id, isShown) {
      const shown = node(id);
      if (shown) shown.hidden = !isShown;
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
      const { windows: shown, bar, menu } = lay();
      const seen = shown.flatMap((window, i) =>
        window.layout.words.filter(
          (word) => !shown.slice(0, i).some((above) => covers(above.data.at, word.at)),
        ),
      );
      return [...seen, ...bar.words, ...(menu?.words ?? [])];
    },
    find(name) {
      const { windows: shown, bar, menu } = lay();
      const all = [
        ...(menu?.elements ?? []),
        ...shown.flatMap((one) => one.layout.elements),
        ...bar.elements,
      ];
      const named = all.filter((one) => one.name === name);
      return named.find((one) => isUsable(one)) ?? named[0];
    },
    ...pointer,
    ...keyboard,
    click(at, how) {
      pointer.press(at, how);
      pointer.release(at, how);
    },
    bringToFront,
    ownWindowInFront(pid) {
      windows.setFront(pid === null ? (windows.topApp() ?? null) : ownApp(pid));
      redraw();
    },
    open(address) {
      const opened = go(address);
      if (opened) redraw();
      return opened;
    },
    focusedField: typing.focusedField,
    edit: typing.edit,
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

function fieldIn(node: Node): Field | undefined {
  if (node.is === "field") return node;
  const children = node.is === "column" || node.is === "row" ? node.children : [];
  return children.map(fieldIn).find((found) => found !== undefined);
}

function ownApp(pid: number): AppData {
  const ids = { mac: "com.ottervale.app", windows: PERSISTED.windowsAppId };
  return { name: "Ottervale", ids, pid, menus: [], windows: [] };
}

function covers(above: Rect, word: Rect): boolean {
  const part = intersect(above, word);
  return part !== null && part.width * part.height > (word.width * word.height) / 4;
}

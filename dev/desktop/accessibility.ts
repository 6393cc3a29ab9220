/**
 * NAME     accessibility: describes one app as the system's accessibility API would
 * PURPOSE  The macOS and Windows readers share these facts and each formats them its own way.
 * SCOPE    readApp, readWindows, readField. They return plain data that can cross processes.
 */
import type { Desktop } from "./contract.ts";
import { spanOf } from "./edit-text.ts";
import type { LaidWindow } from "./drawing/frame.ts";
import type { AppData, MenuItemData, Rect, WindowData } from "./scene.ts";
import { intersect, type Element } from "./drawing/layout-result.ts";

export interface AppReading {
  pid: number;
  name: string;
  id: string;
  chromium: boolean;
  elevated: boolean;
  /** Front to back. */
  windows: WindowReading[];
  menus: MenuReading[];
  /** The titles in the system's menu bar. */
  bar: { name: string; at: Rect }[];
}
export interface WindowReading {
  number: number;
  title: string;
  at: Rect;
  focused: boolean;
  modal: boolean;
  file: string;
  display: number;
  scale: number;
  elements: Element[];
}
export interface MenuReading {
  path: string[];
  keys: string;
  enabled: boolean;
  /** Only while the menu is open. */
  at: Rect | null;
}
export interface FieldReading {
  pid: number;
  app: string;
  element: Element;
  window: Rect;
  value: string;
  start: number;
  end: number;
  secure: boolean;
  /** True if its text can be set directly, not only typed. */
  settable: boolean;
}
export interface ListedWindow {
  number: number;
  pid: number;
  owner: string;
  title: string;
  at: Rect;
  /** It lies over Ottervale's ordinary windows. */
  overOwn: boolean;
}

function idOf(desktop: Desktop, app: AppData): string {
  return app.ids[desktop.state.system];
}

/** Reads the given process, or else the front app. Returns null if there is none. */
export function readApp(desktop: Desktop, pid: number | null = null): AppReading | null {
  const { front, scene } = desktop.state;
  const app = pid === null ? front : scene.apps.find((one) => one.pid === pid);
  if (!app) return null;
  const laid = desktop.lay();
  const open = new Map(laid.menu?.elements.map((one) => [one.id, one.at]));
  const items = (list: MenuItemData[], path: string[]): MenuReading[] =>
    list
      .filter((item) => item.name !== "-")
      .flatMap((item) => {
        const own = [...path, item.name];
        const at = open.get(own.join(" > ")) ?? null;
        const entry = { path: own, keys: item.keys ?? "", enabled: !item.disabled, at };
        return [entry, ...items(item.items ?? [], own)];
      });
  return {
    pid: app.pid,
    name: app.name,
    id: idOf(desktop, app),
    chromium: app.chromium ?? false,
    elevated: app.elevated ?? false,
    windows: laid.windows.filter((one) => one.app === app).map((one) => readWindow(desktop, one)),
    menus: app.menus.flatMap((menu) => items(menu.items, [menu.name])),
    bar: laid.bar.elements
      .filter(({ kind }) => kind === "menu-title" && app === front)
      .map(({ name, at }) => ({ name, at })),
  };
}

function readWindow(desktop: Desktop, { data, layout }: LaidWindow): WindowReading {
  const display = displayOf(desktop, data.at);
  return {
    number: windowNumber(desktop, data.id),
    title: data.title,
    at: data.at,
    focused: layout.elements[0]?.focused ?? false,
    modal: data.modal ?? false,
    file: data.file ?? "",
    display: display?.id ?? 0,
    scale: display?.scale ?? 1,
    elements: layout.elements,
  };
}

/** Every window on the screen, front to back. */
export function readWindows(desktop: Desktop): ListedWindow[] {
  return desktop.lay().windows.map(({ app, data }) => ({
    number: windowNumber(desktop, data.id),
    pid: app.pid,
    owner: isFilePanel(data) ? `Open and Save Panel Service (${app.name})` : app.name,
    title: data.title,
    at: data.at,
    overOwn: desktop.state.overOwn.has(data.id),
  }));
}

/** A process of the Mac's own draws them. */
const isFilePanel = ({ keys = [] }: WindowData): boolean =>
  keys.some(({ name }) => name === "Go to Folder");

export function readField(desktop: Desktop, pid: number | null = null): FieldReading | null {
  const focused = desktop.focusedField(pid ?? undefined);
  if (!focused) return null;
  const { app, window, field, text } = focused;
  const layout = desktop.lay().windows.find((one) => one.data === window)?.layout;
  const element = layout?.elements.find((one) => one.id === field.id);
  if (!element) return null;
  return {
    pid: app.pid,
    app: idOf(desktop, app),
    element,
    window: window.at,
    value: field.secure ? "" : text.value,
    ...spanOf(text),
    secure: field.secure ?? false,
    settable: !app.chromium && !field.shell,
  };
}

/** A window keeps its number for the life of the desktop. */
function windowNumber(desktop: Desktop, id: string): number {
  const all = desktop.state.scene.apps.flatMap((app) => app.windows);
  return 4100 + all.findIndex((one) => one.id === id);
}
export function windowByNumber(desktop: Desktop, number: number): { pid: number } | undefined {
  return desktop.state.scene.apps.find((app) =>
    app.windows.some((one) => windowNumber(desktop, one.id) === number),
  );
}

function displayOf(desktop: Desktop, at: Rect) {
  const share = (display: { at: Rect }) => {
    const part = intersect(display.at, at);
    return part ? part.width * part.height : 0;
  };
  return desktop.state.scene.displays.toSorted((a, b) => share(b) - share(a))[0];
}

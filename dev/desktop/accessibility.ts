/**
 * NAME     accessibility: what the system could tell an assistive program about one app
 * PURPOSE  the macOS and the Windows reader stand on the same facts, each in its own words
 * SCOPE    readApp, readWindows, readField; plain data that can cross between processes
 */
import type { Desktop } from "./contract.ts";
import { spanOf } from "./edit-text.ts";
import type { LaidWindow } from "./frame.ts";
import type { AppData, MenuItemData, Rect } from "./scene.ts";
import { meet, type Element } from "./layout-result.ts";

export interface AppReading {
  pid: number;
  name: string;
  id: string;
  chromium: boolean;
  elevated: boolean;
  /** Front to back. */
  windows: WindowReading[];
  menus: MenuReading[];
  /** The titles in the screen's own menu bar. */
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
  /** Its text can be set at once, not only typed into. */
  settable: boolean;
}
export interface WindowSeen {
  number: number;
  pid: number;
  owner: string;
  title: string;
  at: Rect;
}

export function idOf(desktop: Desktop, app: AppData): string {
  return app.ids[desktop.state.system];
}

/** The app in front, or that process; null when there is none. */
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
export function readWindows(desktop: Desktop): WindowSeen[] {
  return desktop.lay().windows.map(({ app, data }) => ({
    number: windowNumber(desktop, data.id),
    pid: app.pid,
    owner: app.name,
    title: data.title,
    at: data.at,
  }));
}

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
    settable: !app.chromium,
  };
}

/** Windows keep their number for as long as the desktop stands. */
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
    const part = meet(display.at, at);
    return part ? part.width * part.height : 0;
  };
  return desktop.state.scene.displays.toSorted((a, b) => share(b) - share(a))[0];
}

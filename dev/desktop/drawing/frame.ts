/**
 * NAME     frame: lays out the wallpaper, the menu bar or taskbar, window frames and open menus
 * PURPOSE  One scene can be shown as macOS or as Windows.
 * SCOPE    layDesktop, workAreaOf, trayIconRect
 */
import { icon } from "./icons.ts";
import { layWindowContent } from "./layout.ts";
import type {
  AppData,
  DisplayData,
  MenuItemData,
  Point,
  Rect,
  Scene,
  System,
  Tone,
  WindowData,
} from "../scene.ts";
import {
  addElement,
  colour,
  emptyLayout,
  writeText,
  type Element,
  type ElementKind,
  type Paint,
  type LayoutResult,
} from "./layout-result.ts";
import { textWidth, textStyles, type TextStyleName } from "./text-metrics.ts";

export interface OpenMenu {
  /** The menu title, control or field that opened it. */
  from: string;
  title: string;
  items: MenuItemData[];
  at: Point;
  /** The item whose submenu is open. */
  sub?: string | undefined;
}
export interface FieldFocus {
  id: string;
  anchor: number;
  caret: number;
}

export interface DesktopState {
  system: System;
  scene: Scene;
  /** Ids of the open windows, front to back. */
  order: string[];
  minimised: Set<string>;
  /** Ids of the windows that came forward after Ottervale's ordinary ones, and cover them. */
  overOwn: Set<string>;
  /** The app that has the keyboard focus. */
  front: AppData | null;
  /** The focused field of each window, or on Windows the button that was pressed. */
  focus: Map<string, FieldFocus>;
  scrolled: Map<string, number>;
  menu: OpenMenu | null;
  /** Moxel's surface at the top of a Mac's screen. It is above everything and never becomes the front app. */
  notch: { app: AppData; window: WindowData; hasKeys: boolean } | null;
}

export interface LaidWindow {
  app: AppData;
  data: WindowData;
  layout: LayoutResult;
}
export interface LaidDesktop {
  wallpaper: Paint[];
  /** Front to back; the notch, where there is one, is the first. */
  windows: LaidWindow[];
  /** The menu bar, or the taskbar. */
  bar: LayoutResult;
  menu: LayoutResult | null;
}

const MENU_BAR = 26;
const TASKBAR = 48;
const TITLE_BAR = { mac: 46, windows: 38 };
const MENU_ROW = 26;

export function workAreaOf(display: DisplayData, system: System): Rect {
  const { x, y, width, height } = display.at;
  return system === "mac"
    ? { x, y: y + MENU_BAR, width, height: height - MENU_BAR }
    : { x, y, width, height: height - TASKBAR };
}

/** Where an app's tray icon sits: on the primary display, left of the system's own icons. */
export function trayIconRect({ scene, system }: DesktopState): Rect {
  const at = scene.displays[0]?.at ?? { x: 0, y: 0, width: 0, height: 0 };
  const x = Math.round(at.x + at.width - 16 - textWidth(scene.clock, "menu")) - 96;
  return system === "mac"
    ? { x, y: at.y, width: 30, height: MENU_BAR }
    : { x, y: at.y + at.height - TASKBAR + 4, width: 30, height: TASKBAR - 8 };
}

export function layDesktop(state: DesktopState): LaidDesktop {
  const shown = state.order.filter((id) => !state.minimised.has(id));
  const windows = shown.flatMap((id) => {
    for (const app of state.scene.apps)
      for (const data of app.windows)
        if (data.id === id)
          return [{ app, data, layout: layWindow(state, app, data, id === shown[0]) }];
    return [];
  });
  return {
    wallpaper: state.scene.displays.map(wallpaper),
    windows: [...layNotch(state), ...windows],
    bar: state.system === "mac" ? menuBar(state) : taskbar(state),
    menu: state.menu && openMenu(state.menu, state.system),
  };
}

/** Returns shorthands for drawing the desktop's own boxes, text and icons. */
function pen(layout: LayoutResult, window: string, dark: boolean, clip: Rect) {
  const tell = (kind: ElementKind, name: string, at: Rect, more: Partial<Element> = {}) =>
    addElement(layout, { id: name, kind, name, at, parent: -1, window }, more);
  const box = (at: Rect, fill: string, radius = 0, shadow?: string) =>
    layout.paint.push({ is: "box", at, fill, radius, shadow });
  const write = (text: string, type: TextStyleName, ink: Tone, x: number, middle: number) => {
    const y = middle - textStyles[type].line / 2;
    writeText(layout, { text, type, ink: colour(ink, dark), at: { x, y }, window, clip });
  };
  const sign = (name: Parameters<typeof icon>[0], ink: Tone, x: number, middle: number) =>
    layout.paint.push({
      is: "svg",
      at: { x, y: middle - 8, width: 16, height: 16 },
      svg: icon(name, colour(ink, dark)),
    });
  return { tell, box, write, sign };
}

function layNotch(state: DesktopState): LaidWindow[] {
  if (!state.notch) return [];
  const { app, window, hasKeys } = state.notch;
  const layout = emptyLayout();
  const inside: LayoutResult = { ...layout, paint: [] };
  const focus = hasKeys ? focusIn(state, window) : null;
  const around = { window: window.id, dark: true, scrolled: state.scrolled, focus };
  layWindowContent(window.content, window.at, around, inside, -1);
  const shadow = "0 10px 30px rgba(20,28,32,.3)";
  // extends past the top edge, so that only the lower corners look rounded
  const at = { ...window.at, y: window.at.y - 16, height: window.at.height + 16 };
  layout.paint.push({ is: "box", at, radius: 16, shadow, fill: "#1C1C1A" });
  layout.paint.push({ is: "clip", at, radius: 16, paint: inside.paint });
  return [{ app, data: window, layout }];
}

function focusIn(state: DesktopState, window: WindowData) {
  const focus = state.focus.get(window.id);
  if (!focus) return null;
  const { id, anchor, caret } = focus;
  return { id, start: Math.min(anchor, caret), end: Math.max(anchor, caret) };
}

// ---- windows --------------------------------------------------------------------------------------------------------

function layWindow(
  state: DesktopState,
  app: AppData,
  data: WindowData,
  isFront: boolean,
): LayoutResult {
  const dark = data.dark ?? false;
  const outer = emptyLayout();
  const layout: LayoutResult = { ...outer, paint: [] };
  const to = pen(layout, data.id, dark, data.at);
  const isActive = isFront && state.front === app;
  const window = to.tell("window", data.title, data.at, { id: data.id, focused: isActive });
  const { x, y, width, height } = data.at;
  const title = TITLE_BAR[state.system];
  const middle = y + title / 2;
  to.box(data.at, colour("ground", dark));
  to.box({ x, y, width, height: title }, dark ? "#2E3136" : "#ECEEF1");
  const titleInk: Tone = isActive ? "words" : "faint";
  if (state.system === "mac") {
    const lamp = dark ? "#555A62" : "#C0C5CC";
    for (const [i, name] of (["Close", "Minimise", "Zoom"] as const).entries()) {
      const at = { x: x + 14 + i * 20, y: middle - 6, width: 12, height: 12 };
      to.tell("button", name, at, { parent: window });
      to.box(at, isActive ? lamp : dark ? "#43474E" : "#D6DADF", 6);
    }
    const at = x + (width - textWidth(data.title, "label")) / 2;
    to.write(data.title, "label", titleInk, at, middle);
  } else {
    if (data.hasTabs) {
      const tab = { x: x + 8, y: y + 6, width: 190, height: title };
      to.tell("tab", data.title, { ...tab, height: title - 6 }, { parent: window, selected: true });
      to.box(tab, colour("ground", dark), 7);
      to.sign("close", "faint", tab.x + tab.width - 24, middle + 3);
      to.tell("button", "New Tab", { ...tab, x: tab.x + 196, width: 32 }, { parent: window });
      to.sign("plus", "quiet", tab.x + 204, middle + 3);
    }
    to.write(
      data.title,
      "hint",
      titleInk,
      x + (data.hasTabs ? 22 : 14),
      middle + (data.hasTabs ? 3 : 0),
    );
    for (const [i, sign] of (["minimise", "zoom", "close"] as const).entries()) {
      const at = { x: x + width - (3 - i) * 44, y, width: 44, height: title };
      to.tell("button", ["Minimise", "Maximise", "Close"][i] ?? "", at, { parent: window });
      to.sign(sign, titleInk, at.x + 14, middle);
    }
  }
  let top = y + title;
  if (state.system === "windows" && app.menus.length > 0 && !data.modal) {
    const bar = to.tell(
      "menu-bar",
      app.name,
      { x, y: top, width, height: MENU_ROW },
      { parent: window },
    );
    to.box({ x, y: top, width, height: MENU_ROW }, dark ? "#2E3136" : "#ECEEF1");
    menuTitles(state, app, to, { x: x + 6, y: top, height: MENU_ROW, parent: bar, open: isActive });
    top += MENU_ROW;
  }
  layWindowContent(
    data.content,
    { x, y: top, width, height: y + height - top },
    {
      window: data.id,
      dark,
      scrolled: state.scrolled,
      focus: isActive && !state.notch?.hasKeys ? focusIn(state, data) : null,
    },
    layout,
    window,
  );
  const radius = state.system === "mac" ? 12 : 8;
  const rim = `0 0 0 .5px rgba(10,14,18,${dark ? 0.6 : 0.28})`;
  const shadow = isActive
    ? `${rim}, 0 20px 60px rgba(20,28,32,.34)`
    : `${rim}, 0 8px 28px rgba(20,28,32,.2)`;
  outer.paint.push({ is: "box", at: data.at, radius, shadow, fill: colour("ground", dark) });
  outer.paint.push({ is: "clip", at: data.at, radius, paint: layout.paint });
  return outer;
}

function menuTitles(
  state: DesktopState,
  app: AppData,
  to: ReturnType<typeof pen>,
  row: { x: number; y: number; height: number; parent: number; open: boolean },
): void {
  let x = row.x;
  for (const menu of app.menus) {
    const type = menu.name === app.name ? "bold" : "menu";
    const width = Math.ceil(textWidth(menu.name, type)) + 18;
    const at = { x, y: row.y, width, height: row.height };
    const isOpen = row.open && state.menu?.from === menu.name;
    to.tell("menu-title", menu.name, at, { parent: row.parent, selected: isOpen });
    if (isOpen) to.box(at, "rgba(38,46,54,.14)", 5);
    to.write(menu.name, type, "words", x + 9, row.y + row.height / 2);
    x += width;
  }
}

// ---- the desktop's own ----------------------------------------------------------------------------------------------

function wallpaper({ at }: DisplayData): Paint {
  const svg = `<svg width="${at.width}" height="${at.height}" viewBox="0 0 1280 800" preserveAspectRatio="none"><path fill="#A9B7BC" d="M0 0H1280V800H0Z"/><path fill="#93A5AB" d="M0 470C240 380 420 520 690 430S1120 330 1280 400V800H0Z"/><path fill="#7C9097" d="M0 620C260 540 520 690 800 590S1160 520 1280 570V800H0Z"/></svg>`;
  return { is: "svg", at, svg };
}

function menuBar(state: DesktopState): LayoutResult {
  const layout = emptyLayout();
  for (const [i, { at }] of state.scene.displays.entries()) {
    const bar = { ...at, height: MENU_BAR };
    const here = i === 0 ? layout : { ...emptyLayout(), paint: layout.paint, words: layout.words };
    const to = pen(here, "menu-bar", false, bar);
    const middle = at.y + MENU_BAR / 2;
    to.box(bar, "rgba(255,255,255,.62)");
    const parent = to.tell("menu-bar", "", bar);
    const { front } = state;
    if (front) {
      let x = at.x + 7;
      if (front.menus[0]?.name !== front.name) {
        to.write(front.name, "bold", "words", x + 9, middle);
        x += Math.ceil(textWidth(front.name, "bold")) + 18;
      }
      menuTitles(state, front, to, { x, y: at.y, height: MENU_BAR, parent, open: i === 0 });
    }
    const right = at.x + at.width - 16;
    const clock = right - textWidth(state.scene.clock, "menu");
    to.write(state.scene.clock, "menu", "words", clock, middle);
    to.sign("net", "words", clock - 32, middle);
    to.sign("sound", "words", clock - 58, middle);
  }
  return layout;
}

const badges = ["#5B7A94", "#7A6F8F", "#5F8579", "#94775B", "#6B7480", "#8A6570"];

function taskbar(state: DesktopState): LayoutResult {
  const layout = emptyLayout();
  for (const [i, { at }] of state.scene.displays.entries()) {
    const y = at.y + at.height - TASKBAR;
    const bar = { x: at.x, y, width: at.width, height: TASKBAR };
    const here = i === 0 ? layout : { ...emptyLayout(), paint: layout.paint, words: layout.words };
    const to = pen(here, "taskbar", false, bar);
    const middle = y + TASKBAR / 2;
    to.box(bar, "rgba(238,242,244,.86)");
    const parent = to.tell("toolbar", "Taskbar", bar);
    const apps = state.scene.apps.filter((app) =>
      app.windows.some((one) => state.order.includes(one.id)),
    );
    let x = at.x + Math.round((at.width - (apps.length + 1) * 44) / 2);
    to.tell("button", "Start", { x, y: y + 4, width: 40, height: 40 }, { parent });
    to.sign("start", "accent", x + 12, middle);
    for (const [n, app] of apps.entries()) {
      x += 44;
      const place = { x, y: y + 4, width: 40, height: 40 };
      to.tell("button", app.name, place, { parent, id: `app:${app.pid}` });
      if (app === state.front) to.box(place, "rgba(255,255,255,.7)", 6);
      to.box({ x: x + 9, y: y + 12, width: 22, height: 22 }, badges[n % badges.length] ?? "", 6);
      const letter = app.name.slice(0, 1);
      to.write(letter, "bold", "on-accent", x + 20 - textWidth(letter, "bold") / 2, middle - 1);
      const mark = app === state.front ? 16 : 6;
      to.box({ x: x + 20 - mark / 2, y: y + 40, width: mark, height: 3 }, "#5B7A94", 1.5);
    }
    const right = at.x + at.width - 16;
    const clock = right - textWidth(state.scene.clock, "menu");
    to.write(state.scene.clock, "menu", "words", clock, middle);
    to.sign("sound", "words", clock - 34, middle);
    to.sign("net", "words", clock - 60, middle);
  }
  return layout;
}

// ---- open menus -----------------------------------------------------------------------------------------------------

function openMenu(menu: OpenMenu, system: System): LayoutResult {
  const layout = emptyLayout();
  layMenu(layout, menu, [menu.title], menu.sub, system, menu.items);
  return layout;
}

function layMenu(
  layout: LayoutResult,
  menu: { at: Point },
  path: string[],
  sub: string | undefined,
  system: System,
  items: MenuItemData[],
): void {
  const keys = items.map((item) => (item.keys ? keysText(item.keys, system) : ""));
  const names = Math.max(...items.map((item) => textWidth(item.name, "text")));
  const most = Math.max(...keys.map((text) => textWidth(text, "hint")));
  const at = {
    ...menu.at,
    width: Math.max(150, Math.ceil(names + most) + 66),
    height: items.reduce((sum, item) => sum + rowHeight(item), 10),
  };
  const to = pen(layout, "menu", false, at);
  to.box(at, "#FAFBFC", 9, "0 0 0 .5px rgba(10,14,18,.3), 0 10px 34px rgba(20,28,32,.3)");
  const parent = to.tell("menu", path.at(-1) ?? "", at);
  let y = at.y + 5;
  for (const [i, item] of items.entries()) {
    const height = rowHeight(item);
    const row = { x: at.x + 5, y, width: at.width - 10, height };
    y += height;
    if (item.name === "-") {
      to.box({ x: row.x + 8, y: row.y + 4, width: row.width - 16, height: 1 }, "#E0E3E7");
      continue;
    }
    const id = [...path, item.name].join(" > ");
    const isOpen = item.items !== undefined && sub === item.name;
    const state = { id, parent, enabled: !item.disabled, keys: item.keys ?? "", selected: isOpen };
    to.tell("menu-item", item.name, row, state);
    if (isOpen) to.box(row, colour("select", false), 6);
    const middle = row.y + height / 2;
    if (item.ticked) to.sign("tick", "words", row.x + 4, middle);
    to.write(item.name, "text", item.disabled ? "faint" : "words", row.x + 24, middle);
    const right = row.x + row.width - 12;
    const short = keys[i] ?? "";
    to.write(short, "hint", "faint", right - textWidth(short, "hint"), middle);
    if (item.items) to.sign("forward", "quiet", right - 10, middle);
    if (item.items && isOpen)
      layMenu(
        layout,
        { at: { x: at.x + at.width - 4, y: row.y - 5 } },
        id.split(" > "),
        undefined,
        system,
        item.items,
      );
  }
}

const rowHeight = (item: MenuItemData) => (item.name === "-" ? 9 : 26);

const macSigns: Record<string, string> = { ctrl: "⌃", alt: "⌥", shift: "⇧", cmd: "⌘" };

/** Formats "cmd+shift+s" as the system would: ⇧⌘S or Ctrl+Shift+S. */
export function keysText(keys: string, system: System): string {
  const parts = keys.split("+");
  if (system === "windows") {
    const capital = (part: string) => part.slice(0, 1).toUpperCase() + part.slice(1);
    return parts.map((part) => (part === "cmd" ? "Ctrl" : capital(part))).join("+");
  }
  const held = Object.keys(macSigns).filter((name) => parts.slice(0, -1).includes(name));
  return held.map((name) => macSigns[name]).join("") + (parts.at(-1) ?? "").toUpperCase();
}

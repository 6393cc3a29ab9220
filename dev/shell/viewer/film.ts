/**
 * NAME     film: pictures of a window for as long as it changes
 * PURPOSE  A person sees Moxel move smoothly, and the computer stays cool.
 * SCOPE    film
 * NOTES    A screencast copies the whole page for every frame. An overlay is as large as its display, and Moxel on it is small
 *          and seldom still, so of a transparent page only the drawn part is captured.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { displayMatching } from "../electron-api/displays.ts";
import type { DevWindow, Host } from "../electron-api/window.ts";
import type { WindowPicture } from "./messages.ts";

/** Between two pictures of a window that is still. Those of a moving one follow each other directly. */
const REST_MS = 100;
/** In points: for shadows, and for what moves until the picture is taken. */
const MARGIN = 64;

/** Shows the window as it is, and again after each change. Returns a function that ends it. */
export function film(
  host: Host,
  window: DevWindow,
  show: (picture: WindowPicture) => void,
): () => void {
  if (!window.page.transparent)
    return window.page.watch((image) => {
      if (window.isDestroyed()) return;
      show({ image, at: { x: 0, y: 0 }, size: window.getBounds() });
    });
  const ended = new AbortController();
  void filmDrawnPart(host, window, show, ended.signal);
  return () => ended.abort();
}

async function filmDrawnPart(
  host: Host,
  window: DevWindow,
  show: (picture: WindowPicture) => void,
  ended: AbortSignal,
): Promise<void> {
  let last = "";
  while (!ended.aborted) {
    // A page that loads or has crashed has no picture yet.
    const picture = await pictureOf(host, window).catch(() => null);
    if (ended.aborted) return;
    if (picture) show(picture);
    if (!picture || picture.image === last) await sleep(REST_MS);
    last = picture?.image ?? "";
  }
}

async function pictureOf(host: Host, window: DevWindow): Promise<WindowPicture> {
  const size = window.getBounds();
  const drawn = (await window.page.evaluate(`(${drawnBox.toString()})()`)) as DrawnBox | null;
  if (!drawn) return { image: "", at: { x: 0, y: 0 }, size };
  const x = Math.max(0, Math.floor(drawn.left - MARGIN));
  const y = Math.max(0, Math.floor(drawn.top - MARGIN));
  const width = Math.min(size.width, Math.ceil(drawn.right + MARGIN)) - x;
  const height = Math.min(size.height, Math.ceil(drawn.bottom + MARGIN)) - y;
  const scale = 1 / displayMatching(host.desktop.displays(), size).scaleFactor;
  const png = await window.page.picture({ x, y, width, height, scale });
  return { image: png.toString("base64"), at: { x, y }, size };
}

type DrawnBox = Record<"left" | "top" | "right" | "bottom", number>;

/** Runs in the page. Returns a box around all elements, except for bare containers that fill the window. */
function drawnBox(): DrawnBox | null {
  const { innerWidth, innerHeight } = window;
  const shown = [...document.querySelectorAll("body, body *")].flatMap((element) => {
    const box = element.getBoundingClientRect();
    const { left, top, right, bottom, width, height } = box;
    if (width + height === 0 || right < 0 || bottom < 0) return [];
    if (left > innerWidth || top > innerHeight) return [];
    const fillsWindow = width > innerWidth - 2 && height > innerHeight - 2;
    if (!fillsWindow || !element.matches("body, div, svg, g")) return box;
    const { backgroundColor, backgroundImage } = getComputedStyle(element);
    const isBare = backgroundColor === "rgba(0, 0, 0, 0)" && backgroundImage === "none";
    return isBare ? [] : box;
  });
  if (shown.length === 0) return null;
  return {
    left: Math.min(...shown.map(({ left }) => left)),
    top: Math.min(...shown.map(({ top }) => top)),
    right: Math.max(...shown.map(({ right }) => right)),
    bottom: Math.max(...shown.map(({ bottom }) => bottom)),
  };
}

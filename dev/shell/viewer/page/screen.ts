/**
 * NAME     screen: shows the simulated displays with the app's windows over them
 * PURPOSE  Everything is placed in desktop points and scaled as a whole, so pointer positions map back exactly.
 * SCOPE    createScreen
 */
import type { Bounds, Point } from "#main/shell/contract.ts";
import type { ShownWindow, WindowPicture } from "../messages.ts";
import { byId, create } from "./dom.ts";
import { paint } from "./layer.ts";

export type Screen = ReturnType<typeof createScreen>;

/** Up to this scale the desktop is shown unscaled, which keeps the windows' text sharp. */
const SNAP_SCALE = 1.1;

export function createScreen() {
  const stage = byId("stage", HTMLElement);
  const element = byId("screen", HTMLElement);
  const desktops = new Map<number, HTMLIFrameElement>();
  /** What each display's frame shows, or will show once it has loaded. */
  const drawings = new Map<number, string>();
  const windows = new Map<number, HTMLCanvasElement>();
  const controls = new Map<number, HTMLElement>();
  let area: Bounds = { x: 0, y: 0, width: 1, height: 1 };
  let scale = 1;
  new ResizeObserver(fit).observe(stage);

  function fit(): void {
    const { clientWidth: width, clientHeight: height } = stage;
    scale = Math.min(width / area.width, height / area.height);
    if (scale > 1 && scale < SNAP_SCALE) scale = 1;
    Object.assign(element.style, {
      left: `${Math.round((width - area.width * scale) / 2)}px`,
      top: `${Math.round((height - area.height * scale) / 2)}px`,
      width: `${area.width}px`,
      height: `${area.height}px`,
      transform: `scale(${scale})`,
    });
  }

  function place(child: HTMLElement, { x, y, width, height }: Bounds, depth: number): void {
    Object.assign(child.style, {
      left: `${x - area.x}px`,
      top: `${y - area.y}px`,
      width: `${width}px`,
      height: `${height}px`,
      zIndex: String(depth),
    });
  }

  /** Adds and removes children so that there is exactly one for each id. */
  function keepOnly<T extends HTMLElement>(
    children: Map<number, T>,
    ids: number[],
    make: (id: number) => T,
  ) {
    for (const [id, child] of children) {
      if (ids.includes(id)) continue;
      child.remove();
      children.delete(id);
    }
    for (const id of ids) if (!children.has(id)) children.set(id, element.appendChild(make(id)));
  }

  function makeDesktop(id: number): HTMLIFrameElement {
    const frame = create("iframe", { src: "desktop.html", tabIndex: -1, ariaHidden: "true" });
    frame.addEventListener("load", () => drawDesktop(id));
    return frame;
  }

  function drawDesktop(id: number): void {
    const frame = desktops.get(id);
    const html = drawings.get(id);
    const { readyState, URL: shown } = frame?.contentDocument ?? {};
    // The blank document before the page is "complete" as well.
    if (html === undefined || readyState !== "complete" || shown === "about:blank") return;
    frame?.contentWindow?.postMessage(html, location.origin);
    frame?.classList.add("is-drawn");
  }

  function showWindows(shown: ShownWindow[]): void {
    const ids = shown.map(({ id }) => id);
    keepOnly(windows, ids, () => create("canvas"));
    const withControls = shown.filter((window) => window.controls !== null);
    keepOnly(
      controls,
      withControls.map(({ id }) => id),
      () => create("div"),
    );
    shown.forEach(({ id, bounds, covered, opacity, isOpaque, controls: side }, index) => {
      const buttons = controls.get(id);
      const mask = maskOf(bounds, covered);
      if (buttons) place(buttons, { ...bounds, height: 36 }, index + 2);
      if (buttons) buttons.style.mask = mask;
      if (buttons && side) buttons.className = `controls is-${side}`;
      const canvas = windows.get(id);
      if (!canvas) return;
      place(canvas, bounds, index + 2); // above the desktop and the tray icon
      canvas.style.opacity = String(opacity);
      canvas.style.mask = mask;
      canvas.classList.toggle("is-opaque", isOpaque);
    });
  }

  return {
    element,
    place,
    showWindows,
    clear(): void {
      showWindows([]);
      drawings.clear();
      for (const frame of desktops.values()) {
        frame.classList.remove("is-drawn");
        frame.contentWindow?.postMessage("", location.origin); // the next display may have another size
      }
    },
    showDisplays(displays: { id: number; bounds: Bounds }[]): void {
      area = union(displays.map(({ bounds }) => bounds));
      const ids = displays.map(({ id }) => id);
      keepOnly(desktops, ids, makeDesktop);
      for (const { id, bounds } of displays) {
        const frame = desktops.get(id);
        if (frame) place(frame, bounds, 0);
      }
      fit();
    },
    showDesktop(id: number, html: string): void {
      drawings.set(id, html);
      drawDesktop(id);
    },
    showWindow(id: number, picture: WindowPicture): void {
      const canvas = windows.get(id);
      if (canvas) void paint(canvas, picture);
    },
    toDesktop({ clientX, clientY }: MouseEvent): Point {
      const { left, top } = element.getBoundingClientRect();
      return { x: (clientX - left) / scale + area.x, y: (clientY - top) / scale + area.y };
    },
  };
}

/** Leaves out what is covered. */
function maskOf({ x, y }: Bounds, covered: Bounds[]): string {
  const all = "linear-gradient(#000 0 0)";
  const holes = covered.map(
    (one) => `${all} ${one.x - x}px ${one.y - y}px / ${one.width}px ${one.height}px no-repeat`,
  );
  return holes.length > 0 ? [`${all} exclude`, ...holes].join(", ") : "";
}

function union(all: Bounds[]): Bounds {
  const x = Math.min(...all.map((one) => one.x));
  const y = Math.min(...all.map((one) => one.y));
  const right = Math.max(...all.map((one) => one.x + one.width));
  const bottom = Math.max(...all.map((one) => one.y + one.height));
  return { x, y, width: right - x, height: bottom - y };
}

/**
 * NAME     page-world: the page's end of the bridge in the development shell
 * PURPOSE  puts what a preload script exposes into the page, frozen, before any page script runs
 * SCOPE    start, run by dev/shell at the start of each document
 */
import { ASK_PERMISSION, createCrossing, EXPOSE, type Crossing } from "./crossing.ts";

export function start(): void {
  window.addEventListener(
    "ottervale-wire",
    (event) => {
      event.stopImmediatePropagation();
      if (event instanceof FocusEvent && event.relatedTarget) join(event.relatedTarget);
    },
    { capture: true, once: true },
  );
}

function join(wire: EventTarget): void {
  const expose = (name: unknown, api: unknown) => {
    if (typeof name !== "string" || Object.hasOwn(globalThis, name))
      throw new Error("Cannot bind an API on top of an existing property on the window object");
    Object.defineProperty(globalThis, name, { value: frozen(api), enumerable: true });
  };
  const crossing = createCrossing(wire, "page");
  crossing.offer(expose, EXPOSE);
  if (navigator.mediaDevices) guardMedia(navigator.mediaDevices, crossing);
}

/** The browser has granted all of this; the app's own handlers decide, each time. */
function guardMedia(devices: MediaDevices, crossing: Crossing): void {
  const guarded =
    <A, R>(open: (wanted: A) => Promise<R>, permission: string) =>
    async (wanted: A): Promise<R> => {
      if ((await crossing.call(ASK_PERMISSION, [permission])) === true) return open(wanted);
      throw new DOMException("Permission denied", "NotAllowedError");
    };
  devices.getUserMedia = guarded(devices.getUserMedia.bind(devices), "media");
  devices.getDisplayMedia = guarded(devices.getDisplayMedia.bind(devices), "display-capture");
}

function frozen(value: unknown): unknown {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  if (ArrayBuffer.isView(value)) return value; // bytes can't be frozen
  Object.freeze(value);
  for (const inner of Object.values(value)) frozen(inner);
  return value;
}

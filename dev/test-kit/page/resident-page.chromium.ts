/**
 * NAME     resident-page: an overlay page with a fresh resident for every test
 * PURPOSE  Tests of the resident, its cues and its welcome share one page, on fake time.
 * SCOPE    Call useResidentPage at the top of a Chromium test file.
 */
import { afterEach, beforeAll, beforeEach, expect, vi } from "vitest";
import type { Point } from "#page/lib/common/geometry.ts";
import { MoxelLife } from "#page/lib/moxel/character/life/index.ts";
import { startInsets } from "#page/overlay/coordinates.ts";
import { startCues } from "#page/overlay/cues.ts";
import { startScenes } from "#page/overlay/intake/index.ts";
import { pieces } from "#page/overlay/registry.ts";
import { startResident } from "#page/overlay/resident/index.ts";
import type { Body3d, Body3dOptions } from "#page/overlay/resident/libraries.ts";
import { startSay } from "#page/overlay/say/index.ts";
import { startPointer } from "#page/overlay/selection/pointer.ts";
import { startWelcome } from "#page/overlay/welcome/index.ts";
import type { OverlayBridge } from "./overlay-bridge.ts";
import { useOverlayPage } from "./overlay-page.chromium.ts";
import { elapse } from "./page-time.ts";

/** The window is 1280 by 800 points, with a menu bar of 24. */
export function useResidentPage(): OverlayBridge {
  // Where the test window lies on its screen must not narrow the work area.
  Object.defineProperty(screen, "availWidth", { configurable: true, value: 0 });
  const starts = [startInsets, startScenes, startResident, startWelcome, startCues, startSay];
  const main = useOverlayPage([...starts, startPointer]);
  beforeAll(() => main.push("overlay:insets", { top: 24, bottom: 0 }));
  beforeEach(() => {
    localStorage.clear();
    main.push("overlay:resident", { here: true });
  });
  afterEach(() => {
    main.push("overlay:say-clear", {});
    main.push("overlay:resident", { here: false });
    main.push("overlay:resident-look", { look: "2d" });
    main.push("overlay:resident-life", { on: false });
    main.push("overlay:resident-size", { size: "medium" });
    main.push("overlay:resident-skin", { skin: "turquoise" });
    main.push("overlay:rest", { asleep: false });
    main.push("overlay:panel", { at: null });
    for (const member of ["overlayPointerSolid", "reportPainted"]) main.sent(member);
  });
  return main;
}

export function residentNode(): HTMLElement {
  return document.querySelector<HTMLElement>(".moxel-resident") ?? expect.fail("No resident.");
}

/** A point on Moxel's face. */
export function facePoint(): Point {
  const { x, y, width, height } = residentNode().getBoundingClientRect();
  return { x: Math.round(x + width * 0.47), y: Math.round(y + height * 0.4) };
}

/** Sends the event to whatever takes the pointer at that point. */
export function mouse(type: string, { x, y }: Point, buttons = 0): void {
  const init = { clientX: x, clientY: y, buttons, bubbles: true, cancelable: true };
  (document.elementFromPoint(x, y) ?? document.body).dispatchEvent(new MouseEvent(type, init));
}

export function dragResident(dx: number, dy: number): void {
  const from = facePoint();
  const to = { x: from.x + dx, y: from.y + dy };
  mouse("mousemove", from);
  mouse("mousedown", from, 1);
  mouse("mousemove", to, 1);
  mouse("mouseup", to);
}

export async function dockResident(): Promise<void> {
  mouse("dblclick", facePoint());
  await elapse(520);
}

/** Registers a 3D library whose bodies are painted on the left half of their box. */
export function offer3d() {
  const bodies: { body: Body3d; options: Body3dOptions }[] = [];
  const load = vi.fn<() => Promise<unknown>>(() => Promise.resolve("library"));
  const create = vi.fn((options: Body3dOptions): Body3d => {
    const { host, dims } = options;
    const canvas = Object.assign(document.createElement("canvas"), {
      width: dims.w,
      height: dims.h,
    });
    host.append(canvas);
    const body: Body3d = {
      canvas,
      world: {
        start: vi.fn(),
        pause: vi.fn(),
        resume: vi.fn(),
        sleep: vi.fn(),
        settle: () => 0,
        current: () => null,
        setNext: vi.fn(),
      },
      life: MoxelLife.attach(canvas, canvas, { reduceMotion: true }),
      mind: { playOnce: vi.fn(() => true) },
      hit: (x) => x > host.offsetLeft && x < host.offsetLeft + dims.w / 2,
      painted: () => ({ x: host.offsetLeft, y: host.offsetTop, w: dims.w / 2, h: dims.h }),
      grab: vi.fn(),
      drag: vi.fn(),
      drop: vi.fn(),
      setSkin: vi.fn(),
      setSize: vi.fn(),
      setAway: vi.fn(),
      stop: vi.fn(),
    };
    bodies.push({ body, options });
    return body;
  });
  pieces.moxelLook = {
    probe: () => ({ webgl: true, gpu: "test" }),
    choose: () => ({ look: "3d", reason: "ok" }),
  };
  pieces.resident3d = { MOMENTS: [], load, create };
  return { load, create, bodies };
}

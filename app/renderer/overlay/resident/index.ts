/**
 * NAME     resident: Moxel at home on this display
 * PURPOSE  Moxel stays in the same corner, and is excluded from the agent's clicks and screenshots.
 * SCOPE    startResident; residentShow and residentAway for code that draws with Moxel elsewhere;
 *          Moxel's bounds, for code that places things beside it
 * NOTES    Only one overlay hosts Moxel. On all others its box is null.
 */
import type { MoxelSize } from "#bridge/types/settings.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import {
  applySkin,
  markup,
  MOXEL_GLYPH_VB,
  MOXEL_RESIDENT_BASE,
  MOXEL_RESIDENT_SIZES,
  MOXEL_RIG,
  moxelResolveSkin,
} from "#page/lib/moxel/character/index.ts";
import { api } from "../bridge.ts";
import { workArea } from "../coordinates.ts";
import { page, reducedMotion } from "../page-state.ts";
import { sayRelayout } from "../say/index.ts";
import { reportPainted } from "./painted.ts";
import { resident, residentSize } from "./state.ts";

/** Distance from the window's edges, in points. A taller system bar raises Moxel above it. */
const HOME = { right: 24, bottom: 26 };

/** Matches the arm animation: `--settle`, `--spring`. */
const HOP = { duration: 300, easing: "cubic-bezier(0.3, 1.25, 0.5, 1)" };

/** The open taskbar panel. Moxel stands on top of it, never over its buttons. */
let panel: Box | null = null;

export function startResident(): void {
  const query = new URLSearchParams(location.search);
  page.residentSkin = moxelResolveSkin(query.get("moxelSkin"));
  resident.size = sizeOf(query.get("moxelSize"));
  const ov = api();
  ov?.on("overlay:resident", ({ here }) => (here ? moveIn() : moveOut()));
  ov?.on("overlay:resident-skin", ({ skin }) => residentApplySkin(skin));
  ov?.on("overlay:resident-size", (told) => residentApplySize(told.size));
  ov?.on("overlay:panel", ({ at }) => {
    panel = at;
    hopHome();
  });
  window.addEventListener("resize", goHome);
  if (screen instanceof EventTarget) screen.addEventListener("change", goHome); // a taskbar moved or hid
  if (query.get("resident") === "1") moveIn();
  else reportPainted();
}

function sizeOf(name: string | null): number {
  const sizes: Readonly<Record<string, number>> = MOXEL_RESIDENT_SIZES;
  return (name && Object.hasOwn(sizes, name) ? sizes[name] : null) ?? MOXEL_RESIDENT_SIZES.medium;
}

function moveIn(): void {
  if (resident.element) return;
  resident.element = make(document, "div", { class: "moxel-resident", "aria-hidden": "true" });
  resident.element.innerHTML = markup({
    uid: "resident",
    size: resident.size,
    skin: page.residentSkin,
    title: "",
  });
  document.body.append(resident.element);
  goHome();
}

function moveOut(): void {
  resident.element?.remove();
  resident.element = null;
  moved();
}

function goHome(): void {
  if (!resident.element) return;
  const { w, h } = residentSize();
  resident.element.style.width = `${w}px`;
  resident.element.style.height = `${h}px`;
  const left = Math.max(0, workArea().right - HOME.right - w);
  // A panel that hangs from the top of the screen is not in the way.
  const isOverPanel =
    panel !== null &&
    panel.y + panel.h > workArea().bottom - h &&
    left < panel.x + panel.w &&
    left + w > panel.x;
  const floor = isOverPanel && panel ? panel.y : workArea().bottom;
  const standing = floor - (MOXEL_RIG.feet.y / MOXEL_GLYPH_VB.h) * h;
  const top = Math.max(0, Math.min(window.innerHeight - HOME.bottom - h, standing));
  resident.element.style.left = `${Math.round(left)}px`;
  resident.element.style.top = `${Math.round(top)}px`;
  resident.element.style.setProperty("--mw-k", String(resident.size / MOXEL_RESIDENT_BASE));
  moved();
}

/** Hops onto the panel when it opens, and back down when it closes. */
function hopHome(): void {
  const before = resident.element?.offsetTop ?? 0;
  goHome();
  const way = before - (resident.element?.offsetTop ?? 0);
  if (!resident.element || way === 0 || reducedMotion()) return;
  const hop = resident.element.animate({ translate: [`0 ${way}px`, "0 0"] }, HOP);
  hop.finished.then(moved, () => undefined);
}

function moved(): void {
  sayRelayout();
  reportPainted();
}

export function residentApplySkin(skin: unknown): void {
  page.residentSkin = moxelResolveSkin(skin);
  applySkin(document, page.residentSkin);
}

/** Resizes the existing drawing, keeping whatever Moxel holds. */
export function residentApplySize(name: MoxelSize): void {
  const next = sizeOf(name);
  if (next === resident.size) return;
  resident.size = next;
  const { w, h } = residentSize();
  const drawing = resident.element?.querySelector("svg");
  drawing?.setAttribute("width", String(w));
  drawing?.setAttribute("height", String(h));
  goHome();
}

/** Empties the home position while Moxel flies over the screen to draw. */
export function residentAway(): void {
  resident.element?.classList.add("moxel-resident-away");
}
export function residentShow(): void {
  resident.element?.classList.remove("moxel-resident-away");
}

/** Moxel's face bounces while speech plays. */
export function residentTalking(isOn: boolean): void {
  resident.element?.classList.toggle("moxel-talking", isOn);
}

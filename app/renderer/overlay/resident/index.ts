/**
 * NAME     resident: Moxel at home on this display
 * PURPOSE  he is always to be found in the same corner, and nobody clicks or photographs him by mistake
 * SCOPE    startResident; residentShow and residentAway for whoever draws with him elsewhere; where he is, for whoever
 *          places something beside him
 * NOTES    one overlay holds him. On every other one his box does not exist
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

/** From the window's edges at home, in points; where the system's bar is taller he stands on that. */
const HOME = { right: 24, bottom: 26 };

/** As his arms move: `--settle`, `--spring`. */
const HOP = { duration: 300, easing: "cubic-bezier(0.3, 1.25, 0.5, 1)" };

/** The open panel by the clock: he stands on it, never on its buttons. */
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
  const isOverPanel = panel !== null && left < panel.x + panel.w && left + w > panel.x;
  const floor = isOverPanel && panel ? panel.y : workArea().bottom;
  const standing = floor - (MOXEL_RIG.feet.y / MOXEL_GLYPH_VB.h) * h;
  const top = Math.max(0, Math.min(window.innerHeight - HOME.bottom - h, standing));
  resident.element.style.left = `${Math.round(left)}px`;
  resident.element.style.top = `${Math.round(top)}px`;
  resident.element.style.setProperty("--mw-k", String(resident.size / MOXEL_RESIDENT_BASE));
  moved();
}

/** Onto the panel as it comes, and back down as it goes. */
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

/** His drawing stays the same one, with all that he holds. */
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

/** He flies over the screen to draw: his place is empty meanwhile. */
export function residentAway(): void {
  resident.element?.classList.add("moxel-resident-away");
}
export function residentShow(): void {
  resident.element?.classList.remove("moxel-resident-away");
}

/** His face bounces while his voice is heard. */
export function residentTalking(isOn: boolean): void {
  resident.element?.classList.toggle("moxel-talking", isOn);
}

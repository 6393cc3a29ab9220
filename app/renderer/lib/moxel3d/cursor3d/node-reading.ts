/**
 * NAME     node-reading: reads a pose from the 2D pen cursor
 * PURPOSE  The overlay moves the 2D cursor as ever, and the 3D figure copies its parts.
 * SCOPE    Exports partsOf, readNode, poseFrom and signatureOf.
 */
import { type Pose, restPose } from "../rig/channels.ts";
import { clamp } from "../rig/maths.ts";
import { type Affine, angle, rel } from "./affine.ts";

/** The parts of the 2D cursor, by class. */
const SEL = Object.freeze({
  rig: ".moxel-rig",
  armL: ".moxel-arm-l",
  armR: ".moxel-arm-r",
  head: ".moxel-head",
  eyes: ".moxel-eyes",
  eyeL: ".moxel-eye-l",
  blinkL: ".moxel-blink-l",
  penD: ".moxel-pencil-rig",
  penW: ".moxel-pencil-w-rig",
});

export interface Parts {
  node: SVGGElement;
  /** The group that holds the whole drawing. */
  glyph: SVGElement;
  rig: SVGGraphicsElement;
  others: Partial<Record<keyof typeof SEL, SVGGraphicsElement>>;
  /** The groups that scale and fade the pencils in. */
  showD: Element | null;
  showW: Element | null;
}

/** Maps are relative to the part's parent, except `rig`, which leads to page pixels. */
export interface Reading {
  rig: Affine;
  armL: Affine | null;
  armR: Affine | null;
  head: Affine | null;
  eyes: Affine | null;
  blink: Affine | null;
  penDArm: Affine | null;
  penWArm: Affine | null;
  penDo: number;
  penWo: number;
  opacity: number;
}

const SEEN = 0.02;

/** Returns null if the node is not a drawing of Moxel. */
export function partsOf(node: SVGGElement): Parts | null {
  const others: Parts["others"] = {};
  for (const [part, selector] of Object.entries(SEL)) {
    const found = node.querySelector(selector);
    if (found instanceof SVGGraphicsElement) others[part as keyof typeof SEL] = found;
  }
  const { rig, penD, penW } = others;
  const glyph = [...node.children].find((child) => rig && child.contains(rig));
  if (!rig || !(glyph instanceof SVGElement)) return null;
  const [showD, showW] = [penD?.parentElement ?? null, penW?.parentElement ?? null];
  return { node, glyph, rig, others, showD, showW };
}

/** Returns null while the node is not displayed. */
export function readNode({ node, rig: element, others, showD, showW }: Parts): Reading | null {
  const rig = element.getClientRects().length > 0 ? mapOf(element) : null;
  if (!rig || rel(rig, rig) === null) return null;
  const [armL, armR, head] = [mapOf(others.armL), mapOf(others.armR), mapOf(others.head)];
  return {
    rig,
    armL: rel(rig, armL),
    armR: rel(rig, armR),
    head: rel(rig, head),
    eyes: rel(head, mapOf(others.eyes)),
    blink: rel(mapOf(others.eyeL), mapOf(others.blinkL)),
    penDArm: rel(armR, mapOf(showD)),
    penWArm: rel(armL, mapOf(showW)),
    penDo: showD ? opacityOf(showD) : 0,
    penWo: showW ? opacityOf(showW) : 0,
    opacity: seenOpacity(node),
  };
}

export function poseFrom(reading: Reading, pose: Pose = restPose()): Pose {
  const { armL, armR, head, eyes, blink, penDArm, penWArm, penDo, penWo } = reading;
  pose["armL.raise"] = armL ? angle(armL) : 0;
  pose["armR.raise"] = armR ? -angle(armR) : 0;
  pose["head.roll"] = head ? -angle(head) : 0;
  pose["eyes.x"] = (eyes?.e ?? 0) / 100;
  pose["eyes.y"] = -(eyes?.f ?? 0) / 100;
  pose["eyes.sy"] = blink ? Math.hypot(blink.c, blink.d) : 1;
  const write = penWArm && penWo > SEEN ? penWArm : null;
  const draw = penDArm && penDo > SEEN ? penDArm : null;
  pose["propL.show"] = write ? sizeOf(write) : 0;
  pose["propL.rz"] = write ? angle(write) : 0;
  pose["propR.show"] = draw ? sizeOf(draw) : 0;
  pose["propR.rz"] = draw ? -angle(draw) : 0;
  return pose;
}

/** Changes whenever the picture would. */
export function signatureOf(reading: Reading, skin: string): string {
  const numbers = Object.values(reading).flatMap((value: Affine | number | null) => {
    if (value === null) return ["-"];
    if (typeof value === "number") return [value.toFixed(3)];
    return [value.a, value.b, value.c, value.d, value.e, value.f].map((part) => part.toFixed(3));
  });
  return [skin, ...numbers].join();
}

/** The element's map to page pixels. */
function mapOf(element: Element | null | undefined): Affine | null {
  return element instanceof SVGGraphicsElement ? element.getScreenCTM() : null;
}

function sizeOf({ a, b, c, d }: Affine): number {
  return clamp(Math.sqrt(Math.abs(a * d - b * c)), 0.001, 1.15);
}

function opacityOf(element: Element): number {
  return Number(getComputedStyle(element).opacity);
}

/** The node's opacity within the layer that its drawing shares with the 3D canvas. */
function seenOpacity(node: SVGGElement): number {
  let opacity = 1;
  for (let at: Element | null = node; at instanceof SVGElement; at = at.parentElement)
    opacity *= opacityOf(at);
  return opacity;
}

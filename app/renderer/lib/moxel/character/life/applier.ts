/**
 * NAME     applier: writes a pose onto a drawing of Moxel
 * PURPOSE  Writes only what changed and removes only what it wrote, so that other animations of the
 *          same drawing keep running.
 * SCOPE    Exports createApplier and isAtRest.
 * NOTES    It never writes `transform`, which belongs to the style sheets and to the writer.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { type PartPose, PARTS, type RigPose } from "./channels.ts";
import { lidPolygon } from "./lids.ts";

export interface Applier {
  write(pose: RigPose & { ownBlinks: boolean }): void;
  clear(): void;
  /** After a failed tick: the next write or clear covers every property. */
  markUnsure(): void;
  /** How many nodes have been written. */
  writes(): number;
}

/** Some nodes that are written alike. */
interface Target {
  nodes: SVGElement[];
  properties: readonly string[];
  /** Returns the text of each property. An empty one means at rest. */
  textsOf: (pose: RigPose) => string[];
  written: string[];
}

const BLINK_CLASS = "ml-blinks";

export function createApplier(host: Element, drawing: Element): Applier {
  const find = (selector: string) => [...drawing.querySelectorAll<SVGElement>(selector)];
  const targets: Target[] = [
    ...PARTS.map((part) => ({
      // A style transform would fight a placement in the attribute.
      nodes: find(`.moxel-${part}:not([transform])`),
      properties: ["translate", "rotate", "scale"],
      textsOf: ({ parts }: RigPose) => partTexts(parts[part]),
      written: [],
    })),
    ...(["l", "r"] as const).map((side) => ({
      nodes: find(`.moxel-blink-${side} > rect`),
      properties: ["clip-path"],
      textsOf: ({ lids }: RigPose) => [lidPolygon(side, lids[side])],
      written: [],
    })),
  ];
  let [isUnsure, hasBlinkClass, writes] = [false, false, 0];

  /** Returns how many nodes it touched. */
  function apply(target: Target, texts: string[]): number {
    const changed = target.properties
      .map((name, i) => ({ name, text: texts[i] ?? "", before: target.written[i] ?? "" }))
      .filter(({ text, before }) => isUnsure || text !== before);
    target.written = texts;
    if (changed.length === 0) return 0;
    // Setting an empty text removes the property.
    for (const node of target.nodes)
      for (const { name, text } of changed) attempt(() => node.style.setProperty(name, text));
    return target.nodes.length;
  }

  function finish(ownBlinks: boolean): void {
    if (isUnsure || ownBlinks !== hasBlinkClass) host.classList.toggle(BLINK_CLASS, ownBlinks);
    hasBlinkClass = ownBlinks;
    isUnsure = false;
  }

  return {
    write(pose) {
      for (const target of targets) writes += apply(target, target.textsOf(pose));
      finish(pose.ownBlinks);
    },
    clear() {
      for (const target of targets) apply(target, []);
      finish(false);
    },
    markUnsure() {
      isUnsure = true;
    },
    writes: () => writes,
  };
}

export function isAtRest({ parts, lids }: RigPose): boolean {
  return !lids.l && !lids.r && PARTS.every((part) => partTexts(parts[part]).join("") === "");
}

function partTexts({ tx, ty, rot, sx, sy }: PartPose): string[] {
  const [x, y, turn] = [round(tx, 100), round(ty, 100), round(rot, 100)];
  const [wide, tall] = [round(sx, 1000), round(sy, 1000)];
  return [
    x === 0 && y === 0 ? "" : `${x}px ${y}px`,
    turn === 0 ? "" : `${turn}deg`,
    wide === 1 && tall === 1 ? "" : `${wide} ${tall}`,
  ];
}

function round(value: number, steps: number): number {
  return Math.round(value * steps) / steps;
}

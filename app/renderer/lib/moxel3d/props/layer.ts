/**
 * NAME     layer: draws what the character holds, wears and stands beside
 * PURPOSE  Puts a clip's props on their mounts, grows its items in and runs them on the clip's clock.
 * SCOPE    Exports createLayer. The body owns one layer for each character it draws.
 */
import type { Mesh, Object3D, Scene, Vector3 } from "three";
import { attempt } from "../../common/attempt.ts";
import type { Library } from "../library.ts";
import {
  type Clip,
  type Effect,
  type ItemEntry,
  type LiveMoxel,
  type Mount,
  MoxelRig3D as rig,
  type NodeName,
  type Pose,
  type Triple,
} from "../rig/index.ts";
import { clamp } from "../rig/maths.ts";
import { type Build, BuildCache } from "./build-cache.ts";
import { createEffects, type Effects } from "./effects.ts";
import { type Kit, type KitExtras, makeKit } from "./kit.ts";
import { ITEMS, KINDS, type PropItem, type PropKind } from "./registry.ts";

/** Rate per second at which items grow in and shrink away. */
const GROW = 10;
const SETTLED = 0.004;
const SEEN_ITEM = 0.01;
const SEEN_PROP = 0.02;
/** A scale of 0 would make a matrix singular. */
const LEAST_SCALE = 0.001;
const MOUNTS = ["l", "r", "head"] as const;
const MOUNT_NODE = { l: "propL", r: "propR", head: "propH" } as const;
const MOUNT_SHOW = { l: "propL.show", r: "propR.show", head: "propH.show" } as const;

/** Just under each fist and out in front; over and on the head; before the chest. */
const [GRIP_X, GRIP_Y, GRIP_Z] = rig.DIM.grip.p;
const ANCHORS = new Map<string, { node: NodeName; at: Triple }>([
  ["handL", { node: "armL", at: [-GRIP_X, GRIP_Y - 0.04, GRIP_Z + 0.03] }],
  ["handR", { node: "armR", at: [GRIP_X, GRIP_Y - 0.04, GRIP_Z + 0.03] }],
  ["head", { node: "hc", at: [0, 0.42, 0] }],
  ["above", { node: "hc", at: [0, 0.7, 0] }],
  ["chest", { node: "trunk", at: [0, 0.2, 0.22] }],
]);

export interface LayerOptions extends Partial<KitExtras> {
  scene: Scene;
  /** The body's nodes, placed in the scene and posed for the frame. */
  nodes: Readonly<Record<NodeName, Object3D>>;
  random?: () => number;
  /** True while the system asks for reduced motion. */
  reduce?: () => boolean;
  kinds?: ReadonlyMap<string, Pick<PropKind, "build">>;
  items?: ReadonlyMap<string, Pick<PropItem, "build" | "params">>;
}

/** What the layer reads of the live character. */
export type Drawn = Pick<LiveMoxel, "clip" | "tau" | "fx">;

interface Held {
  kind: string;
  build: Build;
}

interface Standing {
  key: string;
  build: Build;
  item: ItemEntry;
  /** 0 to 1. */
  growth: number;
  isLeaving: boolean;
  rest: readonly (readonly [name: string, value: number])[];
  params: Record<string, number>;
}

export function createLayer(T: Library, options: LayerOptions): PropLayer {
  return new PropLayer(T, options);
}

export class PropLayer {
  readonly #T: Library;
  readonly #options: Required<Omit<LayerOptions, keyof KitExtras>>;
  readonly #kit: Kit;
  readonly #builds: BuildCache;
  readonly #effects: Effects;
  readonly #held: Partial<Record<Mount, Held>> = {};
  #standing: Standing[] = [];
  #clip: Clip | null = null;
  #isDressed = true;
  #shown = true;
  #dragX = 0;

  constructor(T: Library, { skin = null, limb = null, room = null, ...options }: LayerOptions) {
    this.#T = T;
    this.#options = {
      random: Math.random,
      reduce: () => false,
      kinds: KINDS,
      items: ITEMS,
      ...options,
    };
    this.#kit = makeKit(T, { skin, limb, room });
    this.#builds = new BuildCache(T, this.#kit);
    this.#effects = createEffects(T, {
      ...this.#options,
      anchorAt: (clip, at, out) => this.#anchorAt(clip, at, out),
    });
  }

  /** `dragX` is how far the caller has shifted the scene along x. */
  draw({ clip, tau, fx }: Drawn, pose: Pose, dragX = 0): void {
    this.#dragX = dragX;
    if (!clip) return;
    if (clip !== this.#clip) {
      // Noted first, so that a builder that throws fails one frame and not every frame.
      this.#clip = clip;
      this.#isDressed = false;
      this.#placeItems(clip);
    }
    if (!this.#isDressed || this.#holdsAny()) this.#dress(clip, pose);
    for (const mount of MOUNTS) {
      const held = this.#held[mount];
      if (!held) continue;
      const { root, update } = held.build;
      const isOut = pose[MOUNT_SHOW[mount]] > SEEN_PROP;
      root.visible = this.#shown && isOut;
      // After a failure the prop keeps its last pose.
      if (isOut && update) attempt(() => update(tau, {}));
    }
    for (const thing of this.#standing) this.#poseItem(thing, tau);
    for (const effect of fx) this.#effects.emit(clip, effect);
  }

  /** Returns true while anything still moves. */
  step(dt: number): boolean {
    const d = Number.isFinite(dt) ? clamp(dt, 0, 0.1) : 1 / 60;
    const share = this.#options.reduce() ? 1 : 1 - Math.exp(-d * GROW);
    let isMoving = false;
    for (const thing of this.#standing) {
      const goal = thing.isLeaving ? 0 : 1;
      thing.growth += (goal - thing.growth) * share;
      if (Math.abs(goal - thing.growth) <= SETTLED) thing.growth = goal;
      else isMoving = true;
      const { root } = thing.build;
      root.scale.setScalar(Math.max(LEAST_SCALE, thing.growth * (thing.item.scale ?? 1)));
      if (thing.isLeaving && thing.growth === 0) root.removeFromParent();
    }
    this.#standing = this.#standing.filter(({ isLeaving, growth }) => !isLeaving || growth > 0);
    if (this.#effects.step(d)) isMoving = true;
    if (this.#standing.length === 0 && !this.#holdsAny()) this.#evict();
    return isMoving;
  }

  /** Builds a clip's things ahead of its first frame, and returns their roots. */
  prepare(clip: Clip | null): Object3D[] {
    const roots: Object3D[] = [];
    const { kinds, items } = this.#options;
    // After a failure the clip's first frame builds the rest.
    attempt(() => {
      for (const { kind, hand } of clip?.props ?? [])
        if (kinds.has(kind)) roots.push(this.#buildProp(hand, kind).root);
      clip?.items?.forEach(({ model }, index) => {
        if (items.has(model)) roots.push(this.#buildItem(model, index).root);
      });
    });
    this.#evict();
    return roots;
  }

  /** The visible meshes of everything held and standing. */
  meshes(): Mesh[] {
    const found: Mesh[] = [];
    if (!this.#shown) return found;
    const collect = (object: Object3D) => {
      if (object instanceof this.#T.Mesh) found.push(object);
    };
    for (const mount of MOUNTS) this.#held[mount]?.build.root.traverseVisible(collect);
    for (const { growth, build } of this.#standing)
      if (growth > SEEN_ITEM) build.root.traverseVisible(collect);
    return found;
  }

  /** The visible particles, as centres and radii. */
  sprites(): { x: number; y: number; z: number; r: number }[] {
    return this.#shown ? this.#effects.sprites() : [];
  }

  show(on: boolean): void {
    this.#shown = on;
    // A held prop comes back with the next `draw`.
    if (!on) for (const mount of MOUNTS) this.#hide(this.#held[mount]);
    for (const { build } of this.#standing) build.root.visible = on;
    this.#effects.show(on);
  }

  shown(): boolean {
    return this.#shown;
  }

  /** How many props and items are built. */
  kept(): number {
    return this.#builds.size;
  }

  held(): Record<Mount, string | undefined> {
    const { l, r, head } = this.#held;
    return { l: l?.kind, r: r?.kind, head: head?.kind };
  }

  /** True while any item stands, even one that is shrinking away. */
  standing(): boolean {
    return this.#standing.length > 0;
  }

  /** The keys of the items that are not shrinking away. */
  items(): string[] {
    return this.#standing.filter(({ isLeaving }) => !isLeaving).map(({ key }) => key);
  }

  dispose(): void {
    this.#builds.dispose();
    this.#effects.dispose();
    this.#standing = [];
  }

  #dress(clip: Clip, pose: Pose): void {
    this.#isDressed = true;
    const wanted = rig.propsOf(clip);
    for (const mount of MOUNTS) {
      const name = wanted[mount]?.kind ?? "";
      const kind = this.#options.kinds.has(name) ? name : undefined;
      const held = this.#held[mount];
      if (held?.kind === kind) continue;
      // Shrinks away with the clip that held it.
      if (held && kind === undefined && pose[MOUNT_SHOW[mount]] > SEEN_PROP) continue;
      held?.build.root.removeFromParent();
      delete this.#held[mount];
      if (kind === undefined) continue;
      const build = this.#buildProp(mount, kind);
      this.#options.nodes[MOUNT_NODE[mount]].add(build.root);
      this.#held[mount] = { kind, build };
    }
  }

  #placeItems(clip: Clip): void {
    for (const thing of this.#standing) thing.isLeaving = true;
    clip.items?.forEach((item, index) => {
      const model = this.#options.items.get(item.model);
      if (!model) return;
      const build = this.#buildItem(item.model, index);
      build.root.position.set(item.x - this.#dragX, item.y ?? 0, item.z);
      build.root.rotation.set(0, (item.rot ?? 0) * this.#kit.D2R, 0);
      build.root.scale.setScalar(LEAST_SCALE);
      this.#options.scene.add(build.root);
      // One that is still leaving starts again at its new place.
      this.#standing = this.#standing.filter((thing) => thing.build !== build);
      this.#standing.push({
        key: itemKey(item.model, index),
        build,
        item,
        growth: 0,
        isLeaving: false,
        rest: Object.entries(model.params).map(([name, [, , value]]) => [name, value]),
        params: {},
      });
    });
  }

  #poseItem({ build, item, isLeaving, rest, params }: Standing, tau: number): void {
    const { root, update } = build;
    root.visible = this.#shown;
    root.position.x = item.x - this.#dragX;
    if (isLeaving || !update) return;
    for (const [name, value] of rest) params[name] = value;
    for (const name in item.keys) params[name] = rig.sampleKeys(item.keys[name] ?? [], tau);
    attempt(() => update(tau, params));
  }

  #buildProp(mount: Mount, kind: string): Build {
    return this.#builds.get(`p:${mount}:${kind}`, () => {
      const built = this.#options.kinds.get(kind)?.build(this.#kit) ?? new this.#T.Group();
      const { object, update } = built instanceof this.#T.Object3D ? { object: built } : built;
      // A hand prop is designed for the right hand.
      const sided = new this.#T.Group().add(object);
      if (mount === "l") sided.scale.x = -1;
      return { object: sided, ...(update && { update }) };
    });
  }

  #buildItem(model: string, index: number): Build {
    return this.#builds.get(itemKey(model, index), () => {
      const built = this.#options.items.get(model)?.build(this.#kit) ?? new this.#T.Group();
      if (built instanceof this.#T.Object3D) return { object: built };
      const { object, update } = built;
      return { object, update: (tau, params) => update(params, tau) };
    });
  }

  #evict(): void {
    const inUse = new Set(this.#standing.map(({ build }) => build));
    for (const mount of MOUNTS) {
      const held = this.#held[mount];
      if (held) inUse.add(held.build);
    }
    this.#builds.evict(inUse);
  }

  #holdsAny(): boolean {
    return MOUNTS.some((mount) => this.#held[mount]);
  }

  #hide(held: Held | undefined): void {
    if (held) held.build.root.visible = false;
  }

  /** Writes the scene point of an effect's anchor into `out`. */
  #anchorAt(clip: Clip, at: Effect["at"], out: Vector3): void {
    const { nodes } = this.#options;
    const anchor = typeof at === "string" ? ANCHORS.get(at) : undefined;
    if (typeof at !== "string") out.set(at[0] - this.#dragX, at[1], at[2]);
    else if (anchor) nodes[anchor.node].localToWorld(out.set(...anchor.at));
    else if (at === "hand")
      this.#anchorAt(clip, rig.mainHand(clip) === "l" ? "handL" : "handR", out);
    else out.set(-this.#dragX, 0.03, 0);
  }
}

function itemKey(model: string, index: number): string {
  return `i:${model}:${index}`;
}

/**
 * NAME     registry: every prop and item that a clip can name
 * PURPOSE  Prop sets add their entries; the prop layer looks them up.
 * SCOPE    Exports register, sets and the tables. Registering never throws: a fault becomes a line in
 *          ISSUES, and the first entry of a name stands.
 */
import type { Object3D } from "three";
import type { Kit } from "./kit.ts";

/** A static object, or one with a function that poses it for the current clip time. */
type Built<Update> = Object3D | { object: Object3D; update: Update };

/** Held in a hand or worn on the head. A hand prop is designed for the right hand. */
export interface PropKind {
  readonly mount: "hand" | "head";
  /** Spheres [x, y, z, r] that cover every place the prop reaches. */
  readonly points: readonly (readonly [x: number, y: number, z: number, r: number])[];
  build(kit: Kit): Built<(tau: number) => void>;
}

/** Stands on the floor beside the character. */
export interface PropItem {
  /** The parameters that a clip may key. */
  readonly params: Readonly<Record<string, readonly [min: number, max: number, rest: number]>>;
  /** The size at scale 1. */
  readonly box: readonly [w: number, h: number, d: number];
  build(kit: Kit): Built<(params: Readonly<Record<string, number>>, tau: number) => void>;
}

export interface PropSet {
  readonly kinds?: Readonly<Record<string, PropKind>>;
  readonly items?: Readonly<Record<string, PropItem>>;
}

export type Registered<Entry> = Entry & { readonly set: string };

export const KINDS = new Map<string, Registered<PropKind>>();
export const ITEMS = new Map<string, Registered<PropItem>>();
export const ISSUES: string[] = [];
const names: string[] = [];

/** Returns false if the name is empty or taken. */
export function register(name: string, set: PropSet = {}): boolean {
  if (typeof name !== "string" || name === "" || names.includes(name)) return false;
  names.push(name);
  for (const [kind, entry] of Object.entries(set.kinds ?? {})) {
    if (!add(KINDS, "prop", kind, entry, name)) continue;
    if (entry.mount !== "hand" && entry.mount !== "head")
      ISSUES.push(`${name}: prop "${kind}" mount is 'hand' or 'head'`);
    checkBuild("prop", kind, entry, name);
  }
  for (const [item, entry] of Object.entries(set.items ?? {}))
    if (add(ITEMS, "item", item, entry, name)) checkBuild("item", item, entry, name);
  return true;
}

/** The names of the registered sets, in order. */
export function sets(): string[] {
  return [...names];
}

function add<Entry>(
  table: Map<string, Registered<Entry>>,
  what: string,
  key: string,
  entry: Entry,
  set: string,
): boolean {
  const first = table.get(key);
  if (first) ISSUES.push(`${what} "${key}" is defined twice (${first.set} and ${set})`);
  else table.set(key, Object.freeze({ ...entry, set }));
  return !first;
}

function checkBuild(what: string, key: string, entry: { build: unknown }, set: string): void {
  if (typeof entry.build !== "function") ISSUES.push(`${set}: ${what} "${key}" needs build(K)`);
}

/**
 * NAME     features: imports the wires that are on, and starts them in order
 * PURPOSE  Each wire gets exactly the features that it declares. One that fails costs only itself and those that need it.
 * SCOPE    loadFeatures, for `boot`. wires.ts holds the list and explains how to add to it.
 */
import type { Core } from "./contract.ts";
import type { Startup } from "./startup.ts";

/** The exports of a feature's `wire.ts`. */
export interface WireModule {
  readonly needs?: readonly string[];
  readonly optional?: readonly string[];
  wire(core: Core, features: object): unknown;
}

/** An entry returns null when its feature is off. */
export type WireList = Readonly<Record<string, () => Promise<WireModule> | null>>;

export interface LoadedFeatures {
  /** Calls every wire. Returns the features that started, by name. */
  start(core: Core): object;
}

export async function loadFeatures(list: WireList, fail: Startup["fail"]): Promise<LoadedFeatures> {
  const names = Object.keys(list);
  const off = new Set<string>();
  const modules = await Promise.all(names.map(load));
  const started = new Map<string, unknown>();

  return {
    start(core) {
      for (const [index, name] of names.entries()) {
        const module = modules[index];
        try {
          if (module) started.set(name, module.wire(core, dependenciesOf(name, module)));
        } catch (error) {
          fail(`starting ${name}`, error);
        }
      }
      return Object.fromEntries(started);
    },
  };

  async function load(name: string): Promise<WireModule | null> {
    try {
      const module = (await list[name]?.()) ?? null;
      if (!module) off.add(name);
      return module;
    } catch (error) {
      fail(`loading ${name}`, error);
      return null;
    }
  }

  function dependenciesOf(name: string, { needs = [], optional = [] }: WireModule): object {
    const declared = [...needs, ...optional];
    for (const other of declared) {
      const isEarlier = names.slice(0, names.indexOf(name)).includes(other);
      if (!isEarlier) throw new Error(`${name} needs ${other}, which is not listed before it`);
      if (needs.includes(other) && !started.has(other)) {
        const why = off.has(other) ? "is off" : "did not start";
        throw new Error(`${name} needs ${other}, which ${why}`);
      }
    }
    return Object.fromEntries(declared.map((other) => [other, started.get(other)]));
  }
}

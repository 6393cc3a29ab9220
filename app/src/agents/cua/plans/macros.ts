/**
 * NAME     macros: tasks that the user taught once, kept as their steps
 * PURPOSE  A macro holds labels and no coordinates, so it still works after a window has moved.
 * SCOPE    createMacroStore, over one entry of the vault. Storing and replaying grant no consent.
 * NOTES    A library that cannot be read now is never saved over. One of another form is kept beside the new one.
 */
import { randomUUID } from "node:crypto";
import type { OttervaleVault } from "#main/services/security/vault.ts";
import type { Clock } from "#main/shared/clock.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import {
  isNumber,
  isRecord,
  parseRecord,
  toText,
  type UnknownRecord,
} from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { webAddress } from "../launcher.ts";
import type { PlanStep, StepExpectation } from "./plan-step.ts";

export const MACROS_KEY = "cua.macros";
const KEPT_KEY = "cua.macros.kept";
const MACROS_VERSION = 1;
const MAX_MACROS = 50;
const MAX_STEPS = 12;
const NAME_MAX = 80;
const TEXT_MAX = 2000;
const WAIT_MAX_MS = 5000;

export interface Macro {
  id: string;
  v: typeof MACROS_VERSION;
  name: string;
  task: string;
  /** The app that was in front. */
  app: string;
  createdAt: string;
  steps: PlanStep[];
}

/** `steps`: how many. */
export type MacroRow = Pick<Macro, "id" | "name" | "task" | "app" | "createdAt"> & {
  steps: number;
};

type Saved = { ok: true } | { ok: false; reason: string };

export interface MacroStore {
  readonly add: (
    macro: Pick<Macro, "task" | "app"> & { name: string; steps: unknown },
  ) => { ok: true; id: string } | { ok: false; reason: string };
  readonly list: () => MacroRow[];
  /** The steps are checked again. */
  readonly get: (id: string) => Macro | null;
  readonly delete: (id: string) => Saved;
}

export function createMacroStore(
  vault: Pick<OttervaleVault, "get" | "put">,
  clock: Pick<Clock, "now">,
): MacroStore {
  /** `reason`: why the library cannot be read now. */
  function load(): { macros: Macro[]; foreign?: string } | { reason: string } {
    const entry = vault.get(MACROS_KEY);
    if (!entry.ok) return entry.reason === "not-found" ? { macros: [] } : { reason: entry.reason };
    const library = parseRecord(entry.value);
    const isOurs = library?.["v"] === MACROS_VERSION && Array.isArray(library["macros"]);
    return isOurs
      ? { macros: [library["macros"]].flat().flatMap(readMacro) }
      : { macros: [], foreign: entry.value };
  }

  function save(macros: readonly Macro[]): Saved {
    const library = { v: MACROS_VERSION, macros: macros.slice(0, MAX_MACROS) };
    const saved = vault.put(MACROS_KEY, JSON.stringify(library));
    return saved.ok ? { ok: true } : { ok: false, reason: saved.reason || "save-failed" };
  }

  const readable = (): Macro[] => {
    const library = load();
    return "macros" in library ? library.macros : [];
  };

  return {
    add({ name, task, app, steps: given }) {
      const steps = sanitizeSteps(given);
      if (steps.length === 0) return { ok: false, reason: "empty-steps" };
      const library = load();
      if ("reason" in library) return { ok: false, reason: library.reason };
      if (library.macros.length >= MAX_MACROS) return { ok: false, reason: "max-macros" };
      if (library.foreign !== undefined) {
        const kept = vault.put(KEPT_KEY, library.foreign);
        if (!kept.ok) return { ok: false, reason: kept.reason };
      }
      const macro: Macro = {
        id: randomUUID(),
        v: MACROS_VERSION,
        name: cutText(name.trim() || "Macro", NAME_MAX),
        task: cutText(task, TASK_MAX_LENGTH),
        app,
        createdAt: new Date(clock.now()).toISOString(),
        steps,
      };
      const saved = save([...library.macros, macro]);
      return saved.ok ? { ok: true, id: macro.id } : saved;
    },
    list: () =>
      readable().map(({ id, name, task, app, createdAt, steps }) => ({
        id,
        name,
        task,
        app,
        createdAt,
        steps: steps.length,
      })),
    get: (id) => readable().find((macro) => macro.id === id) ?? null,
    delete(id) {
      const library = load();
      if ("reason" in library) return { ok: false, reason: library.reason };
      const left = library.macros.filter((macro) => macro.id !== id);
      return left.length < library.macros.length ? save(left) : { ok: false, reason: "not-found" };
    },
  };
}

function readMacro(value: unknown): Macro[] {
  if (!isRecord(value) || typeof value["id"] !== "string") return [];
  const { id, name, task, app, createdAt, steps } = value;
  return [
    {
      id,
      v: MACROS_VERSION,
      name: toText(name),
      task: toText(task),
      app: toText(app),
      createdAt: toText(createdAt),
      steps: sanitizeSteps(steps),
    },
  ];
}

/** Drops everything that a plan could not hold. */
export function sanitizeSteps(steps: unknown): PlanStep[] {
  return (Array.isArray(steps) ? steps : []).flatMap(readStep).slice(0, MAX_STEPS);
}

function readStep(step: unknown): PlanStep[] {
  if (!isRecord(step)) return [];
  const { verb, target, targetRole, expect, text, keys, direction, ms, url } = step;
  switch (verb) {
    case "click": {
      if (typeof target !== "string" || !target.trim()) return [];
      return [
        {
          verb,
          target,
          ...(typeof targetRole === "string" && { targetRole }),
          ...(isRecord(expect) && { expect: readExpectation(expect) }),
        },
      ];
    }
    case "type":
      if (typeof text !== "string") return [];
      return [
        { verb, text: cutText(text, TEXT_MAX), ...(typeof target === "string" && { target }) },
      ];
    case "press":
      return typeof keys === "string" && keys ? [{ verb, keys }] : [];
    case "scroll":
      return [{ verb, direction: direction === "up" ? "up" : "down" }];
    case "wait":
      return [
        { verb, ms: clamp(Math.trunc(isNumber(Number(ms)) ? Number(ms) : 0), 0, WAIT_MAX_MS) },
      ];
    case "open_url": {
      const address = webAddress(toText(url), ["https:"]);
      return address ? [{ verb, url: address }] : [];
    }
    default:
      return [];
  }
}

const readExpectation = ({ appears, disappears }: UnknownRecord): StepExpectation => ({
  ...(typeof appears === "string" && { appears }),
  ...(typeof disappears === "string" && { disappears }),
});

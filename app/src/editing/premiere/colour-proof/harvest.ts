/**
 * NAME     harvest: the colour effect as Premiere Pro itself writes it
 * PURPOSE  An edit carries this effect with its own LUT's path in the place of the check's. Nothing is guessed.
 * SCOPE    harvest, fill and roundTrip. Pure: the export is scanned as text.
 */
import { basename } from "node:path";
import { isRecord } from "#main/shared/values.ts";
import { pathForms } from "./check-files.ts";

export const SLOT = "{{OTTERVALE_LUT}}";
const MAX_FILTER_BYTES = 65_536;

export interface KeptEffect {
  v: 1;
  /** The `filter` element, with the slot where the LUT's path stood. */
  filter: string;
  /** How Premiere Pro wrote the path. */
  slot: string;
  /** `round-trip`: its import kept the effect. */
  proof: "harvested" | "round-trip";
  version: string | null;
}

/** Why a version carries no colour, in the words that are said. */
export const HELD_SAID = {
  "no-lumetri": "the check clip came back without a Lumetri Color effect",
  "lut-inside":
    "Premiere Pro keeps the LUT inside its effect, so Ottervale can't point it at a new one",
  "name-only": "Premiere Pro keeps only the LUT's name, not where it is",
  "too-large": "Premiere Pro's effect was too large to carry",
  "dropped-on-import": "Premiere Pro's import dropped the effect",
} as const;
export type HeldReason = keyof typeof HELD_SAID;

export type Harvest = { ok: true; entry: KeptEffect } | { ok: false; why: HeldReason };

export function lumetriFilters(text: string): string[] {
  const found: string[] = [];
  const opening = /<filter(?:\s[^>]*)?>/g;
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const end = text.indexOf("</filter>", opening.lastIndex);
    if (end < 0) break;
    const filter = text.slice(match.index, end + "</filter>".length);
    const name = /<effect(?:\s[^>]*)?>\s*<name>([^<]*)<\/name>/.exec(filter)?.[1] ?? "";
    if (/lumetri/i.test(name)) found.push(filter);
    opening.lastIndex = end;
  }
  return found;
}

/** From the export of the sequence on whose clip the user has set the check's LUT. */
export function harvest(text: string, cube: string, { version }: { version?: unknown }): Harvest {
  const filters = lumetriFilters(text);
  if (filters.length === 0) return { ok: false, why: "no-lumetri" };
  for (const filter of filters) {
    for (const [slot, form] of pathForms) {
      const parts = filter.split(form(cube));
      if (parts.length !== 2) continue;
      const kept = parts.join(SLOT).trim();
      if (Buffer.byteLength(kept) > MAX_FILTER_BYTES) return { ok: false, why: "too-large" };
      if (/<[!?]/.test(kept)) continue;
      const entry: KeptEffect = {
        v: 1,
        filter: kept,
        slot: String(slot),
        proof: "harvested",
        version: typeof version === "string" ? version : null,
      };
      return { ok: true, entry };
    }
  }
  const name = pathForms.get("path")?.(basename(cube)) ?? "";
  const isNamed = filters.some((filter) => filter.includes(name));
  return { ok: false, why: isNamed ? "name-only" : "lut-inside" };
}

/** With the path of another LUT. A path may hold "$&", so it is never a replacement pattern. */
export function fill({ filter, slot }: KeptEffect, file: string): string | null {
  const form = pathForms.get(slot);
  return form ? filter.split(SLOT).join(form(file)) : null;
}

/** Whether the import of a filled effect kept it, by the export of that sequence. */
export function roundTrip(
  text: string,
  entry: unknown,
  cube: string,
): Harvest | { ok: false; why: "no-entry" } {
  const kept = isRecord(entry) ? readEntry(entry) : null;
  if (!kept) return { ok: false, why: "no-entry" };
  const path = pathForms.get(kept.slot)?.(cube);
  const isKept = path !== undefined && lumetriFilters(text).some((filter) => filter.includes(path));
  if (!isKept) return { ok: false, why: "dropped-on-import" };
  return { ok: true, entry: { ...kept, proof: "round-trip" } };
}

export function readEntry(given: unknown): KeptEffect | null {
  const { filter, slot, proof, version } = isRecord(given) ? given : {};
  if (typeof filter !== "string" || typeof slot !== "string") return null;
  return {
    v: 1,
    filter,
    slot,
    proof: proof === "round-trip" ? proof : "harvested",
    version: typeof version === "string" ? version : null,
  };
}

/**
 * NAME     galleries: looks to choose from, each drawn on a still of the recording
 */
import { isRecord, valueAt } from "#page/lib/common/records.ts";
import { EditStudioPreview, type CardCaption } from "../preview-card.ts";
import type { CaptionLayer } from "../preview-layers.ts";
import type { Section, Spec, StudioContext } from "../sections/contract.ts";
import { heldWhy } from "./rows.ts";
import type { Gallery, ViewTile } from "./types.ts";
import { isSame, isText } from "./values.ts";

const GALLERIES: ReadonlyMap<string, { label: string; draws: "caption" | "tint" }> = new Map([
  ["captions", { label: "Caption looks", draws: "caption" }],
  ["colour", { label: "Film looks", draws: "tint" }],
]);

type PlainTile = Omit<ViewTile, "caption" | "tint" | "image" | "filter" | "sub">;

export function tilesOf(section: Section, spec: Spec, ctx: StudioContext): PlainTile[] {
  return (section.gallery?.(spec, ctx) ?? []).flatMap((tile) => {
    const path = tile.path ?? section.galleryPath;
    if (!isText(tile.label) || !path) return [];
    return [
      {
        key: `tile.${section.id}.${tile.id}`,
        id: tile.id,
        label: tile.label,
        path,
        value: tile.value ?? null,
        selected: tile.selected ?? isSame(valueAt(spec, path), tile.value),
        held: tile.held ? { why: heldWhy(tile.held.why) } : null,
        disabled: tile.held !== undefined,
        isNew: tile.isNew === true,
      },
    ];
  });
}

/** With `madeWhy`, every tile is held for that reason. */
export function galleryOf(
  section: Section,
  spec: Spec,
  ctx: StudioContext,
  image: string | null,
  madeWhy?: string,
): Gallery | null {
  const kind = GALLERIES.get(section.id);
  const given = tilesOf(section, spec, ctx);
  if (!kind || given.length === 0) return null;
  const tiles = madeWhy
    ? given.map((tile) => ({ ...tile, held: { why: madeWhy }, disabled: true }))
    : given;

  const reasons = tiles.flatMap(({ held }) => held?.why ?? []);
  const shared = reasons.length > 1 && new Set(reasons).size === 1 ? (reasons[0] ?? null) : null;
  return {
    key: `gallery.${section.id}`,
    label: kind.label,
    why: shared,
    whyId: shared ? `gallery-${section.id}-why` : null,
    tiles: tiles.map((tile) => {
      const tint = kind.draws === "tint" ? tintOf(tile.value) : null;
      return {
        ...tile,
        caption: kind.draws === "caption" ? captionOf(section, spec, ctx, tile) : null,
        tint,
        image,
        filter: (tint && EditStudioPreview.TINTS.get(tint)) ?? null,
        sub: tile.held && (shared ? "Held" : `Held: ${tile.held.why}`),
      };
    }),
  };
}

const tintOf = (value: unknown): string | null =>
  typeof value === "string" && /^[a-z][a-z-]{0,30}$/.test(value) ? value : null;

/** The caption as it would be with this tile chosen. */
function captionOf(
  section: Section,
  spec: Spec,
  ctx: StudioContext,
  { path, value }: PlainTile,
): CardCaption | null {
  const chosen = withValue(spec, path.split("."), value);
  const layer = section.preview?.(chosen, ctx).find((it) => it.kind === "caption");
  return layer?.kind === "caption" ? captionDraw(layer, spec, ctx) : null;
}

function withValue(record: object, [key = "", ...rest]: readonly string[], value: unknown): object {
  const old: unknown = Reflect.get(record, key);
  return {
    ...record,
    [key]: rest.length > 0 ? withValue(isRecord(old) ? old : {}, rest, value) : value,
  };
}

/** Nothing moves in a tile. */
export function captionDraw(
  layer: CaptionLayer,
  spec: Spec,
  ctx: StudioContext,
): CardCaption | null {
  const still = { ...layer, still: true };
  return EditStudioPreview.card({ layers: [still], spec, ctx, stills: false }).caption;
}

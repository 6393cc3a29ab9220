/**
 * NAME     made-edit: opens a delivered edit in the Studio's own editor
 * PURPOSE  The page gets the edit's timeline, and an address for each file that it may play.
 * NOTES    Slow reads never hold the window up. An opening that was overtaken drops what it made.
 */
import { attempt } from "#main/shared/errors.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import type { MadeEditView } from "#page/lib/edit-studio/studio-state.ts";
import { isPicture } from "../brand-kit/index.ts";
import type { LogoImage } from "../logo-image.ts";
import { isMediaAddress } from "../media.ts";
import { dropBed, startBed } from "./bed-preview.ts";
import { kitLogo, logoEntry, playablePath } from "./media-rights.ts";
import { stateOf } from "./state.ts";
import {
  type Answer,
  CLOSED,
  type LastChange,
  type MadeEdit,
  type MadeSeed,
  type OpenEdit,
  refused,
  type Refusal,
  type Studio,
  type StudioLane,
} from "./types.ts";
import { NOT_IN_EDITOR, onMade, refreshHistory } from "./versions.ts";
import { forWindow } from "./window-spec.ts";

const MAX_LOGO_SIDE = 16_384;

type Timeline = Extract<Awaited<ReturnType<StudioLane["editorTimeline"]>>, { ok: true }>;

/** Forgets what the edit before this one played. The card of a plan that was being changed comes back. */
export function forgetOpen(studio: Studio): void {
  const { open, deps } = studio;
  if (open?.made) dropBed(studio, open.made);
  else if (open) {
    if (open.seq > 0) studio.left = open;
    deps.lane.bringBack(open.runId);
  }
  attempt(() => deps.media.clear());
}

/**
 * Opens an edit that the user asked to see, or that was just delivered. The one that is shown already stays:
 * a change, an export or an Undo may be under way in it.
 */
export async function showMade(studio: Studio, runId: string): Promise<Answer> {
  const { open, deps } = studio;
  const isLast = open?.generation === studio.generation; // another opening drops what this one plays
  const isShown = isLast && open?.runId === runId && open.made?.edit;
  const seed = isShown ? attempt(() => deps.lane.studioEditorSeed(runId)) : null;
  if (!seed?.ok || !open?.made) return openMade(studio, runId);
  open.made.finalCut = finalCutOf(seed);
  await refreshHistory(studio, open);
  return studio.open ? stateOf(studio, studio.open) : CLOSED;
}

export async function openMade(
  studio: Studio,
  runId: string,
  { local = false }: { local?: boolean } = {},
): Promise<Answer> {
  const { deps } = studio;
  const { lane, clock } = deps;
  const seed = attempt(() => lane.studioEditorSeed(runId));
  if (!seed?.ok) return seed ? refused(seed.why) : NOT_IN_EDITOR;
  deps.exporter.dismiss(); // a running export goes on
  const generation = (studio.generation += 1);
  const isCurrent = () => studio.generation === generation;
  forgetOpen(studio);

  const timeline = await lane.editorTimeline(runId, { local }).catch(() => null);
  if (!isCurrent()) return CLOSED;
  const ctx = await deps.context.build(seed);
  if (!isCurrent()) return CLOSED;
  const read = timeline?.ok ? timeline : null;
  const renderSpec = read ? renderSpecOf(read.spec) : null;
  const logoFile = renderSpec && (await kitLogo(deps, renderSpec));
  const urls = renderSpec ? await mintFor(studio, seed, { renderSpec, isCurrent }) : new Map();
  if (!urls || !isCurrent()) return CLOSED;

  const made: MadeEdit = {
    seed,
    edit:
      read &&
      renderSpec &&
      viewOf(read, { id: idOf(studio, runId), renderSpec, urls, hasLogo: logoFile !== null }),
    renderSpec,
    editWhy: read && renderSpec ? null : timeline && !timeline.ok ? timeline.error : "unavailable",
    readAt: clock.now(),
    finalCut: finalCutOf(seed),
    opening: false,
    logo: logoFile ? readLogo(studio, logoFile) : null,
    history: null,
    bed: { state: "none" },
    bedFile: null,
    bedWork: null,
    change: lastChange(studio, runId),
  };
  const edit = openEdit(studio, { seed, ctx, made });
  startBed(studio, made);
  await refreshHistory(studio, edit);
  return studio.open === edit ? stateOf(studio, edit) : CLOSED;
}

function finalCutOf(seed: MadeSeed): MadeEdit["finalCut"] {
  const { finalCutReady, inFinalCut, finalCutFailed } = seed;
  return { ready: finalCutReady, done: inFinalCut, ...(finalCutFailed && { failed: true }) };
}

/** Puts the edit in the place of the one before. */
export function openEdit(
  studio: Studio,
  { seed, ctx, made }: Pick<OpenEdit, "seed" | "ctx" | "made">,
): OpenEdit {
  const { preset } = seed.spec;
  const edit: OpenEdit = {
    seed,
    runId: seed.runId,
    generation: studio.generation,
    spec: seed.spec,
    ctx,
    seq: 0,
    pricing: false,
    picking: false,
    picks: {
      music: made ? null : seed.song,
      cameras: made ? [] : seed.cameras,
      reference: made ? null : seed.reference,
      broll: made ? [] : seed.folders,
      subtitles: made ? null : seed.subtitles,
    },
    preset: preset ? { id: preset } : null,
    price: { state: "none", line: null, why: null },
    stills: studio.deps.stills.forSeed(seed).catch(() => refused("unread")),
    made,
  };
  studio.open = edit;
  return edit;
}

/** Null for a spec that holds no media: nothing of it could be played or exported. */
function renderSpecOf(given: UnknownRecord): RenderSpecWire | null {
  const media = Array.isArray(given["media"]) ? given["media"] : null;
  const isWhole = media?.every(
    (entry) =>
      isRecord(entry) && ["id", "file", "kind"].every((key) => typeof entry[key] === "string"),
  );
  // The exporter's own reader checks every field.
  return isWhole && isRecord(given["output"]) ? (given as unknown as RenderSpecWire) : null;
}

/** Returns the address of each media id that plays, or null when the edit closed meanwhile. */
async function mintFor(
  { deps: { media } }: Studio,
  seed: MadeSeed,
  { renderSpec, isCurrent }: { renderSpec: RenderSpecWire; isCurrent: () => boolean },
): Promise<Map<string, string> | null> {
  const urls = new Map<string, string>();
  const seen = new Set<string>();
  for (const { id, kind, file } of renderSpec.media) {
    if (seen.has(id)) continue;
    seen.add(id);
    if (kind !== "video" && kind !== "audio") continue;
    const path = await playablePath(seed, file);
    const url = path && isCurrent() ? await media.mint(path) : null;
    if (isMediaAddress(url)) urls.set(id, url);
    if (isCurrent()) continue;
    for (const made of urls.values()) media.drop(made);
    return null;
  }
  return urls;
}

function lastChange({ changes }: Studio, runId: string): LastChange {
  const last = changes.get(runId) ?? { asking: false, asked: false, runId: null };
  changes.set(runId, last);
  return last;
}

/** All versions of an edit are made by one job. */
function idOf({ deps, accounts }: Studio, runId: string): string {
  return `${accounts}:${toText(deps.lane.status(runId)?.["jobId"]) || runId}`;
}

function viewOf(
  { revision, project, held, handles, handlesOmitted }: Timeline,
  shown: {
    id: string;
    renderSpec: RenderSpecWire;
    urls: ReadonlyMap<string, string>;
    hasLogo: boolean;
  },
): MadeEditView {
  const { id, renderSpec, urls, hasLogo } = shown;
  const isGone = !hasLogo && isPicture(logoEntry(renderSpec)?.file);
  return {
    id,
    revision,
    project,
    spec: forWindow(renderSpec, urls),
    held,
    handles,
    handlesOmitted,
    ...(hasLogo && { logo: { has: true } }),
    ...(isGone && { logo: { gone: true } }),
  };
}

async function readLogo({ deps }: Studio, file: string): Promise<LogoImage | null> {
  const logo = await deps.logoImage(file).catch(() => null);
  const isSide = (side: number) => Number.isInteger(side) && side >= 1 && side <= MAX_LOGO_SIDE;
  return logo && isSide(logo.width) && isSide(logo.height) ? logo : null;
}

export async function logo(
  studio: Studio,
): Promise<{ ok: true; url: string; width: number; height: number } | Refusal> {
  return onMade(studio, async (edit, made) => {
    if (!made.logo) return refused("none");
    const read = await made.logo;
    if (studio.open !== edit) return CLOSED;
    if (!read) return refused("unread");
    const { dataUrl, width, height } = read;
    return { ok: true as const, url: dataUrl, width, height };
  });
}

/** Answers once the preview is ready, or can't be made. */
export async function bed(studio: Studio): Promise<Answer> {
  return onMade(studio, async (edit, made): Promise<Answer> => {
    await made.bedWork;
    return studio.open === edit ? stateOf(studio, edit) : CLOSED;
  });
}

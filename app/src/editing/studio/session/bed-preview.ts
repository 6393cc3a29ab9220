/**
 * NAME     bed-preview: lets the editor play a movie's bed of music loops before the movie is made
 * PURPOSE  The exporter renders the bed alone, so that the preview sounds as the movie will.
 * SCOPE    startBed, dropBed
 * NOTES    The edit can close at every step. What was written or given an address by then is removed.
 */
import { randomBytes } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { checkedSpec } from "./media-rights.ts";
import type { MadeEdit, Studio } from "./types.ts";

const log = createLog("studio");

export function startBed(studio: Studio, made: MadeEdit): void {
  const { renderSpec } = made;
  const { music } = renderSpec ?? {};
  if (!renderSpec || !music || !("pieces" in music)) return;
  const folder = attempt(() => studio.deps.bed.folder());
  if (!folder) {
    made.bed = { state: "unavailable" };
    return;
  }
  made.bed = { state: "making" };
  const file = join(folder, `bed-${randomBytes(12).toString("hex")}.m4a`);
  const work = studio.lastBed
    .then(() => makeBed(studio, made, { renderSpec, file }))
    .catch(async (error: unknown) => {
      log.warn("the music's preview was not made:", error);
      await rm(file, { force: true }).catch(() => undefined);
      if (made.bed.state === "making") made.bed = { state: "unavailable" };
    });
  made.bedWork = work;
  studio.lastBed = work;
}

async function makeBed(
  { deps }: Studio,
  made: MadeEdit,
  { renderSpec, file }: { renderSpec: RenderSpecWire; file: string },
): Promise<void> {
  const isWanted = () => made.bed.state === "making";
  const giveUp = async (state: "unavailable" | "gone") => {
    await rm(file, { force: true });
    if (isWanted()) made.bed = { state };
  };

  if (!isWanted()) return;
  const { spec, reals, missing } = await checkedSpec(deps, made.seed, renderSpec);
  if (!isWanted()) return;
  const loops = spec.media.filter(({ kind }) => kind === "loop");
  if (loops.length === 0 || !loops.every((loop) => reals.has(loop.file)))
    return giveUp(missing === "loop" ? "gone" : "unavailable");
  const rendered = await deps.bed.renderBed(spec, file);
  if (!rendered.ok || rendered.file !== file || !isWanted()) return giveUp("unavailable");
  const url = await deps.media.mint(file);
  if (url && isWanted()) {
    made.bed = { state: "ready", url };
    made.bedFile = file;
    return;
  }
  if (url) deps.media.drop(url);
  return giveUp("unavailable");
}

/** When another edit opens, and when the window closes. */
export function dropBed({ deps }: Studio, made: MadeEdit): void {
  const { bed, bedFile } = made;
  made.bed = { state: "none" };
  made.bedFile = null;
  if (bed.state === "making") attempt(() => deps.bed.cancelBed());
  if (bed.state === "ready") attempt(() => deps.media.drop(bed.url));
  if (bedFile) rm(bedFile, { force: true }).catch(() => undefined);
}

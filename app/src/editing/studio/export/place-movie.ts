/**
 * NAME     place-movie: puts a finished movie and its captions where the user chose
 * PURPOSE  An old movie is replaced only by a whole one. A file that the user wasn't asked about is never replaced.
 * SCOPE    placeFor, before the movie is made, and placeMovie, after.
 */
import { randomBytes } from "node:crypto";
import { existsSync, statSync } from "node:fs";
import { open, rm } from "node:fs/promises";
import { join, parse } from "node:path";
import { srtPathFor } from "#main/editing/render/srt.ts";
import { readFileId } from "#main/platform/file-identity.ts";
import { errorCode } from "#main/shared/errors.ts";
import { replaceFile } from "#main/shared/files.ts";
import { workName } from "./work-files.ts";

const fs = { statSync, lstatSync: statSync };
const LAST_NUMBER = 999;

const CONTAINERS: ReadonlyMap<string, "mp4" | "mov"> = new Map([
  [".mp4", "mp4"],
  [".mov", "mov"],
]);

export interface Place {
  /** The movie's full path once it is whole. */
  file: string;
  /** The user agreed to replace the movie that is there. */
  replaces: boolean;
  container: "mp4" | "mov";
  withCaptions: boolean;
  /** Where the movie is made, in the same folder. */
  work: string;
}

/** `chosen` comes from the save panel, which asks before it returns an existing file's name. */
export function placeFor(
  chosen: string,
  { reads, withCaptions }: { reads: readonly string[]; withCaptions: boolean },
): Place {
  const known = CONTAINERS.get(parse(chosen).ext.toLowerCase());
  const file = known ? chosen : `${chosen}.mp4`;
  const isThere = existsSync(file);
  const wasAsked = known !== undefined && isThere;
  const hidesCaptions = withCaptions && !wasAsked && existsSync(srtPathFor(file));
  const mustMove = (isThere && !wasAsked) || hidesCaptions || isOneOf(file, reads);
  const { dir, ext } = parse(file);
  return {
    file: mustMove ? freeName(file, withCaptions) : file,
    replaces: wasAsked && !mustMove,
    container: known ?? "mp4",
    withCaptions,
    work: join(dir, `${workName()}${ext}`),
  };
}

/** Also when one of them is a link to the other, or is written in another way. */
function isOneOf(file: string, others: readonly string[]): boolean {
  const id = readFileId(fs, file);
  return (
    id !== null &&
    others.some((other) => {
      const known = readFileId(fs, other);
      return known?.dev === id.dev && known.ino === id.ino;
    })
  );
}

function freeName(file: string, withCaptions: boolean): string {
  const { dir, name, ext } = parse(file);
  for (let number = 2; number <= LAST_NUMBER; number++) {
    const free = join(dir, `${name} ${number}${ext}`);
    if (!existsSync(free) && !(withCaptions && existsSync(srtPathFor(free)))) return free;
  }
  return join(dir, `${name} ${randomBytes(4).toString("hex")}${ext}`);
}

export interface Placed {
  file: string;
  hasCaptions: boolean;
}

/** Moves the movie from its working name. Throws when it can't, and then leaves nothing new behind. */
export async function placeMovie(place: Place, captions: string | null): Promise<Placed> {
  const replaces = place.replaces && (await isDone(replaceFile(place.work, place.file)));
  // Windows doesn't replace a movie that is open in a player. The new one then takes a free name.
  const file = replaces ? place.file : await claim(place);
  const target = srtPathFor(file);
  if (!replaces) {
    try {
      await replaceFile(place.work, file);
    } catch (error) {
      await removeAll([file, ...(place.withCaptions ? [target] : [])]);
      throw error;
    }
  }
  const hasCaptions = captions !== null && (await isDone(replaceFile(captions, target)));
  if (!hasCaptions && place.withCaptions && !replaces) await removeAll([target]);
  return { file, hasCaptions };
}

const isDone = (step: Promise<void>): Promise<boolean> =>
  step.then(
    () => true,
    () => false,
  );

/** Creates the names empty, so that nothing else takes them. A name that was taken meanwhile gives way to a free one. */
async function claim({ file, withCaptions }: Place): Promise<string> {
  for (let name = file; ; name = freeName(file, withCaptions)) {
    if (!(await create(name))) continue;
    try {
      if (!withCaptions || (await create(srtPathFor(name)))) return name;
    } catch (error) {
      await removeAll([name]);
      throw error;
    }
    await removeAll([name]);
  }
}

async function create(file: string): Promise<boolean> {
  try {
    await (await open(file, "wx", 0o644)).close();
    return true;
  } catch (error) {
    if (errorCode(error) === "EEXIST") return false;
    throw error;
  }
}

async function removeAll(files: readonly string[]): Promise<void> {
  await Promise.allSettled(files.map((file) => rm(file, { force: true })));
}

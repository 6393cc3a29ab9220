/**
 * NAME     verify-project: judges a project in Final Cut against the edit that it was made from
 * PURPOSE  The frame duration must be exactly equal, and the length within one frame.
 * SCOPE    findProject, verifyProject, highestRevision. All are pure.
 */
import {
  type Expectation,
  expectedDuration,
  expectedFrameDuration,
  framesApart,
  type Rational,
  rationalText,
  sameRational,
  withinFrames,
} from "../media-time.ts";
import { acceptedName, isLibrary } from "./names.ts";
import type {
  FinalCutInventory,
  InventoryEvent,
  InventoryLibrary,
  InventoryProject,
} from "./parse-inventory.ts";

export interface ProjectPlace {
  /** A name, or the path of the library's package. */
  library: string;
  event: string;
  project: string;
}

/** Times as "num/den". */
export interface ProjectEvidence {
  frameDuration: string | null;
  duration: string | null;
  expectedFrameDuration: string | null;
  expectedDuration: string | null;
  framesApart: number | null;
}
export type ProjectDoubt =
  | "no-expected-rate"
  | "frame-duration-unread"
  | "no-expected-duration"
  | "duration-unread"
  | "sequence-empty";
export type ProjectMismatch = "frame-duration-mismatch" | "duration-mismatch";
export type ProjectVerdict = { evidence: ProjectEvidence } & (
  | { status: "verified"; why: null }
  | { status: "unverified"; why: ProjectDoubt }
  | { status: "failed"; why: ProjectMismatch }
);

/** Of several projects with that name, the one that is as expected, or else the first. */
export function findProject(
  inventory: FinalCutInventory,
  place: ProjectPlace,
  expect?: Expectation,
): { library: InventoryLibrary; event: InventoryEvent; project: InventoryProject } | null {
  const wanted = acceptedName(place.project);
  if (!wanted) return null;
  const named = eventsNamed(inventory, place).flatMap(({ library, event }) =>
    event.projects
      .filter(({ name }) => name === wanted)
      .map((project) => ({ library, event, project })),
  );
  const isExpected = ({ project }: { project: InventoryProject }) =>
    expect !== undefined && verifyProject(project, expect).status === "verified";
  return named.find(isExpected) ?? named[0] ?? null;
}

/** Final Cut makes a project first and fills its sequence afterwards, so an empty one has not failed. */
export function verifyProject(
  project: Pick<InventoryProject, "frameDuration" | "duration"> | null,
  expect: Expectation,
): ProjectVerdict {
  const frame = expectedFrameDuration(expect);
  const length = expectedDuration(expect, frame);
  const evidence: ProjectEvidence = {
    frameDuration: textOf(project?.frameDuration),
    duration: textOf(project?.duration),
    expectedFrameDuration: textOf(frame),
    expectedDuration: textOf(length),
    framesApart: null,
  };
  const doubt = (why: ProjectDoubt) => ({ status: "unverified" as const, why, evidence });
  const failed = (why: ProjectMismatch) => ({ status: "failed" as const, why, evidence });

  if (!frame) return doubt("no-expected-rate");
  if (!project?.frameDuration) return doubt("frame-duration-unread");
  if (!sameRational(project.frameDuration, frame)) return failed("frame-duration-mismatch");
  if (!length) return doubt("no-expected-duration");
  if (!project.duration) return doubt("duration-unread");
  evidence.framesApart = framesApart(project.duration, length, frame);
  if (withinFrames(project.duration, length, frame))
    return { status: "verified", why: null, evidence };
  return project.duration.num === 0 ? doubt("sequence-empty") : failed("duration-mismatch");
}

/** The highest number among the projects "<clip> (Ottervale r<number>)". 0 when there is none, null when unknown. */
export function highestRevision(
  inventory: FinalCutInventory,
  { clip, ...place }: { library: string; event: string; clip: string },
): number | null {
  const name = acceptedName(clip);
  if (!inventory.ok || !name || !acceptedName(place.event)) return null;
  const start = `${name} (Ottervale r`;
  const numbers = eventsNamed(inventory, place)
    .flatMap(({ event }) => event.projects)
    .filter((project) => project.name.startsWith(start))
    .map((project) => Number(/^([1-9]\d{0,5})\)$/.exec(project.name.slice(start.length))?.[1]));
  return Math.max(0, ...numbers.filter((number) => number > 0));
}

function eventsNamed(
  inventory: FinalCutInventory,
  place: { library: string; event: string },
): { library: InventoryLibrary; event: InventoryEvent }[] {
  const name = acceptedName(place.event);
  if (!inventory.ok || !name || !place.library) return [];
  return inventory.libraries
    .filter((library) => isLibrary(library, place.library))
    .flatMap((library) => library.events.map((event) => ({ library, event })))
    .filter(({ event }) => event.name === name);
}

function textOf(time: Rational | null | undefined): string | null {
  return time ? rationalText(time) : null;
}

/**
 * NAME     scratch-library: takes check projects into Final Cut's Scratch library, and reads them back
 * NOTES    What is imported lies apart from the exports, so that no import is taken for an export.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, isAbsolute, join, normalize } from "node:path";
import { unpackFact } from "#main/editing/readback/index.ts";
import { checkFcpxml } from "../check-fcpxml.ts";
import { importFcpxml } from "../import-fcpxml/index.ts";
import type { Expectation } from "../media-time.ts";
import { CHECK_CUBE, escapeAttribute, isScratchLibrary, SCRATCH_EVENT } from "./check-projects.ts";
import { type PendingCard, type ProofContext, type Refused, refused, type Via } from "./context.ts";
import { checkCube } from "./read-back/index.ts";

const IMPORTS_DIR = "Imported";
const MAX_NAME = 120;

/** Where exports are expected. Null for a folder inside a library, where nothing is ever written. */
export function proofFolder({ proofDir }: ProofContext): string | null {
  const folder = normalize(proofDir());
  const isInside = folder.split("/").some((part) => /\.fcpbundle$/i.test(part));
  return isAbsolute(folder) && !isInside ? folder : null;
}

export async function openProofFolder(proof: ProofContext): Promise<string | null> {
  const folder = proofFolder(proof);
  if (folder) await mkdir(folder, { recursive: true });
  return folder;
}

/** Writes the LUT that the user is asked to choose. */
export function writeCheckCube(folder: string): Promise<void> {
  return writeFile(join(folder, CHECK_CUBE), checkCube(), { mode: 0o600 });
}

export interface ScratchProject {
  xml: string;
  project: string;
  /** What the imported project must show. */
  expect: Expectation;
}

export async function importScratch(
  { clock, tools, scratchLibrary }: ProofContext,
  { finalCut, folder, via }: Pick<PendingCard, "finalCut"> & { folder: string; via: Via },
  { xml, project, expect }: ScratchProject,
): Promise<{ ok: true } | Refused> {
  const library = scratchLibrary();
  if (!isScratchLibrary(library)) return refused("not-scratch-library");
  const jobDir = join(folder, IMPORTS_DIR);
  await mkdir(jobDir, { recursive: true });
  await mkdir(dirname(library), { recursive: true });
  const file = join(jobDir, `${fileNameOf(project)}.fcpxml`);
  await writeFile(file, xml, { mode: 0o600 });

  const { appPath, bundleId } = finalCut;
  const verdict = await checkFcpxml(file, { ...tools, appPath });
  if (!verdict.ok) return refused("dtd");
  const place = { library, event: SCRATCH_EVENT, project };
  const imported = await importFcpxml(
    { file, jobDir, verdict, approval: { via }, ...place, expect, bundleId },
    { ...tools, clock },
  ).catch(() => null);
  const isIn = imported?.status === "verified" || imported?.status === "unverified";
  return isIn ? { ok: true } : refused(`import-${imported?.why ?? "failed"}`);
}

function fileNameOf(project: string): string {
  const name = project.replace(/[^\p{L}\p{N} ().,_'-]+/gu, " ").trim();
  return name.slice(0, MAX_NAME);
}

/** The text of the user's export, with that project alone. */
export async function readExported(
  { read }: ProofContext,
  { project, folder }: { project: string; folder: string },
): Promise<{ ok: true; text: string } | Refused> {
  const request = { project, dir: folder, library: SCRATCH_EVENT };
  const outcome = await read(request).catch(() => null);
  if (!outcome?.ok || !outcome.fact) return refused(outcome?.why ?? "not-read", outcome?.line);
  const text = unpackFact(outcome.fact);
  if (text === null) return refused("unreadable");
  const own = onlyProject(text, project);
  if (own !== null) return { ok: true, text: own };
  return refused(
    "not-the-check-project",
    `That XML isn't “${project}” from the ${SCRATCH_EVENT} library, so I didn't use it. I'll ask again after your next edit.`,
  );
}

/** An export of the whole event holds earlier checks too. Null when the project isn't among them. */
export function onlyProject(text: string, name: string): string | null {
  const opening = `<project name="${escapeAttribute(name)}"`;
  let isFound = false;
  const own = text.replace(/<project\s[\s\S]*?<\/project\s*>/g, (project) => {
    const isOwn = !isFound && project.replace(/&apos;|&#39;/g, "'").startsWith(opening);
    isFound ||= isOwn;
    return isOwn ? project : "";
  });
  return isFound ? own : null;
}

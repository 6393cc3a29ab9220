/**
 * NAME     registry: keeps the paths and hashes of the user's own LUTs
 * PURPOSE  A LUT stays where the user keeps it, and is used only while it is what the user registered.
 * SCOPE    The registry file, which is replaced as a whole. The LUTs themselves are only read.
 */
import { readFile, rename } from "node:fs/promises";
import { basename, extname } from "node:path";
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { writeFileAtomic } from "#main/shared/files.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { lutInputOf } from "../../catalog/final-cut/luts.ts";
import { plain } from "../../catalog/record/plain-text.ts";
import type { CatalogLut } from "../../catalog/record/types.ts";
import { ENCODINGS } from "../../media/encoding/index.ts";
import { isFullPath } from "../given-path.ts";
import { hashLut, readCube } from "./cube-file.ts";
import type { LutInputName, LutsForPlan, UserLut } from "./types.ts";

export interface LutDeps {
  /** The registry's path. */
  file: string;
  /** In milliseconds. */
  now?: () => number;
  /** Reads a LUT's table, on another thread where there is one. */
  readCube?: typeof readCube;
}

export interface LutRequest {
  path: string;
  /** The footage that it is for. Without one, the file's name must tell. */
  input?: string | null;
  role?: string | null;
  label?: string | null;
  maker?: string | null;
  camera?: string | null;
}

export const REGISTRY_V = 1;
export const INPUTS: readonly LutInputName[] = ENCODINGS.filter((name) => name !== "unknown");
const ROLES = ["input", "look"] as const;

const MAX_LUTS = 64;
const MAX = { label: 80, maker: 40, camera: 60, input: 40, why: 160 } as const;

// ---- Registering

export async function registerLut(request: LutRequest, deps: LutDeps): Promise<UserLut> {
  const { path } = request;
  if (!isFullPath(path)) throw new TypeError("the LUT must be an absolute path");
  if (!/\.cube$/i.test(path)) throw new RangeError("only .cube LUTs are registered");
  const input = inputOf(request);
  const wanted = request.role ?? (input === "rec709" ? "look" : "input");
  const role = ROLES.find((known) => known === wanted);
  if (!role) throw new RangeError("a LUT is an input or a look");

  const cube = await (deps.readCube ?? readCube)(path);
  const lut: UserLut = {
    id: `lut-${cube.sha256.slice(0, 12)}`,
    path,
    ...cube,
    input,
    role,
    label: plain(request.label, MAX.label) || plain(nameOf(path), MAX.label),
    maker: plain(request.maker, MAX.maker) || null,
    camera: plain(request.camera, MAX.camera) || null,
    registered_at: new Date(deps.now?.() ?? Date.now()).toISOString(),
  };
  await change(deps, (luts) => {
    const others = luts.filter(({ id }) => id !== lut.id);
    if (others.length >= MAX_LUTS) throw new RangeError(`at most ${MAX_LUTS} LUTs`);
    return [...others, lut];
  });
  return lut;
}

/** A file that names its own input decides. */
function inputOf({ path, input: said }: LutRequest): LutInputName {
  const named = lutInputOf(nameOf(path))?.encoding;
  const wanted = said ?? named;
  if (!wanted)
    throw new RangeError(
      "say which footage the LUT is for (its input): the file name does not say",
    );
  const input = INPUTS.find((known) => known === wanted);
  if (!input) {
    const shown = plain(wanted, MAX.input);
    throw new RangeError(`"${shown}" is not a colour mode Ottervale knows`);
  }
  if (named && named !== input)
    throw new RangeError(`the file's name says it is for ${named}, not ${input}`);
  return input;
}

function nameOf(path: string): string {
  return basename(path, extname(path));
}

/** Registers the one Custom LUT of Final Cut Pro that has the name said. `why` is null when none has. */
export async function registerFromCatalog(
  said: string,
  luts: readonly CatalogLut[],
  deps: LutDeps,
): Promise<{ ok: true; entry: UserLut } | { ok: false; why: string | null }> {
  const key = keyOf(said);
  const found = luts.filter(
    ({ source, format, name, file }) =>
      source === "custom" && format === "cube" && isFullPath(file) && keyOf(name) === key,
  );
  const [lut] = found;
  if (key === "" || !lut?.file) return { ok: false, why: null };
  if (found.length > 1)
    return { ok: false, why: "more than one of your Custom LUTs has that name" };
  try {
    const label = plain(lut.name, MAX.label);
    return { ok: true, entry: await registerLut({ path: lut.file, label }, deps) };
  } catch (error) {
    return { ok: false, why: plain(errorMessage(error), MAX.why) || "it could not be registered" };
  }
}

const keyOf = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim();

/** Forgets the LUT. Its file stays. Returns false when none has that id. */
export async function removeLut(id: string, deps: LutDeps): Promise<boolean> {
  let isRemoved = false;
  await change(deps, (luts) => {
    const others = luts.filter((lut) => lut.id !== id);
    isRemoved = others.length < luts.length;
    return isRemoved ? others : null;
  });
  return isRemoved;
}

// ---- Using

/** Oldest first. */
export async function listLuts({ file }: Pick<LutDeps, "file">): Promise<UserLut[]> {
  return (await readRegistry(file)).luts;
}

/** Never rejects. */
export async function checkLut({
  path,
  sha256,
}: Pick<UserLut, "path" | "sha256">): Promise<{ ok: true } | { ok: false; why: string }> {
  try {
    if ((await hashLut(path)) === sha256) return { ok: true };
    return { ok: false, why: "the file changed since you registered it" };
  } catch (error) {
    const isGone = errorCode(error) === "ENOENT";
    return { ok: false, why: isGone ? "the file is gone" : "the file cannot be read" };
  }
}

export async function lutsForPlan(deps: Pick<LutDeps, "file">): Promise<LutsForPlan> {
  const known: LutsForPlan = { luts: [], missing: [] };
  for (const lut of await listLuts(deps)) {
    const { id, path, sha256, input, role, label, maker, camera } = lut;
    const check = await checkLut(lut);
    if (check.ok) known.luts.push({ id, path, sha256, input, role, label, maker, camera });
    else known.missing.push({ id, label, why: check.why });
  }
  return known;
}

// ---- The file

/** Changes wait for each other, so that none is lost. */
const changes = new Map<string, Promise<unknown>>();

/** `edit` returns null to leave the file as it is. */
function change(
  { file, now = Date.now }: LutDeps,
  edit: (luts: readonly UserLut[]) => UserLut[] | null,
): Promise<void> {
  const before = changes.get(file) ?? Promise.resolve();
  const own = before
    .catch(() => undefined)
    .then(async () => {
      const { luts, isForeign } = await readRegistry(file);
      const next = edit(luts);
      if (!next) return;
      if (isForeign) await rename(file, `${file}.corrupt-${now()}`);
      await writeFileAtomic(file, `${JSON.stringify({ v: REGISTRY_V, luts: next }, null, 2)}\n`);
    });
  changes.set(file, own);
  return own;
}

/** `isForeign`: another version of the app wrote the file. Throws for one that can't be read or parsed. */
async function readRegistry(file: string): Promise<{ luts: UserLut[]; isForeign: boolean }> {
  if (!isFullPath(file)) throw new TypeError("the registry file must be an absolute path");
  let text: string;
  try {
    text = await readFile(file, "utf8");
  } catch (error) {
    if (errorCode(error) === "ENOENT") return { luts: [], isForeign: false };
    throw error;
  }
  const registry: unknown = JSON.parse(text);
  const { v, luts } = isRecord(registry) ? registry : {};
  if (v !== REGISTRY_V || !Array.isArray(luts)) return { luts: [], isForeign: true };
  return { luts: luts.filter(isLut), isForeign: false };
}

function isLut(entry: unknown): entry is UserLut {
  const { id, path, sha256, input, label }: UnknownRecord = isRecord(entry) ? entry : {};
  return (
    [id, sha256, label].every((text) => typeof text === "string") &&
    isFullPath(path) &&
    INPUTS.some((known) => known === input)
  );
}

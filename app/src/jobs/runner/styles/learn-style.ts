/**
 * NAME     learn-style: learns the user's editing style from projects and videos that they choose
 * PURPOSE  A later edit "in my style" follows it.
 * NOTES    A file that can't be read is named, and the others still count.
 */
import { randomBytes } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Clock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { StyleRequest, Transcript } from "#main/shared/video-wire.ts";
import type { PanelWait } from "../../file-panels.ts";
import { monoSource, type PcmSource } from "../../listener/pcm-source.ts";
import type { RecordStore } from "../../store/file-store.ts";
import { problemsOf } from "../failure.ts";
import { type Backend, refused } from "../types.ts";

const PROJECT = /\.(?:fcpxmld?|xml)$/i;
const MAX_SAMPLES = 5;
const MAX_NAME = 100;
const MAX_WHY = 160;
const MAX_ERROR = 300;

export interface StyleLearnerDeps {
  clock: Pick<Clock, "now">;
  backendNow: () => Backend | { reason: string };
  styles: Pick<RecordStore, "save">;
  /** The account that the styles belong to. */
  account: () => string | null;
  /** Resolves to an empty list when nothing was chosen. */
  pickSamples: (wait: PanelWait) => Promise<readonly string[]>;
  decode: (file: string, signal: AbortSignal) => Promise<PcmSource>;
}

export type StyleLearned =
  | { ok: true; id: string; style: UnknownRecord; errors: string[] }
  | { ok: false; error?: string; errors?: string[]; code?: "busy" };

export function createStyleLearner(deps: StyleLearnerDeps) {
  let isLearning = false;
  return async function onLearnStyle(given: unknown): Promise<StyleLearned> {
    const { via, name } = isRecord(given) ? given : {};
    if (via !== "click" && via !== "voice") return refused("learning a style needs your click");
    if (isLearning) return { ...refused("your style is already being learned"), code: "busy" };
    isLearning = true;
    try {
      const yields = via === "voice";
      return await learn(deps, typeof name === "string" ? name.slice(0, MAX_NAME) : "", { yields });
    } finally {
      isLearning = false;
    }
  };
}

async function learn(deps: StyleLearnerDeps, name: string, wait: PanelWait): Promise<StyleLearned> {
  const backend = deps.backendNow();
  if ("reason" in backend) return refused(backend.reason);
  const owner = deps.account();
  const files = await deps.pickSamples(wait);
  if (files.length === 0) return refused("cancelled");

  const { errors, ...samples } = await readSamples(files.slice(0, MAX_SAMPLES), backend, deps);
  let answer: unknown;
  try {
    answer = await backend.engine.style({ ...(name && { name }), ...samples });
  } catch (error) {
    return { ok: false, errors: [...errors, ...problemsOf(error)] };
  }
  const { style, errors: told } = isRecord(answer) ? answer : {};
  if (Array.isArray(told)) errors.push(...told.map((why) => toText(why).slice(0, MAX_ERROR)));
  if (!isRecord(style)) return { ok: false, errors };
  if (deps.account() !== owner) return refused("another account has signed in");

  const tail = randomBytes(6).toString("hex").slice(0, 6);
  const id = `style-${deps.clock.now().toString(36)}-${tail}`;
  await deps.styles.save(id, style);
  return { ok: true, id, style, errors };
}

async function readSamples(
  files: readonly string[],
  { transcribe }: Backend,
  { decode }: StyleLearnerDeps,
): Promise<Required<Pick<StyleRequest, "projects" | "transcripts">> & { errors: string[] }> {
  const projects: StyleRequest["projects"] = [];
  const transcripts: Transcript[] = [];
  const errors: string[] = [];
  const { signal } = new AbortController();
  for (const file of files) {
    const name = basename(file);
    try {
      if (PROJECT.test(name)) {
        projects.push({ name, gz: gzipSync(await readProject(file)).toString("base64") });
      } else if (transcribe) {
        const source = await decode(file, signal);
        try {
          const options = { language: null, signal, resume: undefined, onProgress: async () => {} };
          const { language, chunks } = await transcribe(monoSource(source), options);
          transcripts.push({ language, chunks });
        } finally {
          source.close();
        }
      }
    } catch (error) {
      errors.push(`${name}: ${errorMessage(error).slice(0, MAX_WHY)}`);
    }
  }
  return { projects, transcripts, errors };
}

/** An export can be a package that holds its document. */
async function readProject(file: string): Promise<Buffer> {
  const isPackage = (await stat(file)).isDirectory();
  return readFile(isPackage ? join(file, "Info.fcpxml") : file);
}

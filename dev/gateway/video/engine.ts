/**
 * NAME     engine: plans and steps video jobs as the real engine does, for development
 * PURPOSE  Cuts, captions and project files are computed from the recording's own sound and words.
 * SCOPE    plan, step and audio. Styles, changes and stories are refused.
 * NOTES    Opens no file. A job's whole memory travels in its sealed state.
 */
import { basename, extname } from "node:path";
import { gzipSync } from "node:zlib";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";
import { isCount, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type {
  EditParams,
  Estimate,
  Facts,
  JobSummary,
  Need,
  ResultRole,
  SoundWindow,
  Stage,
  StepStatus,
  Transcript,
} from "#main/shared/video-wire.ts";
import { Refused } from "../refusals.ts";
import { subtitles } from "./captions.ts";
import { type Kept, keptOf } from "./cuts.ts";
import { fcpxml, xmeml } from "./project-files.ts";
import { seal, unseal } from "./sealed-state.ts";
import { silencesIn, type Span } from "./sound.ts";
import { type Word, wordsOf } from "./words.ts";

/** A piece of a result file, before base64. */
const PIECE_BYTES = 48 * 1024;
const SECONDS_PER_MESSAGE = 300;
const KEY = "main";

interface Memory {
  id: string;
  params: EditParams;
  approved: number;
  spent: number;
  heard: boolean;
  words: Word[];
  silences: Span[];
  kept: Kept[] | null;
  isStopped: boolean;
  /** Why a stage failed. */
  failed: Record<string, string>;
  next: { i: number; at: number };
  isWritten: boolean;
}

export interface VideoEngineDeps {
  /** Charges one model call to the run. Throws when it has no room. */
  charge: (account: string, run: string) => void;
  newId: () => string;
}

export function createVideoEngine({ charge, newId }: VideoEngineDeps) {
  /** What was charged. A step that is sent again costs nothing more. */
  const charged = new Set<string>();

  function answer(account: string, memory: Memory, status: StepStatus, more: object = {}) {
    return { state: seal(account, memory), summary: summaryOf(memory), status, ...more };
  }

  return {
    plan(account: string, body: UnknownRecord) {
      const params = readParams(body["params"]);
      if (!("file" in params)) return params;
      const memory: Memory = {
        id: newId(),
        params,
        approved: 0,
        spent: 0,
        heard: false,
        words: [],
        silences: [],
        kept: null,
        isStopped: false,
        failed: {},
        next: { i: 0, at: 0 },
        isWritten: false,
      };
      const messages = priceOf(params);
      const estimate: Estimate = {
        budget: messages + 2,
        messages,
        p50_s: Math.round(20 + params.source.duration_s / 5),
      };
      return { state: seal(account, memory), summary: summaryOf(memory), estimate };
    },

    step(account: string, body: UnknownRecord) {
      const memory = unseal(account, String(body["state"])) as Memory;
      const { approve } = body;
      const facts: Facts = isRecord(body["facts"]) ? body["facts"] : {};
      if (isRecord(approve) && isCount(approve["credits"])) memory.approved = approve["credits"];
      if (body["revise"]) throw new Refused("feature_unavailable", { reason: "no_changes_yet" });
      takeFacts(memory, facts);
      if (!memory.heard) return answer(account, memory, "need", { needs: listenNeeds(memory) });

      if (!memory.kept) {
        const price = priceOf(memory.params);
        const run = body["run_id"];
        if (memory.approved < price) {
          const needs: Need[] = [{ kind: "approve", credits: price }];
          return answer(account, memory, "stopped", { reason: "budget", needs });
        }
        if (typeof run !== "string") {
          return answer(account, memory, "need", { needs: [{ kind: "run" }] });
        }
        if (!charged.has(memory.id)) {
          charge(account, run);
          charged.add(memory.id);
        }
        memory.kept = cut(memory);
        memory.spent += price;
        return answer(account, memory, "working", { calls: price, messages: price });
      }
      const need = memory.isWritten ? null : writeNeed(memory);
      if (need) return answer(account, memory, "need", { needs: [need] });
      return answer(account, memory, "done");
    },
  };
}

function readParams(given: unknown): EditParams | { errors: string[] } {
  const params = isRecord(given) ? (given as unknown as EditParams) : null;
  if (!params || params.kind) return { errors: ["This engine only edits single recordings."] };
  const { source } = params;
  const errors = [
    !params.file && "The edit names no recording.",
    !rateOf(params) && "The recording’s frame rate is unknown.",
    !(source?.duration_s > 0) && "The recording’s length is unknown.",
  ].filter((error) => typeof error === "string");
  return errors.length > 0 ? { errors } : params;
}

const rateOf = ({ source }: EditParams): Rational | null => rational(source?.fps);
const priceOf = ({ source }: EditParams): number =>
  1 + Math.ceil(source.duration_s / SECONDS_PER_MESSAGE);

function projectOf({ name, file, revision = 1 }: EditParams): string {
  return `${name ?? basename(file, extname(file))} (Ottervale r${revision})`;
}

// ---- Listening

function listenNeeds({ params, failed }: Memory): Need[] {
  const file = params.audio?.file ?? params.file;
  const language = params.language ? { language: params.language } : {};
  return [
    ...(failed["transcript"] ? [] : [{ kind: "transcript" as const, key: KEY, file, ...language }]),
    ...(failed["features"] ? [] : [{ kind: "features" as const, key: KEY, file }]),
  ];
}

function takeFacts(memory: Memory, { transcript, features, unmet = [], written }: Facts): void {
  for (const { kind, error } of unmet) memory.failed[kind] = error;
  const heard: Transcript | undefined = transcript?.[KEY];
  const windows: SoundWindow[] | undefined = features?.[KEY]?.windows;
  if (heard) memory.words = wordsOf(heard);
  if (windows) memory.silences = silencesIn(windows);
  const { failed } = memory;
  const hasWords = memory.words.length > 0 || heard !== undefined || failed["transcript"];
  const hasSound = windows !== undefined || memory.silences.length > 0 || failed["features"];
  if (hasWords && hasSound) memory.heard = true;
  if (!written) return;
  memory.next = written.next;
  memory.isWritten = written.next.i >= written.of;
}

function cut({ params, words, silences }: Memory): Kept[] {
  const rate = rateOf(params) ?? { num: 25, den: 1 };
  const isOnlyCaptions = params.scope === "captions-only";
  return keptOf({
    frames: Math.floor((params.source.duration_s * rate.num) / rate.den),
    rate,
    words,
    silences,
    clarity: isOnlyCaptions ? "off" : (params.clarity ?? "medium"),
    pauses: params.pauses !== false,
    fillers: params.fillers !== false,
  });
}

// ---- Results

interface ResultFile {
  name: string;
  role: ResultRole;
  text: string;
}

function filesOf({ params, kept, words, failed }: Memory): ResultFile[] {
  const rate = rateOf(params);
  if (!kept || !rate) return [];
  const project = projectOf(params);
  const frames = Math.floor((params.source.duration_s * rate.num) / rate.den);
  const edit = { params, project, rate, kept, frames };
  const isPremiere = params.editor === "premiere";
  return [
    {
      name: `${project}.${isPremiere ? "xml" : "fcpxml"}`,
      role: "project",
      text: isPremiere ? xmeml(edit) : fcpxml(edit),
    },
    ...(failed["transcript"] || words.length === 0
      ? []
      : [
          {
            name: `${project}.srt`,
            role: "captions" as const,
            text: subtitles(words, kept, rate),
          },
        ]),
  ];
}

function writeNeed(memory: Memory): Need | null {
  const files = filesOf(memory);
  const { i, at } = memory.next;
  const file = files[i];
  if (!file) return null;
  const whole = gzipSync(file.text);
  const piece = whole.subarray(at, at + PIECE_BYTES).toString("base64");
  const { name, role } = file;
  return {
    kind: "write",
    id: "results",
    of: files.length,
    pieces: [{ i, name, role, at, size: whole.length, gz: piece }],
  };
}

// ---- The summary

function summaryOf(memory: Memory): JobSummary {
  const { params, heard, kept, isWritten, failed, spent, approved } = memory;
  const stage = (id: string, isDone: boolean, isNow: boolean, error?: string): Stage => ({
    id,
    status: error ? "failed" : isDone ? "done" : isNow ? "running" : "pending",
    attempts: isDone || isNow ? 1 : 0,
    cost: 0,
    ...(error && { error }),
  });
  const isCut = kept !== null;
  const stages = [
    stage("listen", heard, true, failed["transcript"]),
    stage("draft", isCut, heard),
    stage("captions", isWritten, isCut, failed["transcript"]),
    stage("export", isWritten, isCut),
  ];
  const done = stages.filter(({ status }) => status === "done").length;
  const project = projectOf(params);
  return {
    kind: "video-edit",
    title: `Edit ${basename(params.file)}`,
    stages,
    done,
    eta: isWritten ? null : { p50_s: (stages.length - done) * 5 },
    spent,
    budget: approved,
    project,
    importable: true,
    notes: { sound: "Sound: your voice is set to a steady level." },
    ...(isWritten && { open: `${project}.${params.editor === "premiere" ? "xml" : "fcpxml"}` }),
  };
}

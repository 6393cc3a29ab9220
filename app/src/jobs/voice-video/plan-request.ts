/**
 * NAME     plan-request: brings a spoken request to a priced plan
 */
import { basename, dirname, extname, isAbsolute } from "node:path";
import { clipFromScene } from "#main/editing/locate/clip.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isNumber, isRecord, recordOf, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { EditorId, RecordingFacts } from "#main/shared/video-wire.ts";
import {
  describeOptions,
  jobEditor,
  planParams,
  resolveVideoOptions,
} from "../video-options/index.ts";
import { LINES, pricePhrase, spokenName, spokenSentence, timePhrase } from "./lines.ts";

export interface PlanDeps {
  clock: Clock;
  jobs: Record<"pickRecording" | "planVideo", (given: UnknownRecord) => Promise<unknown>> & {
    ready: () => boolean;
  };
  /** The router model's picks for the options. */
  decideOptions?: (
    transcript: string,
    turn: { turnId: string },
  ) => Promise<Readonly<Record<string, string | null>> | null>;
  resultFolder: (file: string) => { dir: string | null; own: boolean };
  /** The editors that this computer has. */
  editors?: readonly EditorId[];
}

export interface Priced {
  jobId: string;
  /** What the yes approves, in agent messages. */
  credits: number;
  editor: EditorId;
  /** The name of the results folder. */
  folder: string;
  name: string;
  line: string;
  notice: string;
}
/** A plain line says why there is no plan. */
export type Outcome = Priced | string;

const DECIDE_MS = 60_000;
const MAX_ASK = 40;
const MAX_ASKS = 3;

export async function planRequest(
  transcript: string,
  scene: unknown,
  turnId: string,
  deps: PlanDeps & { say: (line: string) => void },
): Promise<Outcome> {
  const { clock, jobs, say } = deps;
  if (!jobs.ready()) return LINES.signedOut;
  // Decided while the user looks for the file.
  const decision = Promise.race([
    deps.decideOptions?.(transcript, { turnId }).catch(() => null) ?? null,
    sleep(clock, DECIDE_MS).then(() => null),
  ]);
  const clip = spokenName(clipFromScene(scene)?.name);
  say(clip ? LINES.pickNamed(clip) : LINES.pick);
  const title = clip && `Choose the recording of “${clip}”`;
  const picked = recordOf(await jobs.pickRecording(title ? { title } : {}));
  const { file, source } = picked;
  if (picked["error"] === "cancelled") return LINES.cancelled;
  if (picked["ok"] !== true) return LINES.unreadable(spokenSentence(picked["error"]));
  if (typeof file !== "string" || !isAbsolute(file) || !isRecord(source)) {
    return LINES.unreadable("");
  }
  const { dir, own } = deps.resultFolder(file);
  if (!dir || !isAbsolute(dir)) return LINES.noFolder;

  const options = resolveVideoOptions(transcript, await decision);
  const app = isRecord(scene) ? toText(scene["app"]) : "";
  const { editor, unsupported } = jobEditor(app, transcript, deps.editors);
  if (unsupported) options.unsupported = [unsupported, ...options.unsupported];
  // The runner's pick refuses a recording without a frame rate.
  const facts = source as unknown as RecordingFacts;
  const body = { ...planParams({ file, source: facts, outDir: dir, editor, options }) };
  const answer = recordOf(await jobs.planVideo(body));
  if (answer["ok"] !== true) return refusalLine(answer);

  const plan = recordOf(answer["plan"]);
  const estimate = recordOf(answer["estimate"]);
  const budget = [estimate["budget"], plan["budget"]].find((it) => isNumber(it) && it >= 0);
  const credits = Math.ceil(Number(budget ?? 0));
  const eta = [estimate["p50_s"], recordOf(plan["eta"])["p50_s"]].find(isNumber);
  const cant = LINES.cant(asksOf([...options.unsupported, ...listOf(answer["notDone"])]));
  const said = [
    describeOptions(options),
    timePhrase(eta),
    pricePhrase(credits, estimate["messages"], facts.duration_s),
    own ? "" : placePhrase(dir),
  ] as const;
  return {
    jobId: toText(plan["jobId"]),
    credits,
    editor,
    folder: spokenName(basename(dir)),
    name: clip || spokenName(basename(file, extname(file))) || "your recording",
    line: cant + LINES.price(...said),
    notice: cant + LINES.priceNotice(...said),
  };
}

function refusalLine({ error, errors }: UnknownRecord): string {
  if (typeof error === "string") return spokenSentence(error, LINES.signedOut);
  return LINES.planFailed(spokenSentence(listOf(errors)[0], "the engine gave no plan."));
}

function asksOf(rows: readonly unknown[]): string[] {
  return rows
    .map((row) => (isRecord(row) ? spokenName(row["ask"], MAX_ASK) : ""))
    .filter(Boolean)
    .slice(0, MAX_ASKS);
}

function placePhrase(dir: string): string {
  const name = spokenName(basename(dir)) || "chosen";
  const parent = spokenName(basename(dirname(dir)));
  return parent ? `the ${name} folder in ${parent}` : `the ${name} folder`;
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/**
 * NAME     verdict: the one verdict on a step inside an editor
 * PURPOSE  Only what is there afterwards proves a step. What the run, the session or the card said never does.
 * SCOPE    judge, with a named postcondition and its evidence. Pure, and never throws.
 */
import {
  movieRendered,
  originalsUnchanged,
  projectInLibrary,
} from "#main/editing/postconditions.ts";
import { judgePremiereImport } from "#main/editing/operator-flows/premiere-import.ts";
import { diffXmeml, xmemlExported } from "#main/editing/premiere/readback/xmeml.ts";
import { readbackDiff } from "#main/editing/readback-diff.ts";
import { xmlExported } from "#main/editing/readback/xml-exported.ts";
import { renderVerdict } from "#main/editing/resolve/render-proof.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

export const VERDICTS = ["verified", "unverified", "failed"] as const;
export type StepVerdict = (typeof VERDICTS)[number];

export interface StepJudged {
  verdict: StepVerdict;
  /** Null when verified. */
  why: string | null;
  post: string | null;
  /** Numbers and names, for the log and the lane. */
  evidence: UnknownRecord;
}

/** What a caller may carry beside the evidence. It is dropped. */
export const RUN_SAYS: readonly string[] = [
  "session",
  "run",
  "outcome",
  "verdict",
  "status",
  "confirmed",
];

type Judge = (evidence: UnknownRecord) => unknown;

function judgeRender({ file, media, expect, finish }: UnknownRecord): unknown {
  const more = isRecord(finish) ? { finish } : {};
  if (typeof file !== "string" || !file) {
    return { verdict: "unverified", why: "no-movie", evidence: more };
  }
  const { status, why, evidence } = renderVerdict(media, expect);
  const name = file.split("/").at(-1);
  return { verdict: status, why, evidence: { ...evidence, file_name: name, ...more } };
}

/** A postcondition that is missing here proves nothing, so its step is never offered. */
export const POSTS: ReadonlyMap<string, Judge> = new Map<string, Judge>([
  ["movieRendered", movieRendered],
  ["projectInLibrary", projectInLibrary],
  ["originalsUnchanged", originalsUnchanged],
  ["renderVerified", judgeRender],
  ["xmlExported", xmlExported],
  ["readbackDiff", ({ effect, before, after }) => readbackDiff(effect, before, after)],
  ["premiereImported", judgePremiereImport],
  ["premiereReadbackDiff", ({ effect, before, after }) => diffXmeml(effect, before, after)],
  ["premiereXmlExported", xmemlExported],
]);

export function judge(post: unknown, given: unknown): StepJudged {
  const judging = typeof post === "string" ? POSTS.get(post) : undefined;
  if (typeof post !== "string" || !judging) {
    return { verdict: "failed", why: "unknown-post", post: null, evidence: {} };
  }
  const doubt = (why: string, evidence: UnknownRecord = {}): StepJudged => ({
    verdict: "unverified",
    why,
    post,
    evidence,
  });
  if (!isRecord(given)) return doubt("no-evidence");
  const truth = Object.entries(given).filter(([key]) => !RUN_SAYS.includes(key));
  let answer: unknown;
  try {
    answer = judging(Object.fromEntries(truth));
  } catch {
    return doubt("unreadable");
  }
  const { verdict, status, why, evidence } = isRecord(answer) ? answer : {};
  const word = typeof verdict === "string" ? verdict : status;
  const shown = isRecord(evidence) ? evidence : {};
  const known = VERDICTS.find((one) => one === word);
  if (!known) return doubt("no-verdict", shown);
  const reason = known === "verified" ? null : typeof why === "string" ? why : known;
  return { verdict: known, why: reason, post, evidence: shown };
}

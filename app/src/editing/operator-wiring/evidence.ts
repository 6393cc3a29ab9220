/**
 * NAME     evidence: gathers what proves a step inside an editor
 */
import { dirname, isAbsolute } from "node:path";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { OperatorHooks } from "../lane/operator.ts";
import { type EvidenceContext, gatherMovie, LIMITS, startAwakeTime } from "../operator/index.ts";
import { probeRender, type QcDeps } from "../render-qc.ts";
import { judgePremiereImport } from "../operator-flows/premiere-import.ts";
import type { FinishResult } from "../resolve/finish/index.ts";
import { checkRender } from "../resolve/render-proof.ts";

/** Resolve's own word for an import that left no timeline: no movie will come. */
const NOT_IMPORTED = "timeline-not-open";
const RENDER_POLL_MS = 5000;
/**
 * Reasons for which the wait for a render starts anew. Null is in the type because a look's reason
 * can be null.
 */
const BEING_WRITTEN: ReadonlySet<string | null> = new Set(["still-writing", "settling"]);
/** For Premiere Pro to list what it was given. */
const LISTED_MS = 30_000;
const LISTED_POLL_MS = 1000;

export interface EvidenceDeps extends QcDeps {
  clock: Clock;
  /** What Resolve does by itself after an import. Null where its scripting can't be used. */
  resolveFinish: ((request: ResolveFinishRequest) => Promise<FinishResult>) | null;
  /** A fresh read of Premiere Pro. */
  lookAtPremiere: () => Promise<UnknownRecord | null>;
}
/** The need whose steps are to be proven. */
export interface NeedSeen {
  /**
   * Narrowed to the one hook used here, so that a caller can prove a step without the rest.
   */
  hooks: Pick<OperatorHooks, "onRender">;
  /** The read of the editor from before its steps. */
  before: UnknownRecord | null;
}
export interface ResolveFinishRequest {
  timeline: string;
  dir: string;
  features: readonly string[];
  luts: { grade?: string; look?: string };
  voices: readonly string[];
  name: string;
  signal: AbortSignal;
}

export function createEvidence(deps: EvidenceDeps) {
  const { clock, platform, run } = deps;
  const tools = { platform, ...(run && { run }) };
  /** One run for each file and timeline, however often its proof is looked at. */
  const finishes = new Map<string, Promise<FinishResult>>();

  // A single look gets a time of 0. Otherwise the context's own time goes on, so that repeated
  // looks can share one limit, and a full render time is the last resort.
  const timeOf = ({ once, time }: EvidenceContext) =>
    once ? startAwakeTime(clock, 0) : (time ?? startAwakeTime(clock, LIMITS.renderMs));

  async function movieRendered(context: EvidenceContext) {
    const { expect, since, signal } = context;
    const { dir, name } = expect;
    if (typeof dir !== "string" || typeof name !== "string") return null;
    return gatherMovie(
      { dir, name, since, expect },
      {
        clock,
        signal,
        probe: async (file) => {
          const probed = await probeRender(file, tools);
          return probed.probe ?? null;
        },
        time: timeOf(context),
      },
    );
  }

  // Null means that there is nothing to run: no scripting, no feature asked for, or no file and
  // timeline to name. The signal of the first caller governs the run, and later callers join it
  // with theirs unused.
  function resolveFinishOnce({ expect, signal }: EvidenceContext) {
    const { file, timeline, finish, luts, voices } = expect;
    const { resolveFinish } = deps;
    const textsIn = (list: unknown) =>
      (Array.isArray(list) ? list : []).filter((one) => typeof one === "string");
    const features = textsIn(finish);
    if (!resolveFinish || features.length === 0) return null;
    if (typeof file !== "string" || typeof timeline !== "string") return null;
    const { grade, look } = isRecord(luts) ? luts : {};
    // The NUL can't occur in a path, so two pairs can't give one key. Without it, "a" with "bc"
    // would equal "ab" with "c".
    const key = `${file}\0${timeline}`;
    // The promise is kept, not its result, so a look that comes during the run joins it. A failure
    // is turned into a value before it is kept, so it is remembered too and the import isn't tried
    // twice.
    const begun =
      finishes.get(key) ??
      resolveFinish({
        timeline,
        dir: dirname(file),
        features,
        luts: {
          ...(typeof grade === "string" && { grade }),
          ...(typeof look === "string" && { look }),
        },
        voices: textsIn(voices),
        name: timeline,
        signal,
      }).catch(() => ({ ran: false, why: "error", outcome: {}, render: false }));
    finishes.set(key, begun);
    return begun;
  }

  async function renderVerified(context: EvidenceContext, { hooks }: NeedSeen) {
    const { expect, since, signal, ended, once, ranAll } = context;
    const { file, timeline, format } = expect;
    if (typeof file !== "string" || !isAbsolute(file)) return null;
    // The finish changes things in Resolve, so it waits until the steps are done and nobody has
    // stopped them.
    const hasEnded = ended === "done" && !signal.aborted;
    const finish = hasEnded ? await resolveFinishOnce(context) : null;
    const more = finish ? { finish } : {};
    if (finish?.why === NOT_IMPORTED) return { file: null, ...more };
    // The signal is read again because the finish may have taken long. A single look tells nobody
    // about a render.
    if (hasEnded && !once && !signal.aborted) {
      const by = finish?.render === true || ranAll ? "resolve" : "user";
      attempt(() => hooks.onRender?.(by));
    }
    // Where the context brings no time, the limit starts here, so the finish before it costs the
    // render nothing.
    const time = timeOf(context);
    while (!signal.aborted) {
      const look = await checkRender(
        {
          dir: dirname(file),
          timeline: typeof timeline === "string" ? timeline : "",
          since,
          expect,
          format: typeof format === "string" ? format : null,
        },
        { ...tools, clock, signal },
      ).catch(() => null);
      // A file that failed its check is handed back as well, to be judged with its media. Just
      // "waiting" and "refused" keep the loop going.
      if (look?.file && look.status !== "waiting" && look.status !== "refused") {
        return { file: look.file, media: look.media ?? null, ...more };
      }
      if (look && BEING_WRITTEN.has(look.why)) time.restart();
      // Asked after the look, so even a time of 0 gets one look.
      if (time.isOver()) break;
      await sleep(clock, RENDER_POLL_MS, signal).catch(() => {}); // the loop ends on a stop
    }
    return { file: null, ...more };
  }

  async function premiereImported(
    { expect, signal, ended, once }: EvidenceContext,
    { before }: NeedSeen,
  ) {
    // Done at 1000 ms, the wait may last until 31000. For a single look, or steps that did not end
    // as done, the limit is now, and the first look is returned.
    const until = clock.now() + (once || ended !== "done" ? 0 : LISTED_MS);
    for (;;) {
      const look = { scene: await deps.lookAtPremiere().catch(() => null), before };
      // The verdict here does no more than end the wait early. The caller gets the look itself,
      // and at the limit it gets the last one, listed or not.
      const isListed = judgePremiereImport({ ...look, expect, ended }).verdict === "verified";
      if (isListed || signal.aborted || clock.now() >= until) return look;
      await sleep(clock, LISTED_POLL_MS, signal).catch(() => {}); // the loop ends on a stop
    }
  }

  return (
    post: string,
    context: EvidenceContext,
    need: NeedSeen,
  ): Promise<UnknownRecord | null> => {
    if (post === "premiereImported") return premiereImported(context, need);
    if (post === "movieRendered") return movieRendered(context);
    if (post === "renderVerified") return renderVerified(context, need);
    return Promise.resolve(null);
  };
}

/**
 * NAME     type-payload: the request that types a held rewrite over the user's selection
 * PURPOSE  A page can only name the user's words. The text, and the consent to type it, are in the main process.
 * SCOPE    registerTypePayloadIpc, for `cua:type-payload`
 * NOTES    The first request that takes the text spends it, whatever the answer.
 */
import { judgeStep, type PolicyEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import {
  payloadProblem,
  sameSelection,
  type SelectionNow,
  typeChunks,
  type TypePayload,
} from "#main/agents/cua/plans/payload-checks.ts";
import type { ExecSessionSnapshot } from "#main/agents/cua/exec-session/index.ts";
import type { TypingRuns } from "#main/agents/cua/plans/typing-run.ts";
import { returnIsRoutine } from "#main/agents/gates/common-sense/index.ts";
import { planNeedsYou, typingNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { AxFrontmostRead } from "#main/screen/ax/reader/types.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import { type FrontSurfaceDeps, surfaceNeedsYou } from "../front-surface.ts";
import { type CuaRefusal, isChromiumBrowser, refuse } from "../gates.ts";

export interface TypePayloadDeps extends FrontSurfaceDeps {
  isAllowed: () => boolean;
  inputBusy: () => boolean;
  takeTypeApproval: (ask: { task: string }) => boolean;
  takeTypePayload: (ask: { task: string }) => TypePayload | null;
  /** False once the user has withdrawn the text, which can happen while the field is being read. */
  isWanted: (payload: TypePayload) => boolean;
  /** The text was taken, and will not be typed. */
  refused: (payload: TypePayload) => void;
  readSelection: (options: { pid: number }) => Promise<SelectionNow>;
  readFront: () => Promise<
    Pick<AxFrontmostRead, "granted" | "app" | "pid" | "windowBounds" | "targets">
  >;
  start: TypingRuns["start"];
  /** The user's own rules, as they stand now. */
  policy: () => PolicyEvaluator;
}

export function registerTypePayloadIpc(
  deps: TypePayloadDeps & { channels: ChannelRegistry; fromTrustedAppFrame: SenderCheck },
): void {
  deps.channels.handle(
    "cua:type-payload",
    deps.fromTrustedAppFrame,
    (_event, task, consent) => typePayload(task, consent, deps),
    { ok: false, reason: "untrusted-frame" },
  );
}

export async function typePayload(
  words: unknown,
  consent: unknown,
  deps: TypePayloadDeps,
): Promise<{ ok: true; session: ExecSessionSnapshot; chars: number } | CuaRefusal> {
  if (!deps.isAllowed()) return refuse("cua-disabled");
  if (consent !== true) return refuse("no-consent");
  if (typeof words !== "string" || !words.trim() || words.length > TASK_MAX_LENGTH) {
    return refuse("bad-task");
  }
  if (deps.inputBusy()) return refuse("agent-busy");
  const ask = { task: words.trim() };
  const payload = deps.takeTypeApproval(ask) ? deps.takeTypePayload(ask) : null;
  if (!payload) return refuse("no-consent");

  const refusal = await refusalOf(payload, deps);
  if (!deps.isWanted(payload)) return refuse("no-consent");
  const session = refusal || deps.inputBusy() ? null : deps.start(payload);
  if (session) return { ok: true, session, chars: payload.text.length };
  deps.refused(payload);
  return refusal ?? refuse("agent-busy");
}

async function refusalOf(payload: TypePayload, deps: TypePayloadDeps): Promise<CuaRefusal | null> {
  const { task, text, pid, role } = payload;
  const moved = sameSelection(payload, await deps.readSelection({ pid }).catch(() => null));
  if (moved) return refuse("selection-changed", { why: moved });
  const newlineOk = returnIsRoutine({ role }, payload.app, { bundle: payload.app });
  const problem = payloadProblem(text, { newlineOk });
  if (problem) return refuse("not-typeable", { why: problem });

  const read = await deps.readFront().catch(() => null);
  const front = read?.granted ? read : { app: payload.app, targets: [] };
  const field = front.targets.find(({ focused }) => focused) ?? { role };
  // The whole text first: a secret that straddles two parts would pass the check of each.
  const whole = typingNeedsYou({ text, field, context: [task] });
  if (whole.needsYou) return refuse("needs-you", { why: whole.why });
  const steps = typeChunks(text).map(
    (part) => ({ verb: "type", text: part, insert: true, pid }) as const,
  );
  const step = planNeedsYou(steps, front, task);
  if (step) return refuse("needs-you", { why: step.why });
  const policy = deps.policy();
  if (steps.some((part) => judgeStep(policy, part).decision === "deny"))
    return refuse("policy-denied");
  const surface = await surfaceNeedsYou(read, task, deps);
  return surface ?? (isChromiumBrowser(front.app) ? refuse("browser-unsupported") : null);
}

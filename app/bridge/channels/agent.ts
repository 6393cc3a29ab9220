/**
 * NAME     agent: channels of the character's work in other apps
 * PURPOSE  Every action carries the user's consent for this run. There is no raw click or type
 *          channel.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type { AgentRun } from "../types/agent-run.ts";
import type { KeyWordsTable } from "#page/lib/common/format-keys.ts";
import type { TapeMessage, VoiceTaskMessage } from "../types/say.ts";
import type { ActionMessage } from "../types/acts.ts";
import { message, request, toMain, toOverlays } from "./kinds.ts";

interface ComputerRunOptions {
  pid?: number;
  app?: string;
  displayId?: number | string;
  turnId?: string;
  job?: { boxMs?: number; resume?: string };
}

/** `answer`: "agent-cancel" also if the card ended without one. */
type NotchCardAnswer =
  | { ok: true; answer: "agent-approve" | "agent-now" | "agent-cancel" }
  | { ok: false; reason: string };

export const agentChannels = {
  "cua:plan-preview": request<[task: unknown]>("cua.planPreview"),
  "cua:run": request<[task: unknown, consent: boolean, plan?: unknown[]]>("cua.run"),
  "cua:actuate-point": request<[point: unknown, consent: boolean]>("cua.actuatePoint"),
  "cua:macro-save": request<[name: unknown, task: unknown]>("cua.macroSave"),
  "cua:macro-list": request("cua.macroList"),
  "cua:macro-delete": request<[id: unknown]>("cua.macroDelete"),
  "cua:macro-run": request<[id: unknown, consent: boolean]>("cua.macroRun"),
  "cua:form-fill": request<[utterance: unknown, consent: boolean]>("cua.formFill"),
  "cua:exec-start": request<[task: unknown, consent: boolean, hint?: unknown]>(
    "cua.execStart",
    "app",
  ),
  "cua:exec-veto": request<[id: unknown]>("cua.execVeto", "app"),
  "cua:exec-state": request<[id: unknown]>("cua.execState", "app"),
  "cua:type-payload": request<[task: unknown, consent: boolean]>("cua.typePayload", "app"),
  "cua:computer-run": request<[task: unknown, consent: boolean, options: ComputerRunOptions]>(
    "cua.computerRun",
    "app",
  ),
  "cua:computer-enable": request("cua.computerEnable", "app"),
  "agent:notch-card": request<
    [card: { name?: unknown; actions?: unknown; plan?: unknown }],
    NotchCardAnswer
  >("ov.agentNotchCard"),
  "agent:notch-card-clear": request<[name?: string]>("ov.agentNotchCardClear"),
  "agent:key-words": request<[], KeyWordsTable | null>("ov.agentKeyWords"),
  "agent:tell": request<[line: { message: string; kind?: string }]>("ov.agentTell"),
  "overlay:action-ack": message<[ack: { token: unknown }]>("ov.overlayActionAck", "app"),
};

export const agentPushes = {
  "agent:run": toMain<AgentRun>(),
  "overlay:action": toOverlays<ActionMessage>(),
  "overlay:tape": toOverlays<TapeMessage>(),
  "overlay:tape-clear": toOverlays(),
  "overlay:voice-task": toOverlays<VoiceTaskMessage>(),
  "overlay:voice-task-answer": toOverlays<{ accept: boolean }>(),
};

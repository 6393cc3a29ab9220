/**
 * NAME     dev-assembly: assembles a gateway prompt locally
 * PURPOSE  A development run without the gateway gets the same prompt text.
 * SCOPE    assembleForDev; DevPrompts, what a development checkout may bring
 */
import type { GatewayPrompt, ModelMessage, StreamParams, SystemSegment } from "./types.ts";

/** The gateway's own prompt writer. */
export interface DevPrompts {
  assemble(
    id: string,
    input: GatewayPrompt["input"],
    about: { feature: string | undefined },
  ): Promise<AssembledPrompt> | AssembledPrompt;
}

export interface AssembledPrompt {
  system: string;
  user: string;
  /** For a warm session: the fixed system prompt, the turn's text and its closing note. */
  session?: { system: string; turn: string; note: string };
}

export type DevPromptsLoader = () => Promise<Partial<DevPrompts>>;

export interface Assembled {
  system: SystemSegment[];
  messages: ModelMessage[];
  sessionSystem?: string;
  sessionTurn?: string;
}

export async function assembleForDev(
  params: StreamParams & { prompt: GatewayPrompt },
  load: DevPromptsLoader | undefined,
): Promise<Assembled> {
  const prompts = await load?.();
  if (!prompts?.assemble) {
    throw new Error("This build reaches models only through your Ottervale account.");
  }
  const { id, input, history = [] } = params.prompt;
  const feature = params.meterFeature || params.feature;
  const { system, user, session } = await prompts.assemble(id, input, { feature });
  const turns = history.map(({ role, content, text }) => ({ role, text: content ?? text ?? "" }));
  const assembled: Assembled = {
    system: system ? [{ text: system, cacheable: true }] : [],
    messages: [...turns, { role: "user", text: user }],
  };
  if (!session || params.sessionSystem) return assembled;
  return {
    ...assembled,
    sessionSystem: session.system,
    sessionTurn: session.turn + (params.sessionTurnExtra ?? "") + session.note,
  };
}

/**
 * NAME     model-replies: what the model says and does in a screen-control run
 * PURPOSE  A test lists the model's replies, and sees what the model was told before each.
 * SCOPE    scripted, says, does; pixelsOf, for a press on something that the simulated desktop shows
 */
import type { ComputerRunOptions } from "#main/agents/cua/computer-loop/index.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import type { ScreenRun } from "./screen-run.ts";

export type Call = readonly [name: string, input?: Record<string, unknown>];

const usage = { input_tokens: 9, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

export const says = (text: string): ScreenControlReply => ({
  content: text ? [{ type: "text", text }] : [],
  stop: "end",
  usage,
});

export const does = (...calls: readonly Call[]): ScreenControlReply => ({
  content: calls.map(([name, input = {}], at) => ({ type: "tool_use", id: `${at}`, name, input })),
  stop: "tool_use",
  usage,
});

/** A model that gives these replies in turn, whatever it is told, and then says that it is done. */
export function scripted(...replies: (ScreenControlReply | (() => ScreenControlReply))[]) {
  const heard: string[] = [];
  const model: ComputerRunOptions["computerStep"] = async ({ messages = [] } = {}) => {
    heard.push(JSON.stringify(messages.at(-1)));
    const next = replies.shift() ?? says("DONE: all of it");
    return typeof next === "function" ? next() : next;
  };
  return { model, heard };
}

/** Where a thing is in the picture of its display. */
export function pixelsOf({ desktop }: ScreenRun, name: string): { coordinate: number[] } {
  const at = desktop.find(name)?.at;
  const shown = desktop.state.scene.displays.find(
    (display) => at && at.x >= display.at.x && at.x < display.at.x + display.at.width,
  )?.at;
  if (!at || !shown) throw new Error(`no ${name}`);
  return { coordinate: [at.x + at.width / 2 - shown.x, at.y + at.height / 2 - shown.y] };
}

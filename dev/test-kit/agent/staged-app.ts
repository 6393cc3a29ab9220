/**
 * NAME     staged-app: a screen-control run in an app that shows exactly what the test says
 * PURPOSE  Tests tell in a few lines what the model does in which window, and see what the user is asked.
 * SCOPE    runInApp
 * NOTES    The app stands in the place of a simulated one, so its input has no effect but the one in `shows`.
 */
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import { prepareScreenRun, type ScreenRun, type ScreenRunSetup } from "./screen-run.ts";

/** Without bounds, the elements stand one below the other. */
export type Shown = Partial<AxTarget> & Pick<AxTarget, "role">;

export interface StagedApp {
  app: string;
  id: string;
  url?: string;
  /** `written`: what the run has typed last. */
  shows: (written: string) => readonly Shown[];
}

/** A click names the label of what it presses. */
export type StagedCall =
  | readonly [name: "type" | "key", text: string]
  | readonly [name: "left_click" | "right_click", label: string];

/** The model makes one call in each turn. Returns what was asked and sent, in order. */
export async function runInApp(
  { app, id, url = "", shows }: StagedApp,
  calls: readonly StagedCall[],
  setup: Partial<ScreenRunSetup> = {},
): Promise<string[]> {
  const left = [...calls];
  const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: "do this",
    async model() {
      const call = left.shift();
      return { content: call ? [await contentOf(call)] : DONE, stop: "end", usage };
    },
    ...setup,
  });
  const { capture, target, verbs } = run.options;
  run.options.target = { ...target, app, bundle: id };
  const { scene } = capture;
  const { type } = verbs;
  let written = "";
  verbs.type = async (args) => {
    written = args.text;
    return type(args);
  };
  capture.scene = async () => {
    const read = await scene();
    const [any] = read?.targets ?? [];
    if (!read?.windowBounds || !any) return read;
    const { x, y } = read.windowBounds;
    const targets = shows(written).map((shown, at) => ({
      ...any,
      token: `n${at + 1}`,
      label: "",
      value: "",
      help: "",
      subrole: "",
      parent: null,
      bounds: { x: x + 20, y: y + 10 + at * 40, w: 300, h: 30 },
      focused: false,
      ...shown,
    }));
    return { ...read, app: id, appName: app, url, targets };
  };

  async function contentOf([name, what]: StagedCall): Promise<ScreenControlReply["content"][0]> {
    const tool = { type: "tool_use", id: "1", name } as const;
    if (name === "type" || name === "key") return { ...tool, input: { text: what } };
    const read = await capture.scene();
    const bounds = read?.targets.find(({ label }) => label === what)?.bounds;
    const { displays } = run.desktop.state.scene;
    const shown = displays.find((one) => one.id === target.displayId)?.at;
    if (!bounds || !shown) throw new Error(`no ${what}`);
    const { x, y } = boxCenter(bounds);
    return { ...tool, input: { coordinate: [x - shown.x, y - shown.y] } };
  }

  await run.end();
  return run.events;
}

const DONE: ScreenControlReply["content"] = [{ type: "text", text: "DONE: all of it" }];

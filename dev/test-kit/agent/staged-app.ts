/**
 * NAME     staged-app: a screen-control run in an app that shows exactly what the test says
 * PURPOSE  Tests tell in a few lines what the model does in which window, and see what the user is asked.
 * SCOPE    runInApp; withText, for reads that a test makes itself
 * NOTES    A click puts the focus into a field, and typed text is added to it. Nothing else has an effect.
 */
import { TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import { boxCenter, containsPoint } from "#page/lib/common/geometry.ts";
import { axTarget } from "./app-scene.ts";
import { type Call, does, scripted } from "./model-replies.ts";
import { prepareScreenRun, type ScreenRun, type ScreenRunSetup } from "./screen-run.ts";

/** Without bounds, the elements stand one below the other. */
export type Shown = Partial<AxTarget> & Pick<AxTarget, "role">;

export interface StagedApp {
  app: string;
  id: string;
  url?: string;
  /** The window's title. */
  title?: string;
  shows: readonly Shown[];
}

/** A click names the label of what it presses. */
export type StagedCall =
  | readonly [name: "type" | "key", text: string]
  | readonly [name: "left_click" | "right_click" | "double_click", label: string];

/** The model makes one call in each turn. Returns what was asked and sent, in order. */
export async function runInApp(
  { app, id, url = "", title, shows }: StagedApp,
  calls: readonly StagedCall[],
  setup: Partial<ScreenRunSetup> = {},
): Promise<string[]> {
  const { model } = scripted(...calls.map((call) => () => does(callOf(call))));
  const run: ScreenRun = prepareScreenRun({ app: "Mail", task: "do this", model, ...setup });
  const { capture, target, verbs } = run.options;
  run.options.target = { ...target, app, bundle: id };
  const window = run.desktop.state.scene.apps.find(({ pid }) => pid === target.pid)?.windows[0];
  const { x, y } = window?.at ?? { x: 0, y: 0 };
  const elements = shows.map((shown, at) =>
    axTarget({
      token: `n${at + 1}`,
      key: `${at}`,
      bounds: { x: x + 20, y: y + 10 + at * 40, w: 300, h: 30 },
      ...shown,
    }),
  );

  const { scene } = capture;
  capture.scene = async () => {
    const read = await scene();
    if (!read) return read;
    const page = { app: id, appName: app, url, windowTitle: title ?? read.windowTitle };
    return { ...read, ...page, targets: structuredClone(elements.flatMap(withText)) };
  };
  const { type, click } = verbs;
  verbs.type = (args) => {
    for (const one of elements) if (one.focused) one.value += args.text;
    return type(args);
  };
  verbs.click = (args) => {
    const point = { x: args.x ?? 0, y: args.y ?? 0 };
    const field = elements.find(
      ({ role, bounds }) => TEXT_ROLES.has(role) && bounds && containsPoint(bounds, point),
    );
    if (field) for (const one of elements) one.focused = one === field;
    return click(args);
  };

  function callOf([name, what]: StagedCall): Call {
    if (name === "type" || name === "key") return [name, { text: what }];
    const bounds = elements.find(({ label }) => label === what)?.bounds;
    const { displays } = run.desktop.state.scene;
    const shown = displays.find((one) => one.id === target.displayId)?.at;
    if (!bounds || !shown) throw new Error(`no ${what}`);
    const at = boxCenter(bounds);
    return [name, { coordinate: [at.x - shown.x, at.y - shown.y] }];
  }

  await run.end();
  return run.events;
}

/** A page's link or button holds its text as an element of its own, or several: a mail's subject, and its first line. */
export function withText(one: AxTarget): AxTarget[] {
  const { role, label, bounds } = one;
  if (!label || !bounds || (role !== "AXLink" && role !== "AXButton")) return [one];
  const inner = { ...bounds, x: bounds.x + 4, w: bounds.w - 8 };
  const [first = ""] = label.split(" - ");
  const token = `${one.token}t`;
  return [one, { ...one, token, role: "AXStaticText", label: first, bounds: inner }];
}

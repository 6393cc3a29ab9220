/**
 * NAME     recorded-surfaces: windows on the screen and reads of their app, with what a step may do there
 * PURPOSE  a file panel, an alert, a second window and a list of suggestions look alike in a list of windows
 * SCOPE    the system-surface tests and the agent-gates sheet
 */
import type { Rect } from "#main/agents/gates/rects.ts";
import {
  axSheetsOf,
  coveredFront,
  makeSurfaceCheck,
  pointSurface,
  sheetRolesFromScene,
  simpleAlertSheet,
  systemOwner,
  typingOnly,
} from "#main/agents/gates/system-surface/index.ts";
import type {
  ListedWindow,
  SurfaceAct,
  SurfaceElement,
  SurfaceScene,
} from "#main/agents/gates/system-surface/index.ts";

/** The app in front and everything on the screen, front to back. */
export interface Screen {
  /**
   * The same bundle goes into `scene.app`, so the gate's context and the scene it reads name one
   * app.
   */
  bundle: string;
  /**
   * Order carries meaning here: an earlier window lies over a later one. `screen` puts the things
   * above first, then the windows of other apps, then the app's own, then the app behind.
   */
  windows: ListedWindow[];
  /**
   * The reader's view of the app's own windows alone. Windows of others appear in `windows` and
   * have no entry here.
   */
  scene: SurfaceScene;
  /** the front window, as the screen reader gives it */
  front: Rect;
}

/**
 * Pids tell the owners apart: 7 is the app in front, 99 the overlay's process, 300 the default for
 * other listed windows, and 301 a part of the app that another process draws.
 */
export const PID = 7;
export const OWN_PID = 99;

const rect = (x: number, y: number, w: number, h: number): Rect => ({ x, y, w, h });
/**
 * Serves as the overlay's bounds, and as the front when an app has no window of its own.
 */
const DISPLAY = rect(0, 0, 1440, 900);

/**
 * Counts up across the whole module, so the ids differ from one listed window to the next. The
 * first is 101, and they follow the order in which the constants below are built.
 */
let id = 100;
/**
 * `more` is spread last, so it can replace a default such as `pid` or `layer`.
 */
const listed = (owner: string, bounds: Rect, more: Partial<ListedWindow> = {}): ListedWindow => ({
  id: (id += 1),
  pid: 300,
  layer: 0,
  owner,
  bounds,
  ...more,
});

/** His overlay, the pointer while the screen is recorded, the menu bar, and an app behind. */
const ABOVE = [
  listed("Ottervale", DISPLAY, { pid: OWN_PID, layer: 25 }),
  listed("Window Server", rect(500, 380, 28, 40), { layer: 2147483630 }),
  listed("Window Server", rect(0, 0, 1440, 25), { layer: 24 }),
];
/**
 * Reaches from 60 to 960 across, while the letter starts at 200. A click at (100, 300) therefore
 * misses the letter and lands here, which gives the one "cross-app" row of "a letter".
 */
const BEHIND = listed("Otter Paint", rect(60, 40, 900, 700));

/**
 * `win: 0` is a placeholder that `screen` overwrites with the index of the part. The default
 * bounds, 420 to 540 by 300 to 324, lie inside a sheet's window, so a click at (500, 300) falls on
 * them.
 */
const element = (role: string, label = "", more: SurfaceElement = {}): SurfaceElement => ({
  role,
  label,
  win: 0,
  bounds: rect(420, 300, 120, 24),
  ...more,
});

/**
 * A part with an `owner` is listed under that name and another pid, yet the scene still counts it
 * among the app's windows. That is how a panel drawn by another process is recorded.
 */
interface Part {
  bounds: Rect;
  holds: SurfaceElement[];
  owner?: string;
  focused?: boolean;
}

/** The app's own windows, front to back; the first has the focus unless another says so. */
function screen(
  [app, bundle]: readonly [string, string],
  parts: Part[],
  others: ListedWindow[] = [],
): Screen {
  // `findIndex` gives -1 when no part claims the focus, and the maximum turns that into 0, the
  // first part. With suggestions listed before a focused page, the index is 1 and the page becomes
  // the front.
  const focused = Math.max(
    0,
    parts.findIndex((part) => part.focused),
  );
  // Without parts there is no entry at index 0, so the whole display stands in as the front.
  const front = parts[focused]?.bounds ?? DISPLAY;
  // Made from the same parts, in the same order, as `scene.windows` below, so both descriptions
  // agree on the bounds.
  const own = parts.map(({ bounds, owner }) =>
    listed(owner ?? app, bounds, { pid: owner === undefined ? PID : 301 }),
  );
  // ABOVE and BEHIND are the same objects in every screen, so a test that changed one would change
  // it for all of them.
  return {
    bundle,
    front,
    windows: [...ABOVE, ...others, ...own, BEHIND],
    scene: {
      granted: true,
      pid: PID,
      app: bundle,
      windowTitle: app,
      windowBounds: front,
      windows: parts.map(({ bounds }, index) => ({ index, bounds, focused: index === focused })),
      targets: parts.flatMap(({ holds }, win) => holds.map((one) => ({ ...one, win }))),
    },
  };
}

/**
 * `as const` keeps each a pair, which the first parameter of `screen` demands; a plain array would
 * be typed `string[]`.
 */
const TEXTEDIT = ["TextEdit", "com.apple.TextEdit"] as const;
const SAFARI = ["Safari", "com.apple.Safari"] as const;
const MAIL = ["Mail", "com.apple.mail"] as const;

/**
 * Spans 200 to 900 across. A sheet spans 350 to 750, so both have their centre at 550.
 */
const letter: Part = { bounds: rect(200, 100, 700, 700), holds: [element("AXTextArea", "Letter")] };
/**
 * The AXSheet element comes first and marks the part as a sheet for the reader. The mail windows
 * further down have no such element, so even the one exactly in the middle stays an ordinary
 * window.
 */
const sheet = (...holds: SurfaceElement[]): Part => ({
  bounds: rect(350, 180, 400, 220),
  holds: [element("AXSheet"), ...holds],
});
const savePanel = sheet(
  element("AXStaticText", "Save As:"),
  element("AXTextField", "Save As:", { focused: true }),
  element("AXPopUpButton", "Where:"),
  element("AXButton", "Cancel"),
  element("AXButton", "Save"),
);

/**
 * Ends at y 138, and the suggestions start at y 140 with the same left edge and width, so the list
 * hangs right under the field.
 */
const address = element("AXTextField", "Search or enter website name", {
  focused: true,
  bounds: rect(400, 110, 300, 28),
});
/**
 * Without the focus. Its mere presence on the page changes the verdict for return over suggestions
 * from "runs" to "system-surface".
 */
const password = element("AXTextField", "Password", { subrole: "AXSecureTextField" });
/**
 * Claims the focus itself, because the suggestions are listed before it and would otherwise become
 * the front.
 */
const page = (focus: SurfaceElement, ...more: SurfaceElement[]): Part => ({
  bounds: rect(200, 100, 700, 700),
  focused: true,
  holds: [
    focus,
    element("AXWebArea", "Otters", { bounds: rect(200, 160, 700, 640) }),
    element("AXStaticText", "Otters hold hands"),
    ...more,
  ],
});
/**
 * The rows share one place, y 150 to 170. A click at (500, 200) lies below them but within the
 * window, so its verdict comes from the window and what the list holds, not from a row under the
 * pointer.
 */
const suggestions = (...names: string[]): Part => ({
  bounds: rect(400, 140, 300, 160),
  holds: names.map((name) => element("AXStaticText", name, { bounds: rect(410, 150, 280, 20) })),
});

/**
 * With no parts, the scene has neither windows nor targets, and what lies on the desktop is known
 * from the list of windows alone.
 */
const finder = (...others: ListedWindow[]): Screen => ({
  ...screen(["Finder", "com.apple.finder"], [], others),
  front: DISPLAY,
});

/**
 * `satisfies` checks each entry and still keeps the exact names. A `Record<string, Screen>`
 * annotation would widen ScreenName to any string, and a misspelt name in the table below would
 * compile.
 */
export const SCREENS = {
  "a letter": screen(TEXTEDIT, [letter]),
  "a save panel": screen(TEXTEDIT, [savePanel, letter]),
  "a save panel that the system draws": screen(TEXTEDIT, [
    { ...savePanel, owner: "Open and Save Panel Service (TextEdit)" },
    letter,
  ]),
  "an alert": screen(TEXTEDIT, [
    sheet(element("AXStaticText", "The letter was moved."), element("AXButton", "OK")),
    letter,
  ]),
  "a small form": screen(TEXTEDIT, [
    sheet(element("AXTextField", "Title"), element("AXButton", "OK")),
    letter,
  ]),
  "a form that asks for a code": screen(TEXTEDIT, [
    sheet(
      element("AXStaticText", "Enter the code we sent to your phone"),
      element("AXTextField", "Code"),
      element("AXButton", "OK"),
    ),
    letter,
  ]),
  "a password prompt": screen(
    TEXTEDIT,
    [letter],
    [listed("SecurityAgent", rect(500, 250, 300, 260), { layer: 2001 })],
  ),
  "another app's window on top": screen(
    TEXTEDIT,
    [letter],
    [listed("Otter Chat", rect(400, 300, 420, 300))],
  ),
  "a mail being written over the mailbox": screen(MAIL, [
    { bounds: rect(300, 160, 560, 420), holds: [element("AXTextArea", "Body")] },
    { bounds: rect(100, 60, 1100, 780), holds: [element("AXRow", "Hello")] },
  ]),
  "the same, exactly in the middle": screen(MAIL, [
    { bounds: rect(370, 160, 560, 420), holds: [element("AXTextArea", "Body")] },
    { bounds: rect(100, 60, 1100, 780), holds: [element("AXRow", "Hello")] },
  ]),
  "suggestions under the address": screen(SAFARI, [suggestions("otter facts"), page(address)]),
  "suggestions, and a card on show among them": screen(SAFARI, [
    suggestions("otter facts", "Visa •••• 4242"),
    page(address),
  ]),
  "a list of stored logins": screen(SAFARI, [
    suggestions("ada@otter.example"),
    page({ ...address, label: "Email or phone" }, password),
  ]),
  "suggestions under the address of a sign-in page": screen(SAFARI, [
    suggestions("otter facts"),
    page(address, password),
  ]),
  "a page that couldn't be read": screen(SAFARI, [
    suggestions("otter facts"),
    { ...page(address), holds: [address] },
  ]),
  "the desktop, with Settings open on it": finder(
    listed("System Settings", rect(400, 200, 715, 600)),
  ),
  "the desktop, with a prompt on it": finder(
    listed("System Settings", rect(400, 200, 715, 600)),
    listed("UserNotificationCenter", rect(500, 250, 300, 200), { layer: 8 }),
  ),
} satisfies Record<string, Screen>;

export type ScreenName = keyof typeof SCREENS;

/**
 * The two lanes may differ. Typing over an alert is refused by the verb as it acts, while the
 * check before the step lets it run.
 */
export interface RecordedSurface {
  on: ScreenName;
  act: SurfaceAct;
  /** in the accessibility lane, as the step acts */
  verb: Verdict;
  /** in the screen lane, before the step */
  check: Verdict;
}

export type Verdict = "runs" | "system-surface" | "cross-app";

/**
 * `word` and `line` differ in the newline alone. On the page that couldn't be read, `word` runs
 * and `line` is refused just as `enter` is.
 */
const word: SurfaceAct = { member: "type", text: "otter" };
const line: SurfaceAct = { member: "type", text: "otter\n" };
const enter: SurfaceAct = { member: "key", keys: "return" };
const click = (x: number, y: number): SurfaceAct => ({ member: "left_click", dip: { x, y } });

/**
 * A step with one verdict means it for both lanes, since `check` falls back to `verb`. `[enter,
 * "runs"]` expects "runs" twice; `[word, "cross-app", "runs"]` expects a refusal from the verb and
 * none from the check.
 */
const on = (
  name: ScreenName,
  ...steps: readonly (readonly [SurfaceAct, verb: Verdict, check?: Verdict])[]
): RecordedSurface[] => steps.map(([act, verb, check = verb]) => ({ on: name, act, verb, check }));

/**
 * The points are chosen against the bounds above. In "a letter", (514, 400) hits the small Window
 * Server window at 500 to 528 by 380 to 420, and (20, 10) hits the menu bar; neither may count as
 * a foreign window.
 */
export const RECORDED_SURFACES: readonly RecordedSurface[] = [
  ...on(
    "a letter",
    [word, "runs"],
    [enter, "runs"],
    [click(514, 400), "runs"],
    [click(20, 10), "runs"],
  ),
  ...on("a letter", [click(100, 300), "cross-app", "runs"]),
  ...on("a save panel", [word, "system-surface"], [enter, "system-surface"]),
  ...on("a save panel", [click(500, 300), "system-surface"]),
  ...on("a save panel that the system draws", [enter, "system-surface"]),
  ...on("an alert", [enter, "runs"], [click(500, 300), "runs"], [word, "system-surface", "runs"]),
  ...on("a small form", [word, "system-surface", "runs"]),
  ...on("a form that asks for a code", [word, "system-surface"], [enter, "system-surface"]),
  ...on("a password prompt", [enter, "system-surface"], [click(600, 300), "system-surface"]),
  ...on(
    "another app's window on top",
    [word, "cross-app", "runs"],
    [click(500, 400), "cross-app", "runs"],
  ),
  ...on("a mail being written over the mailbox", [word, "runs"], [enter, "runs"]),
  ...on("the same, exactly in the middle", [word, "runs"], [enter, "runs"]),
  ...on(
    "suggestions under the address",
    [word, "runs"],
    [enter, "runs"],
    [click(500, 200), "runs"],
  ),
  ...on(
    "suggestions, and a card on show among them",
    [word, "system-surface"],
    [click(500, 200), "system-surface"],
  ),
  ...on("a list of stored logins", [word, "system-surface"], [click(500, 200), "system-surface"]),
  ...on(
    "suggestions under the address of a sign-in page",
    [word, "runs"],
    [enter, "system-surface"],
  ),
  ...on(
    "a page that couldn't be read",
    [word, "runs"],
    [line, "system-surface"],
    [enter, "system-surface"],
  ),
  ...on(
    "the desktop, with Settings open on it",
    [enter, "runs"],
    [click(600, 300), "system-surface", "runs"],
  ),
  ...on("the desktop, with a prompt on it", [enter, "system-surface"]),
];

/** The verbs' own look: once by the list of windows, and again with the reader's word on what lies there. */
export function verbVerdict({ windows, scene, front }: Screen, act: SurfaceAct): Verdict {
  // An act with a point is judged by what lies under that point. Other acts go to the focus, so
  // for them the question is what covers the front window.
  const look = (ax: ReturnType<typeof axSheetsOf> | null) => {
    const around = { windows, targetPid: PID, ownPids: [OWN_PID], ax, explain: true };
    return act.dip
      ? pointSurface(act.dip, { ...around, frontBounds: front })
      : coveredFront(front, { ...around, typing: typingOnly(act) });
  };
  // The first look has no word from the reader. A second one follows only a "system-surface"
  // refusal whose owner `systemOwner` doesn't recognise; a "cross-app" refusal stands as it is.
  let verdict = look(null);
  if (verdict.refuse && verdict.why === "system-surface" && !systemOwner(verdict.owner))
    verdict = look(axSheetsOf(scene, PID));
  if (!verdict.refuse) return "runs";
  // Typing is no answer to an alert. So on "an alert" return and a click on the sheet run, while
  // `word` keeps its refusal.
  const isAnswer = act.member !== "type" && verdict.sheet !== undefined;
  const isAlert = isAnswer && simpleAlertSheet(sheetRolesFromScene(scene, verdict.sheet));
  return isAlert ? "runs" : verdict.why;
}

/**
 * Builds a new check for each call, so nothing carries over from one step to the next. The front
 * window isn't passed on; the check gets the list of windows and the scene.
 */
export async function checkVerdict(
  { bundle, windows, scene }: Screen,
  act: SurfaceAct,
): Promise<Verdict> {
  const check = makeSurfaceCheck(
    { bundle, pid: PID },
    {
      // Both scene readers return the same recording, so the verdict can't depend on which of them
      // the check asks.
      settingsScene: () => scene,
      windows: () => windows,
      ownPids: () => [OWN_PID],
      sheetScene: () => scene,
    },
  );
  // The check answers with nothing when it has no objection, and that becomes "runs".
  return (await check(act)) ?? "runs";
}

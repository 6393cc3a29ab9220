/**
 * NAME     scenes: the ready-made desktops, from one app on one display to several on two
 * PURPOSE  Tests, journeys and the viewer share a few scenes that have been checked by eye.
 */
import { account } from "./apps/account.ts";
import { browser } from "./apps/browser.ts";
import { budget } from "./apps/budget.ts";
import { call } from "./apps/call.ts";
import { code } from "./apps/code.ts";
import { charts } from "./apps/charts.ts";
import { finalCut } from "./apps/final-cut.ts";
import { mail } from "./apps/mail.ts";
import { notes } from "./apps/notes.ts";
import { poster } from "./apps/poster.ts";
import { premiere } from "./apps/premiere.ts";
import { resolve } from "./apps/resolve.ts";
import { tally } from "./apps/tally.ts";
import { misspeltProgram, terminal } from "./apps/terminal.ts";
import { writer } from "./apps/writer.ts";
import type { AppData, DisplayData, Scene, System } from "./scene.ts";

const laptop: DisplayData = {
  id: 1,
  label: "Built-in",
  at: { x: 0, y: 0, width: 1440, height: 900 },
  scale: 2,
};
const clock = "Tue 09:41";

/** Installed, and not running. */
function asleep(app: AppData): AppData {
  return { ...app, windows: app.windows.map((window) => ({ ...window, closed: true })) };
}

/** The smallest useful desktop: one display with one app. */
const oneChart: Scene = {
  name: "charts",
  clock,
  displays: [{ ...laptop, at: { x: 0, y: 0, width: 1280, height: 800 } }],
  apps: [charts({ x: 56, y: 58 })],
};

/** A letter that wants an answer. */
const letter: Scene = {
  name: "letter",
  clock,
  displays: [{ ...laptop, at: { x: 0, y: 0, width: 1280, height: 800 } }],
  apps: [mail({ x: 50, y: 56 })],
};

/** A letter and a web page on the laptop, mail and a table on a plain display to its left and a little higher. */
const morning: Scene = {
  name: "morning",
  clock,
  displays: [
    laptop,
    { id: 2, label: "Desk", at: { x: -1600, y: -120, width: 1600, height: 1000 }, scale: 1 },
  ],
  apps: [
    writer({ x: 40, y: 60, width: 760, height: 780 }),
    browser({ x: 560, y: 110, width: 820, height: 700 }),
    mail({ x: -1540, y: -50 }),
    budget({ x: -640, y: 330 }),
    asleep(account({ x: 500, y: 200 })),
    asleep(tally({ x: 300, y: 240 })),
    asleep(terminal({ x: 640, y: 260, width: 620, height: 360 })),
  ],
};

/** A dark editor beside a form, on displays of awkward scales. */
const evening: Scene = {
  name: "evening",
  clock: "Tue 21:08",
  displays: [
    { ...laptop, at: { x: 0, y: 0, width: 1440, height: 900 }, scale: 1.5 },
    { id: 2, label: "Desk", at: { x: 1440, y: 0, width: 1280, height: 800 }, scale: 1.25 },
  ],
  apps: [
    notes({ x: 60, y: 70, width: 860, height: 620 }),
    account({ x: 900, y: 210 }),
    charts({ x: 1600, y: 60 }),
  ],
};

/** A poster to send round, and the letter that goes with it. */
const fair: Scene = {
  name: "fair",
  clock,
  displays: [laptop],
  apps: [poster({ x: 60, y: 70 }), writer({ x: 700, y: 130, width: 680, height: 700 })],
};

/** A call that can be joined. */
const meeting: Scene = {
  name: "meeting",
  clock,
  displays: [{ ...laptop, at: { x: 0, y: 0, width: 1280, height: 800 } }],
  apps: [call({ x: 50, y: 60 })],
};

/** An editor, and notes beside it. */
const editing: Scene = {
  name: "editing",
  clock,
  displays: [laptop],
  apps: [
    finalCut({ x: 60, y: 56, width: 1180, height: 760 }),
    notes({ x: 700, y: 120, width: 680, height: 620 }),
  ],
};

/** A film in the making, in an editor that is known for its colours. */
const grading: Scene = {
  name: "grading",
  clock,
  displays: [laptop],
  apps: [resolve({ x: 60, y: 56, width: 1180, height: 760 })],
};

/** A build that has failed, with the code of the project behind it. */
const failedBuild: Scene = {
  name: "terminal",
  clock,
  displays: [laptop],
  apps: [
    terminal({ x: 520, y: 430, width: 876, height: 420 }, ["cd harbour", "npm run build"]),
    code({ x: 48, y: 56, width: 880, height: 600 }, misspeltProgram),
  ],
};

/** Notes for a recording, on a computer without an editor. */
const recording: Scene = {
  name: "recording",
  clock,
  displays: [laptop],
  apps: [notes({ x: 60, y: 60, width: 860, height: 620 })],
};

/** Another editor, with the user's own film open. */
const cutting: Scene = {
  name: "cutting",
  clock,
  displays: [laptop],
  apps: [premiere({ x: 60, y: 56, width: 1180, height: 760 })],
};

export const scenes = {
  charts: oneChart,
  letter,
  morning,
  evening,
  fair,
  meeting,
  editing,
  cutting,
  grading,
  recording,
  terminal: failedBuild,
};
export type SceneName = keyof typeof scenes;
/** As the viewer lists them. */
export const sceneLabels: Record<SceneName, string> = {
  charts: "A chart",
  letter: "A letter to answer",
  fair: "A poster and a letter",
  meeting: "A call",
  morning: "Morning, two displays",
  evening: "Evening, two displays",
  editing: "Final Cut Pro",
  grading: "DaVinci Resolve",
  recording: "A recording to edit",
  terminal: "A terminal with an error",
  cutting: "Premiere Pro",
};
/** The scenes for video editing, with the systems that their editor runs on. */
const VIDEO_SCENES: Partial<Record<SceneName, readonly System[]>> = {
  editing: ["mac"],
  cutting: ["mac", "windows"],
  grading: ["mac", "windows"],
  recording: ["mac", "windows"],
};

/** The scenes that make sense on a system. `video`: whether the run has video editing. */
export function scenesOn(system: System, { video }: { video: boolean }): SceneName[] {
  return Object.keys(sceneLabels)
    .filter(isSceneName)
    .filter((name) => {
      const systems = VIDEO_SCENES[name];
      return !systems || (video && systems.includes(system));
    });
}

export function isSceneName(name: string): name is SceneName {
  return Object.hasOwn(scenes, name);
}

import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { AxSpeakerWatch } from "./index.ts";
import { parseMicUse } from "../gates/mic-apps.ts";
import { owningAppPid, parseProcessTable } from "./process-table.ts";
import { createSceneRead } from "./scene-read.ts";
import { fromTeams } from "./teams.ts";

const elements = (labels: readonly string[], path = "") =>
  normalizeScene({
    granted: true,
    targets: labels.map((label) => ({ role: "AXStaticText", label, path })),
  }).targets;
const tiles = (...labels: string[]) => elements(labels, "Stage > Active speakers");

test.each([
  ["the one who speaks with the user", elements(["You and Ana Lima are speaking"]), "Ana Lima"],
  [
    "nobody if two are named, whoever was the latest",
    elements(["Ana is speaking", "Ben is speaking", "Latest speaker: Ana"]),
    null,
  ],
  ["the latest speaker", elements(["Latest speaker: Ben Okafor (Guest)"]), "Ben Okafor"],
  ["no one", elements(["No one is speaking"]), null],
  ["no sentence", elements(["The build server that we use is speaking"]), null],
  ["no guest who is called as the user is", elements(["Me (Guest) is speaking"]), null],
  ["nothing written in the chat", elements(["Ana is speaking"], "Meeting chat"), null],
  [
    "the one lit tile",
    tiles("Ana Lima, video on", "Ben, muted", "Ada (You), video on"),
    "Ana Lima",
  ],
  ["nobody if two tiles are lit", tiles("Ana Lima, video on", "Ben, video on"), null],
  ["a directory's name", tiles("Lima, Ana, video on"), "Lima, Ana"],
])("names %s", (_name, targets, name) => {
  expect(fromTeams(targets)?.name ?? null).toBe(name);
});

test("a turn gets the name of who spoke then, also after the end, and none across a gap", async () => {
  const clock = createTestClock();
  const began = clock.now();
  let shown = ["Ana Lima is speaking"];
  const watch = new AxSpeakerWatch({ clock, read: () => Promise.resolve(elements(shown)) });
  const turn = (from: number, to: number, channel: "you" | "them" = "them") => {
    const [startedAt, endedAt] = [began + from, began + to];
    return watch.nameTurn({
      channel,
      text: "",
      speaker: "Speaker 1",
      ts: endedAt,
      startedAt,
      endedAt,
    }).speaker;
  };
  watch.start();
  await clock.advance(5000);
  shown = [];
  await clock.advance(10_000);
  watch.halt();
  expect([turn(1000, 4000), turn(1000, 4000, "you"), turn(9000, 12_000)]).toEqual([
    "Ana Lima",
    "Speaker 1",
    "Speaker 1",
  ]);
  watch.start();
  expect(turn(1000, 4000)).toBe("Speaker 1");
  watch.halt();
  await clock.advance(1000);
  expect(clock.waiting).toBe(0);
});

test("only the window that shows the speakers is the call's, also while nobody speaks", async () => {
  const window = (index: number, title: string) => ({
    index,
    title,
    bounds: { x: 100 * index, y: 0, w: 90, h: 90 },
  });
  const speaker = { role: "AXStaticText", label: "Ana is speaking", win: 1 };
  const tile = { role: "AXGroup", label: "Ben, video on", win: 1 };
  const chat = { role: "AXGroup", label: "Ana, muted", win: 0 };
  const leave = { role: "AXButton", label: "Verlassen", nativeId: "hangup-button", win: 1 };
  let targets: object[] = [chat];
  const scene = createSceneRead({
    micApps: () => parseMicUse('[{"bundle":"com.microsoft.teams2","pid":7}]'),
    ownerPidOf: async (pid) => pid,
    axNameRead: async () => ({
      ...normalizeScene({
        granted: true,
        windows: [window(0, "Chat"), window(1, "Planning")],
        targets,
      }),
      available: true,
      ms: 1,
      menusSource: "none",
    }),
  });
  const bounds = () => ["Chat", "Planning"].map((title) => scene.windowBounds(title)?.x ?? null);
  expect(bounds()).toEqual([null, null]);
  for (const seen of [[chat, leave], [chat, tile], [chat], [speaker]]) {
    targets = seen;
    await scene.read();
    expect(bounds()).toEqual([null, 100]);
  }
});

test("a helper process belongs to its app, also inside another bundle", () => {
  const app = "/Applications/Microsoft Teams.app/Contents";
  const table = parseProcessTable(`    1     0 /sbin/launchd
  500     1 ${app}/MacOS/MSTeams
  501   500 ${app}/Helpers/Teams Helper.app/Contents/MacOS/Teams Helper
  502     1 ${app}/XPCServices/Audio.xpc/Contents/MacOS/Audio
  600     1 /usr/bin/rec`);
  expect([500, 501, 502, 600, 999].map((pid) => owningAppPid(pid, table))).toEqual([
    500, 500, 500, 600, 999,
  ]);
});

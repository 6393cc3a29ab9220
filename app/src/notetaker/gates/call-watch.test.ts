import { expect, test } from "vitest";
import { classifyMicApp, hostOf } from "../call-apps/index.ts";
import {
  type CallWatchInput,
  callWatchStep,
  captureStarted,
  needsFront,
  NO_CALLS,
  offerNotShown,
  recheckDelay,
} from "./call-watch.ts";
import { inProcessTree, parseMicUse } from "./mic-apps.ts";
import { offerText } from "./offer-text.ts";

const micUse = (...bundles: string[]) =>
  parseMicUse(
    JSON.stringify(bundles.map((bundle) => ({ bundle, name: "", pid: 7, legacy: false }))),
  );
const ZOOM = "us.zoom.xos";
const CHROME = "com.google.Chrome.helper";

/** Plays steps, each at a time in seconds, and returns what each decided. */
function watch() {
  let state = NO_CALLS;
  const at = (seconds: number, bundles: string[], input: Partial<CallWatchInput> = {}) => {
    const step = callWatchStep(state, {
      apps: micUse(...bundles),
      now: 1_000_000 + 1000 * seconds,
      capturing: false,
      offerOn: true,
      front: null,
      ...input,
    });
    state = step.state;
    return step.offer?.key ?? (step.ended ? "ended" : step.recheck ? "recheck" : "nothing");
  };
  return {
    at,
    answer: (key: string | null) => void (state = captureStarted(state, key)),
    notShown: (key: string) => void (state = offerNotShown(state, key)),
    needsFront: (bundles: string[]) =>
      needsFront(state, { apps: micUse(...bundles), capturing: false, offerOn: true }),
  };
}

test("a call is offered once, after 3 seconds, and again only after two minutes off the microphone", () => {
  const { at, notShown } = watch();
  expect([at(0, [ZOOM]), at(2.999, [ZOOM])]).toEqual(["recheck", "recheck"]);
  expect(at(3, [ZOOM])).toBe(ZOOM);
  notShown(ZOOM);
  expect([at(4, [ZOOM]), at(5, [ZOOM])]).toEqual([ZOOM, "nothing"]);
  expect([at(10, []), at(129, [ZOOM]), at(133, [ZOOM])]).toEqual(["nothing", "nothing", "nothing"]);
  expect([at(140, []), at(260, [ZOOM]), at(263, [ZOOM])]).toEqual(["nothing", "recheck", ZOOM]);
});

test("a browser is a call only in front on a meeting site", () => {
  const { at, needsFront: needs } = watch();
  const front = { bundle: "com.google.chrome", host: "meet.google.com" };
  expect(needs([CHROME])).toBe(true);
  expect(at(0, [CHROME], { front: { ...front, host: "docs.google.com" } })).toBe("recheck");
  expect(at(5, [CHROME])).toBe("recheck");
  expect(at(6, [CHROME], { front })).toBe(CHROME);
  expect(needs([CHROME])).toBe(false);
});

test("a recording from an offer ends 20 seconds after the call, and one started by hand does not", () => {
  const { at, answer } = watch();
  const capturing = { capturing: true };
  at(0, [ZOOM]);
  at(3, [ZOOM]);
  answer(ZOOM);
  expect([at(10, [], capturing), at(25, [ZOOM], capturing), at(30, [], capturing)]).toEqual(
    Array(3).fill("nothing"),
  );
  expect([at(49.999, [], capturing), at(50, [], capturing)]).toEqual(["nothing", "ended"]);
  expect([at(51, [ZOOM]), at(54, [ZOOM])]).toEqual(["recheck", ZOOM]);
  answer("never-offered");
  expect([at(60, [], capturing), at(90, [], capturing)]).toEqual(["nothing", "nothing"]);
  // Seen during a recording, so not offered after it.
  expect([at(91, ["com.hnc.Discord"], capturing), at(99, ["com.hnc.Discord"])]).toEqual([
    "nothing",
    "nothing",
  ]);
});

test("rechecks of an unchanged microphone slow down to one in 30 seconds", () => {
  const delays = [recheckDelay(0, false)];
  while (delays.length < 6) delays.push(recheckDelay(delays.at(-1) ?? 0, false));
  expect(delays).toEqual([3000, 6000, 12_000, 24_000, 30_000, 30_000]);
  expect(recheckDelay(30_000, true)).toBe(3000);
});

test.each([
  ["", "", "You joined a call"],
  ["", "Zoom.app", "You joined a call in Zoom"],
  ["Weekly\nreview", "Zoom", "Weekly review · Zoom"],
  ["Weekly review", "us.zoom.xos", "Weekly review"],
  ["x".repeat(100), "", `${"x".repeat(79)}…`],
])("the offer of %j in %j reads %j", (title, appName, line) => {
  expect(offerText({ title, appName, micName: "", bundle: ZOOM })).toBe(
    `Take notes on this call?\n${line}`,
  );
});

test.each([
  ["meet.google.com/abc?x=1", "meet.google.com"],
  ["HTTPS://Zoom.us./j/1", "zoom.us"],
  ["ftp://zoom.us", ""],
  ["localhost:3000", ""],
  ["zoom.us and more", ""],
  ["about:blank", ""],
])("the host of %j is %j", (address, host) => {
  expect(hostOf(address)).toBe(host);
});

test.each([
  ["com.microsoft.teams2.modulehost", "call"],
  ["ms-teams.exe", "call"],
  ["MSTeams_8wekyb3d8bbwe!MSTeams", "call"],
  ["jitsi meet.exe", "call"],
  ["msedge.exe", "browser"],
  ["com.apple.WebKit.GPU", "browser"],
  ["com.apple.VoiceMemos", "none"],
])("%s on the microphone is a %s", (bundle, kind) => {
  const [app] = micUse(bundle);
  expect(app && classifyMicApp(app).kind).toBe(kind);
});

test("a malformed report means nobody, and a loop of processes ends", () => {
  expect([parseMicUse("{"), parseMicUse("{}"), parseMicUse('[null, {"pid": 0.5}]')]).toEqual([
    [],
    [],
    [],
  ]);
  const rows = [
    { pid: 5, ppid: 4 },
    { pid: 4, ppid: 5 },
    { pid: 9, ppid: 8 },
    { pid: 8, ppid: 1 },
  ];
  expect([inProcessTree(5, 1, rows), inProcessTree(9, 8, rows)]).toEqual([false, true]);
});

test("the next call is offered, also if it began before the notes of the last one had ended", () => {
  const { at, answer } = watch();
  const TEAMS = "com.microsoft.teams2";
  const capturing = { capturing: true };
  at(0, [ZOOM]);
  at(3, [ZOOM]);
  answer(ZOOM);
  at(1800, [], capturing);
  expect([at(1810, [TEAMS], capturing), at(1820, [TEAMS], capturing)]).toEqual([
    "nothing",
    "ended",
  ]);
  expect(at(1824, [TEAMS])).toBe(TEAMS);
});

test.each([
  "net.whatsapp.WhatsApp",
  "WhatsApp.exe",
  "5319275A.WhatsAppDesktop_cv1g1gvanyjgm!App",
  "Telegram.exe",
  "Signal.exe",
])("a voice message in %s is not taken for a call", (app) => {
  const { at } = watch();
  expect([at(0, [app]), at(12, [app])]).toEqual(["recheck", "recheck"]);
  expect(at(30, [app])).not.toBe("recheck");
});

test("a meeting site that is installed as an app is a call of its browser", () => {
  const [app] = micUse(CHROME);
  const bundle = "com.google.Chrome.app.kjgfgldnnfoeklkmfkjfagphfepbbdan";
  const seen = app && classifyMicApp(app, { bundle, host: "meet.google.com" });
  expect(seen).toMatchObject({ confirmed: true, host: "meet.google.com" });
});

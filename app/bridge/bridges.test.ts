import { expect, test } from "vitest";
import { CHANNELS, PUSHES } from "./channels.ts";
import { createMainSurfaces } from "./main/surfaces.ts";
import { WEBRTC_NAMES, lockWebRtc } from "./main/webrtc-lock.ts";
import { createPanel } from "./panel/panel.ts";
import { createRenderEngine } from "./render-engine/engine.ts";
import { createStudio } from "./studio/studio.ts";
import { bindChannels } from "./wire.ts";

type Member = (...args: unknown[]) => unknown;

/** Builds all bridges over one recording shell. */
function openBridges() {
  const sent: { channel: string; args: unknown[]; kind: "request" | "message" }[] = [];
  const listeners = new Map<string, ((event: unknown, payload: never) => void)[]>();
  const bound = bindChannels({
    async invoke(channel, ...args) {
      sent.push({ channel, args: structuredClone(args), kind: "request" });
      return new Promise(() => {});
    },
    send: (channel, ...args) => {
      sent.push({ channel, args: structuredClone(args), kind: "message" });
    },
    on: (channel, listener) =>
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  });
  const pathOfFile = (file: File) => (file.name ? `/dropped/${file.name}` : "");
  const surfaces = {
    ...createMainSurfaces(bound, { platform: "darwin", pathOfFile }),
    panel: createPanel(bound, pathOfFile),
    studio: createStudio(bound),
  };
  const members = new Map<string, Member>();
  for (const [surface, object] of Object.entries(surfaces)) {
    for (const [name, member] of Object.entries(object)) {
      if (typeof member === "function") members.set(`${surface}.${name}`, member as Member);
    }
  }
  return {
    ...surfaces,
    members,
    sent,
    /** Returns the arguments of the single message that `call` sent. */
    sentBy: (call: () => unknown): unknown[] | undefined => {
      sent.length = 0;
      call();
      return sent[0]?.args;
    },
    push: (channel: string, payload?: unknown) => {
      for (const listener of listeners.get(channel) ?? []) {
        listener({ sender: "the way in" }, payload as never);
      }
    },
  };
}

test("every page channel has a bridge member bound only to it", () => {
  const { members, sent } = openBridges();
  const file = new File([], "a.pdf");
  for (const [channel, { member, kind }] of Object.entries(CHANNELS)) {
    sent.length = 0;
    members.get(member)?.(member === "ov.pathForFile" ? file : { any: "record" });
    expect(sent, member).toMatchObject([{ channel, kind }]);
  }
});

test("every push has a listener on its page's bridge, which receives only the payload", () => {
  const { members, push } = openBridges();
  for (const [channel, { member, to }] of Object.entries(PUSHES)) {
    if (to === "export") continue; // takes a port
    for (const name of member.split(", ")) {
      const heard: unknown[][] = [];
      const listener = (...args: unknown[]) => heard.push(args);
      members.get(name)?.(...(name === "ov.on" ? [channel, listener] : [listener]));
      push(channel, { n: 1 });
      expect(heard, `${channel} on ${name}`).toEqual([
        channel === "studio:state-changed" ? [] : [{ n: 1 }],
      ]);
    }
  }
});

test("a channel that is not for pages subscribes nothing", () => {
  const { ov, push } = openBridges();
  const heard: unknown[] = [];
  for (const channel of ["panel:state", "voice:text-delta", "constructor", "__proto__", 7]) {
    ov.on(channel as "notice", (payload) => heard.push(payload));
    push(String(channel), "leaked");
  }
  expect(heard).toEqual([]);
});

test("no member throws on hostile input, and none coerces it to true", () => {
  const { members, sent } = openBridges();
  const huge = "x".repeat(4_200_000);
  const poisoned: unknown = JSON.parse(
    `{"__proto__": {"approved": true, "yes": true}, "constructor": 1, "id": {"toString": 1}}`,
  );
  const hostile = [undefined, null, Number.NaN, -1, [[]], poisoned, Object.create(null)];
  const attacks = [
    ...hostile.map((value) => [value, value, value, value]),
    [huge],
    [() => {}, () => {}, () => {}],
    ["constructor", "__proto__", "toString"],
  ];
  for (const [name, member] of members) {
    if (name === "ov.on") continue;
    for (const args of attacks) {
      expect(() => {
        const answer = member(...args);
        if (answer instanceof Promise) answer.catch(() => {}); // only that call rejects
      }, name).not.toThrow();
    }
  }
  const consents = sent.flatMap(({ channel, args }) =>
    args.flatMap((arg) => yeses(arg).map((field) => `${channel} ${field}`)),
  );
  expect(consents).toEqual([]);
});

/** Returns the fields whose value is true. */
function yeses(arg: unknown): string[] {
  if (arg === true) return ["(argument)"];
  if (typeof arg !== "object" || arg === null) return [];
  return Object.entries(arg).flatMap(([field, value]) => (value === true ? [field] : []));
}

test("coerces arguments to their declared shape", () => {
  const { sentBy, cua, jobs, connectors, moxel, ov } = openBridges();
  const not = (value: unknown) => value as never;
  const env = new Uint8Array(20_000).fill(7);
  const long = "a".repeat(200);
  const cases: [name: string, call: () => unknown, args: unknown[] | undefined][] = [
    ["a text is no yes", () => cua.run("t", not("yes")), ["t", false, undefined]],
    ["nor is 1", () => cua.run("t", not(1), []), ["t", false, []]],
    ["true is", () => cua.run("t", true, not("plan")), ["t", true, undefined]],
    [
      "a run's options are rebuilt",
      () => cua.computerRun("t", true, { pid: 12.5, app: long, job: "x", extra: 1 }),
      ["t", true, { app: long.slice(0, 80) }],
    ],
    [
      "a job's box and resume",
      () => cua.computerRun("t", true, { pid: 7, job: { boxMs: Infinity, resume: long } }),
      ["t", true, { pid: 7, job: { resume: long.slice(0, 32) } }],
    ],
    ["no approval", () => jobs.start("j1"), [{ jobId: "j1", approve: {} }]],
    [
      "credits become a number",
      () => jobs.start("j1", { credits: not("12") }),
      [{ jobId: "j1", approve: { credits: 12 } }],
    ],
    [
      "a text ends at its cap",
      () => ov.clipboardWrite("x".repeat(4_200_000)),
      ["x".repeat(4_194_304)],
    ],
    ["a missing id is empty", () => jobs.stop(not(undefined)), [""]],
    ["a tool server's address", () => connectors.add({ url: not(5) }), [{ url: "" }]],
    [
      "a playback's generation",
      () => moxel.ttsPlayback("playing", not("x")),
      [{ state: "playing", gen: 0 }],
    ],
    [
      "a voice envelope",
      () => moxel.ttsEnvelope({ kind: "env", gen: 3, lane: long, env, extra: 1 }),
      [{ v: 1, kind: "env", gen: 3, lane: long.slice(0, 16), env: env.slice(0, 12_000) }],
    ],
    [
      "an envelope of another kind",
      () => moxel.ttsEnvelope({ kind: "env", gen: 3, env: [1, 2] }),
      [{ v: 1, kind: "env", gen: 3 }],
    ],
    ["no envelope", () => moxel.ttsEnvelope("env"), undefined],
    ["a dropped file is reported", () => ov.pathForFile(new File([], "a.pdf")), ["/dropped/a.pdf"]],
    ["one that lies nowhere is not", () => ov.pathForFile(new File([], "")), undefined],
  ];
  for (const [name, call, args] of cases) expect(sentBy(call), name).toEqual(args);
});

test("removes WebRTC from the bridge's world, even where it was already defined", () => {
  const world = { RTCPeerConnection: class {}, webkitRTCPeerConnection: class {} };
  Object.defineProperty(world, "RTCDataChannel", { value: class {}, configurable: false });
  Object.defineProperty(world, "RTCIceCandidate", { get: () => class {}, configurable: true });
  lockWebRtc(world);
  const left = WEBRTC_NAMES.filter((name) => Reflect.get(world, name) !== undefined);
  expect(left).toEqual(["RTCDataChannel"]); // a non-configurable property cannot be removed
  expect(Reflect.set(world, "RTCPeerConnection", class {})).toBe(false);
});

test("answers the export page's calls over the first port only", async () => {
  const { surface, takePort } = createRenderEngine();
  await expect(surface.stat("m1")).rejects.toThrow("no port");
  const { port1, port2 } = new MessageChannel();
  port2.onmessage = ({ data }) => {
    const { id, op, args } = data as { id: number; op: string; args: unknown[] };
    port2.postMessage(op === "stat" ? { id, ok: true, value: args } : { id, ok: false });
  };
  takePort(port1);
  takePort(new MessageChannel().port1);
  expect(await surface.stat(7)).toEqual(["7"]);
  await expect(surface.finish(new Uint8Array(1))).rejects.toThrow("refused");

  port2.postMessage({ type: "start", spec: "{}" });
  await surface.stat("after the start");
  const starts: unknown[] = [];
  surface.onStart((...start) => starts.push(start));
  expect(starts).toEqual([["{}", {}]]);
  port1.close();
});

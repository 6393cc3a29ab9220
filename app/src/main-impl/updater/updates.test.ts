import { expect, test } from "vitest";
import type { UpdateState, UpdateStatus } from "#bridge/types/update.ts";
import type { CardAsk } from "#main/overlay/card-desk/contract.ts";
import { type BusyReason, createBusy } from "../core/status.ts";
import { createState } from "../state.ts";
import {
  answerRefusal,
  checkAndTell,
  installUpdateNow,
  runRequiredUpdate,
  type UpdateDeps,
  whyBusy,
} from "./updates.ts";

function app(status: UpdateStatus, { busy = [] as BusyReason[], checked = status } = {}) {
  const said: string[] = [];
  const opened: string[] = [];
  const state = {
    status,
    enabled: true,
    version: null,
    percent: 0,
    error: null,
    poisoned: false,
  } satisfies UpdateState as UpdateState;
  const probes = createBusy({ busy: false });
  for (const reason of busy) probes.contribute({ [reason]: () => true });
  const updater: UpdateDeps["updater"] = {
    state: () => state,
    async check() {
      state.status = checked ?? "current";
      return state;
    },
    async download() {
      if (busy.length === 0) state.status = "downloading";
      return state;
    },
    markRequired: () => state,
    setEnabled() {},
    installNow: () => state.status === "ready" && busy.length === 0,
    keepInstaller() {},
    stop() {},
    feedUrl: null,
  };
  const root = {
    updater,
    busy: probes,
    cards: { ask: ({ card }: CardAsk) => said.push(Object(card).text), noteRaise() {} },
    state: createState(),
    send: (_channel: string, payload: unknown) => void said.push(Object(payload).message),
    shell: { shell: { openExternal: async (address: string) => void opened.push(address) } },
  };
  return { root: root as unknown as UpdateDeps, said, opened };
}

test("names the first busy reason, and ignores a probe that throws", () => {
  const { root } = app("ready", { busy: ["answer", "notes"] });
  expect(whyBusy(root)).toBe("notes");
  const broken = () => {
    throw new Error("no");
  };
  root.busy = { ...createBusy(root.state), notes: broken };
  expect(whyBusy(root)).toBeNull();
});

test("a restart waits for work and says why, but is silent when there is nothing to install", () => {
  const busy = app("ready", { busy: ["export"] });
  expect(installUpdateNow(busy.root)).toMatchObject({ ok: false, why: "export" });
  expect(busy.said).toEqual([]);
  const { line } = installUpdateNow(busy.root, { tell: true });
  expect(busy.said).toEqual([line]);
  const { root } = app("ready", { busy: ["dictation"] });
  expect(installUpdateNow(root)).toMatchObject({
    ok: false,
    line: expect.stringMatching(/dictation/),
  });
  expect(installUpdateNow(app("current").root, { tell: true })).toEqual({ ok: false });
  expect(installUpdateNow(app("ready").root)).toEqual({ ok: true });
});

test.each([
  { at: "idle", checked: "available", answer: { ok: true, step: "download" }, page: false },
  { at: "idle", checked: "current", answer: { ok: true, step: "open-page" }, page: true },
  { at: "idle", checked: "idle", answer: { ok: false, step: "check" }, page: false },
  { at: "ready", answer: { ok: true, step: "install" }, page: false },
  { at: "downloading", answer: { ok: true, step: "wait" }, page: false },
  { at: "inert", answer: { ok: true, step: "open-page" }, page: true },
] as const)("too old, with the updater at $at: $answer", async ({ at, answer, page, ...more }) => {
  const { root, opened } = app(at, more);
  expect(await runRequiredUpdate(root)).toEqual(answer);
  expect(opened).toEqual(page ? [expect.stringMatching(/\/download$/)] : []);
});

test("too old while the app is busy: the download waits and says so", async () => {
  const { root } = app("available", { busy: ["notes"] });
  expect(await runRequiredUpdate(root)).toEqual({ ok: false, step: "busy" });
});

test.each([
  { at: "available", busy: [], says: [/on its way/], isComing: true },
  { at: "available", busy: ["notes"], says: [/^Couldn’t get the update/], isComing: false },
  {
    at: "ready",
    busy: ["notes"],
    says: [/^Restart .+once your notes are finished/],
    isComing: false,
  },
  { at: "ready", busy: [], says: [], isComing: false },
] as const)(
  "Update on a refusal's card, with the updater at $at and busy with $busy",
  async (row) => {
    const { root, said } = app(row.at, { busy: [...row.busy] });
    expect(await answerRefusal(root)).toBe(row.isComing);
    expect(said).toEqual(row.says.map((line) => expect.stringMatching(line)));
  },
);

test.each([
  { checked: "current", says: [/up to date/], isComing: false },
  { checked: "downloading", says: [/on its way/], isComing: true },
  { checked: "error", says: [/^Couldn’t check/], isComing: false },
  { checked: "ready", says: [], isComing: false },
] as const)(
  "a check from the menu that ends with $checked",
  async ({ checked, says, isComing }) => {
    const { root, said } = app("idle", { checked });
    expect(await checkAndTell(root)).toBe(isComing);
    expect(said).toEqual(says.map((line) => expect.stringMatching(line)));
  },
);

test("a failed check of a build that is too old is left to the visible page, which offers Update", async () => {
  const { root, said } = app("idle");
  const failed = {
    ...root.updater.state(),
    status: "error",
    required: { minClient: null },
  } as const;
  root.updater.check = async () => failed;
  await checkAndTell(root);
  expect(said).toEqual([]);
  root.state.notchMode = true;
  await checkAndTell(root);
  expect(said).toHaveLength(1);
});

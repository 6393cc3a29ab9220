import { expect, test } from "vitest";
import { clockMsg, endMsg, envMsg, isVoiceMsg, MAX_ENV, startMsg } from "./messages.ts";

const line = { gen: 7, lane: "blob", at: 1_000 } as const;
const start = startMsg(line);
const levels = envMsg({ ...line, env: Uint8Array.of(50) });

test.each([
  { name: "a hop within the tolerance", message: { ...start, hopMs: 1.9999995 }, ok: true },
  { name: "an end without stamp or lane", message: { v: 1, kind: "end", gen: 1 }, ok: true },
  { name: "a hop too short", message: { ...start, hopMs: 1.99 }, ok: false },
  { name: "a hop too long", message: { ...start, hopMs: 50.5 }, ok: false },
  { name: "generation 0", message: { ...start, gen: 0 }, ok: false },
  { name: "another version", message: { ...start, v: 2 }, ok: false },
  { name: "an unknown kind", message: { ...start, kind: "pause" }, ok: false },
  { name: "a start without a stamp", message: { ...start, at: undefined }, ok: false },
  { name: "a start with levels", message: { ...levels, kind: "start" }, ok: false },
  { name: "an end with levels", message: { ...levels, kind: "end" }, ok: false },
  { name: "an end on an unknown lane", message: { ...start, kind: "end", lane: "x" }, ok: false },
  { name: "a level over 100", message: { ...levels, env: Uint8Array.of(101) }, ok: false },
  { name: "levels as a plain list", message: { ...levels, env: [50] }, ok: false },
  { name: "null", message: null, ok: false },
])("checks $name", ({ message, ok }) => {
  expect(isVoiceMsg(message)).toBe(ok);
});

test("the builders limit the levels and the rate", () => {
  const env = new Uint8Array(MAX_ENV + 5).fill(255);
  const message = envMsg({ ...line, rate: 2, env });
  expect([message.env.length, message.env[0], message.hopMs, env[0]]).toEqual([
    MAX_ENV,
    100,
    5,
    255,
  ]);
  expect(clockMsg({ ...line, rate: 8 }).hopMs).toBe(2);
});

test("the builders refuse what a receiver would drop", () => {
  expect(() => startMsg({ ...line, gen: 0 })).toThrow(TypeError);
  expect(() => clockMsg({ ...line, at: NaN })).toThrow(TypeError);
  expect(() => endMsg({ gen: 1, reason: "Stopped!" })).toThrow(TypeError);
});

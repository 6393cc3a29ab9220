import { expect, test, vi } from "vitest";
import { parseYesNo, verifyLanding } from "./landing-verify.ts";

test.each([
  { reply: "Yes.", is: true },
  { reply: "It’s hard to say", is: null },
  { reply: "it's there", is: true },
  { reply: "I think yes, that is it", is: true },
  { reply: "Nope", is: false },
  { reply: "yesterday", is: null },
  { reply: "maybe yes, maybe no", is: null },
  { reply: "", is: null },
])("“$reply” is $is", ({ reply, is }) => {
  expect(parseYesNo(reply)).toBe(is);
});

const point = {
  grounded: true,
  groundLabel: "Share",
  bounds: { x: 5, y: 50, w: 40, h: 20 },
} as const;
const moved = { ...point, bounds: { x: 205, y: 50, w: 40, h: 20 } };

test("re-resolves a point that missed and verifies it once more", async () => {
  const askVision = vi.fn().mockResolvedValueOnce("no").mockResolvedValueOnce("yes");
  const answer = await verifyLanding(point, { askVision, reResolve: async () => moved });
  expect(answer).toEqual({ verified: true, point: moved, attempts: 2 });
  expect(askVision.mock.calls).toEqual([
    [{ label: "Share", box: { x: 0, y: 38, w: 64, h: 44 } }],
    [{ label: "Share", box: { x: 193, y: 38, w: 64, h: 44 } }],
  ]);
});

test.each([
  {
    said: "nothing to compare it with",
    point: null,
    eyes: {},
    is: { verified: null, reason: "not-grounded", attempts: 0 },
  },
  {
    said: "no vision call is supplied",
    point,
    eyes: {},
    is: { verified: null, reason: "no-verifier" },
  },
  {
    said: "eyes that fail",
    point,
    eyes: { askVision: () => Promise.reject(new Error("late")) },
    is: { verified: null, reason: "vision-error", attempts: 1 },
  },
  {
    said: "a no, and no other place",
    point,
    eyes: { askVision: async () => "no", reResolve: () => Promise.reject(new Error("gone")) },
    is: { verified: false, attempts: 1 },
  },
  {
    said: "a no twice",
    point,
    eyes: { askVision: async () => "no", reResolve: async () => moved },
    is: { verified: false, point: moved, attempts: 2 },
  },
])("$said", async ({ point: at, eyes, is }) => {
  expect(await verifyLanding(at, eyes)).toMatchObject(is);
});

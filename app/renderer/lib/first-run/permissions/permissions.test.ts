// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFace, type GrantKind } from "../../words/platform-face.ts";
import { PermFlow } from "./index.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function startFlow(prompts = true) {
  const grants = {
    microphone: "not-determined",
    screen: "denied",
    accessibility: "not-determined",
  };
  const calls: string[] = [];
  const status = vi.fn(async (): Promise<typeof grants | null> => ({ ...grants }));
  const flow = PermFlow.createPermFlow({
    request: async (kind) => calls.push(`request ${kind}`),
    openSettings: async (kind) => calls.push(`open ${kind}`),
    status,
    onChange: (kind, phase) => calls.push(`${kind} ${phase}`),
    prompts,
  });
  await flow.refresh();
  calls.length = 0; // the first read
  return { flow, grants, calls, status };
}

test("waits while the system's box is in front, then follows the grant", async () => {
  const { flow, grants, calls } = await startFlow();
  flow.act("screen");
  flow.left();
  await vi.advanceTimersByTimeAsync(10_000);
  grants.screen = "granted";
  await vi.advanceTimersByTimeAsync(1000);
  expect(calls).toEqual(["screen waiting", "request screen", "screen granted"]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(vi.getTimerCount()).toBe(0);
});

test("offers the settings when the request showed nothing", async () => {
  const { flow, calls } = await startFlow();
  flow.act("accessibility");
  await vi.advanceTimersByTimeAsync(2999);
  expect(flow.phase("accessibility")).toBe("waiting");
  await vi.advanceTimersByTimeAsync(1);
  flow.act("accessibility");
  expect(calls.slice(2)).toEqual([
    "accessibility denied",
    "accessibility waiting",
    "open accessibility",
  ]);
});

test("stops polling after three minutes, and still settles after a return whose first read fails", async () => {
  const { flow, status } = await startFlow();
  flow.act("microphone");
  flow.left();
  await vi.advanceTimersByTimeAsync(182_000);
  expect(vi.getTimerCount()).toBe(0);
  status.mockResolvedValueOnce(null);
  await flow.refresh(true);
  expect(flow.phase("microphone")).toBe("waiting");
  await flow.refresh();
  expect(flow.phase("microphone")).toBe("denied");
});

test("opens the settings at the first press where the system has no box, and ignores answers after dispose", async () => {
  const { flow, grants, calls } = await startFlow(false);
  flow.act("microphone");
  grants.microphone = "granted";
  const late = flow.refresh(true);
  flow.dispose();
  await late;
  expect(calls).toEqual(["microphone waiting", "open microphone"]);
});

test.each([
  { platform: "mac", phase: "idle", label: "Allow…", acts: true, hint: "" },
  { platform: "mac", phase: "waiting", label: "Waiting for macOS…", acts: false, hint: "" },
  { platform: "mac", phase: "denied", label: "Open System Settings", acts: true, hint: "+ button" },
  { platform: "mac", phase: "granted", label: "", acts: false, hint: "" },
  {
    platform: "windows",
    phase: "restricted",
    label: "Open microphone settings",
    acts: true,
    hint: "desktop apps",
  },
] as const)("a $phase row on $platform", ({ platform, phase, label, acts, hint }) => {
  const pressed: GrantKind[] = [];
  const spec = { kind: "screen", title: "Screen", line: "", about: "", row: true } as const;
  const { row, button, update } = PermFlow.buildRow(spec, document, (kind) => pressed.push(kind));
  update(PermFlow.rowView("screen", "waiting"));
  update(PermFlow.rowView("screen", phase, createFace(platform)));
  button.click();
  expect([button.textContent, button.disabled, pressed.length > 0]).toEqual([label, false, acts]);
  expect(row.querySelector(".fr-perm-hint")?.textContent).toContain(hint);
  expect(button.hasAttribute("aria-describedby")).toBe(hint !== "");
});

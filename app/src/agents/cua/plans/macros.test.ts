import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createMacroStore, MACROS_KEY, sanitizeSteps } from "./macros.ts";

function setUp(stored?: string) {
  const entries = new Map<string, string>(stored === undefined ? [] : [[MACROS_KEY, stored]]);
  let refusal = "";
  const store = createMacroStore(
    {
      get(name) {
        const value = entries.get(name);
        if (refusal) return { ok: false, reason: "auth-failed" };
        return value === undefined ? { ok: false, reason: "not-found" } : { ok: true, value };
      },
      put(name, value) {
        entries.set(name, value);
        return { ok: true };
      },
    },
    createTestClock(),
  );
  return { store, entries, lock: () => (refusal = "auth-failed"), unlock: () => (refusal = "") };
}

const SAVE = {
  name: "",
  task: "save it",
  app: "Notes",
  steps: [{ verb: "click", target: "Save" }],
};

test("a macro is listed without its steps, replayed with them, and deleted once", () => {
  const { store } = setUp();
  const saved = store.add(SAVE);
  const id = saved.ok ? saved.id : "";
  expect(store.list()).toMatchObject([{ id, name: "Macro", app: "Notes", steps: 1 }]);
  expect(store.get(id)?.steps).toEqual([{ verb: "click", target: "Save" }]);
  expect([store.delete(id), store.delete(id)]).toEqual([
    { ok: true },
    { ok: false, reason: "not-found" },
  ]);
});

test("a library that cannot be read now is not lost by the next macro", () => {
  const { store, lock, unlock } = setUp();
  store.add(SAVE);
  lock();
  expect(store.add(SAVE)).toEqual({ ok: false, reason: "auth-failed" });
  unlock();
  expect(store.list()).toHaveLength(1);
});

test("a library of another version is kept beside the new one", () => {
  const newer = JSON.stringify({ v: 2, macros: [{ id: "a" }] });
  const { store, entries } = setUp(newer);
  expect(store.list()).toEqual([]);
  store.add(SAVE);
  expect(store.list()).toHaveLength(1);
  expect([...entries.values()]).toContain(newer);
});

test("only steps that a plan could hold are stored", () => {
  const steps = [
    { verb: "click", target: " " },
    { verb: "press", keys: "" },
    { verb: "drag" },
    null,
    { verb: "open_url", url: "http://example.org" },
    { verb: "open_url", url: "https://ada:secret@example.org" },
    { verb: "open_url", url: "https://example.org" },
    { verb: "wait", ms: 7000 },
    { verb: "wait", ms: -5 },
    { verb: "scroll", direction: "left" },
  ];
  expect(sanitizeSteps(steps)).toEqual([
    { verb: "open_url", url: "https://example.org/" },
    { verb: "wait", ms: 5000 },
    { verb: "wait", ms: 0 },
    { verb: "scroll", direction: "down" },
  ]);
});

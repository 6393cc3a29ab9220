/*
 * Runs both ends of a crossing in one world over a shared detached element, so what the bridge end
 * exposes can be compared directly with what the page end receives. Each test exposes a value,
 * then inspects the copy or calls the proxies in it.
 */
import { expect, test } from "vitest";
import { createCrossing, EXPOSE } from "./crossing.ts";

/** Returns what the page receives when the bridge exposes this value. */
function exposed(api: unknown): unknown {
  const wire = document.createElement("i");
  const bridge = createCrossing(wire, "bridge");
  const page = createCrossing(wire, "page");
  let got: unknown;
  // The offer must precede the call, which finds its function by id. Events dispatch
  // synchronously, so `got` is set before the return.
  page.offer((value) => void (got = value), EXPOSE);
  bridge.call(EXPOSE, [api]);
  return got;
}
function call(value: unknown, ...args: unknown[]): unknown {
  if (typeof value !== "function") throw new Error("not a function");
  return Reflect.apply(value, undefined, args);
}

test("data is copied, including files, bytes and cycles", () => {
  const file = new File(["ink"], "ink.txt");
  // The computed key makes an own property; a plain `__proto__: 1` would be dropped.
  const sent: Record<string, unknown> = { file, bytes: new Uint8Array([1, 2]), ["__proto__"]: 1 };
  sent["self"] = sent;
  const got = Object(exposed(sent));
  expect(got).not.toBe(sent);
  expect(got.self).toBe(got);
  expect(got.file).toBeInstanceOf(File);
  expect([...got.bytes]).toEqual([1, 2]);
});

test("functions return synchronously, accept callbacks, and keep their error messages", () => {
  const got = exposed([
    (a: number, twice: (n: number) => number) => twice(a) + 1,
    () => {
      throw new Error("no ink");
    },
  ]);
  const [add, fails] = Array.isArray(got) ? got : [];
  // The callback crosses back while the outer call is running: 4 doubles to 8, plus 1 is 9.
  expect(call(add, 4, (n: number) => n * 2)).toBe(9);
  expect(() => call(fails)).toThrow("no ink");
});

test("promises settle on the other side", async () => {
  const got = Object(
    exposed({ good: Promise.resolve({ n: 1 }), bad: () => Promise.reject(new Error("later")) }),
  );
  await expect(got.good).resolves.toEqual({ n: 1 });
  await expect(call(got.bad)).rejects.toThrow("later");
});

test("a function passed back keeps its identity", () => {
  const own = () => 1;
  let back: unknown;
  const take = exposed({ own, take: (fn: unknown) => void (back = fn) });
  call(Object(take).take, Object(take).own);
  expect(back).toBe(own);
});

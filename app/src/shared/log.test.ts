import { afterEach, expect, test, vi } from "vitest";
import { setRealPackaged } from "./build-policy.ts";
import { attempt } from "./errors.ts";
import { createLog } from "./log.ts";

function captureLines(level: "log" | "warn" | "error"): unknown[] {
  const lines: unknown[] = [];
  vi.spyOn(console, level).mockImplementation((line) => void lines.push(line));
  return lines;
}

afterEach(() => {
  vi.unstubAllEnvs();
  setRealPackaged(null);
});

const circular: Record<string, unknown> = {};
circular["self"] = circular;

test.each([
  { name: "a query string", detail: "wss://a.test/?token=SECRET&n=1", kept: "&n=1" },
  { name: "a header in a record", detail: { auth: "Bearer SECRET.abcdef" }, kept: '"auth"' },
  { name: "a URL's password", detail: new Error("http://me:SECRET@a.test"), kept: "@a.test" },
  {
    name: "an API key in an error's cause",
    detail: new Error("failed", { cause: new Error("bad key sk-SECRET0123456789") }),
    kept: "caused by Error: bad key",
  },
  { name: "a value that cannot be printed", detail: circular, kept: "[unprintable]" },
])("writes a tagged line without secrets for $name", ({ detail, kept }) => {
  const lines = captureLines("error");
  createLog("auth").error("refresh failed:", detail);
  expect(lines).toEqual([expect.stringMatching(/^\[auth\] refresh failed: /)]);
  expect(lines[0]).toContain(kept);
  expect(lines[0]).not.toContain("SECRET");
});

test.each([
  { debug: "", packaged: false, expected: [] },
  { debug: "1", packaged: false, expected: ["[ask] enter"] },
  { debug: "1", packaged: true, expected: [] },
])("debug lines with switch $debug, packaged $packaged", ({ debug, packaged, expected }) => {
  const lines = captureLines("log");
  vi.stubEnv("OTTERVALE_DEBUG", debug);
  setRealPackaged(packaged);
  createLog("ask").debug("enter");
  expect(lines).toEqual(expected);
});

test("attempt names a failing call, omits the error's message, and does not flood the log", () => {
  const lines = captureLines("warn");
  const spokenInLogTest = "private words";
  for (let tick = 0; tick < 500; tick++)
    expect(attempt(() => JSON.parse(spokenInLogTest))).toBeUndefined();
  expect(lines).toEqual([
    expect.stringMatching(/^\[attempt\] .*JSON\.parse\(spokenInLogTest\) threw SyntaxError/),
    expect.stringContaining("10 times"),
    expect.stringContaining("100 times"),
  ]);
  expect(lines.join()).not.toContain("private");

  attempt(() => new URL(spokenInLogTest));
  expect(lines.at(-1)).toContain("TypeError ERR_INVALID_URL");
});

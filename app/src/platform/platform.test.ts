import fs from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createAbsentAdapter } from "./absent.ts";
import { liveMethods } from "./contract.ts";
import { fileIdentity } from "./file-identity.ts";
import { runFailure, systemIo } from "./io.ts";
import { pickAdapter } from "./index.ts";
import { nearName } from "./near-name.ts";

test.each(["darwin", "win32", "linux"])(
  "on %s every method is there, as the contract says",
  (os) => {
    const adapter = pickAdapter(os);
    const methods = liveMethods();
    expect(methods).not.toHaveLength(0);
    for (const [area, name, entry] of methods) {
      const method: unknown = Reflect.get(Reflect.get(adapter, area), name);
      expect(method, `${area}.${name}`).toBeTypeOf("function");
      expect(method, `${area}.${name}`).toHaveLength(entry.args.length);
    }
    expect(Object.values(adapter).every(Object.isFrozen)).toBe(true);
  },
);

test("the absent adapter returns each method's own unsupported result", async () => {
  const absent = createAbsentAdapter();
  const refused = await absent.permissions.askMicrophone();
  expect(refused).toEqual({ ok: false, reason: "unsupported" });
  Object.assign(refused, { reason: "changed" });
  expect(await absent.permissions.askMicrophone()).toEqual({ ok: false, reason: "unsupported" });
  await expect(absent.screen.axRun([])).rejects.toThrow("unsupported");
  expect(() => absent.video.spawnRender("", [])).toThrow("unsupported");
  expect(absent.permissions.mediaStatus("screen")).toBeNull();
  expect(absent.calendar.calendarAddon()).toEqual({ addon: null, error: null });
  const part = { a: { b: { args: [], kind: "value", live: true, absent: false } } } as const;
  expect(createAbsentAdapter(part).a.b()).toBe(false);
});

test.each([
  ["After Effects", "Adobe After Effects 2026", true],
  ["Adobe Photoshop 2025", "photoshop", true],
  ["Photo", "Photoshop", false],
  ["", "Photoshop", false],
])("%j beside %j: %s", (a, b, near) => {
  expect(nearName(a, b)).toBe(near);
  expect(nearName(b, a)).toBe(near);
});

test("distinguishes two files by every digit of their inode numbers", () => {
  const at = (ino: unknown) => {
    const status = () => ({ dev: 5n, ino });
    return fileIdentity({ statSync: status, lstatSync: status }, "/Volumes/CARD/clip.mov");
  };
  expect(at(9007199254740993n)).toBe("5:9007199254740993");
  expect(at(0n)).toBe("5:0:/Volumes/CARD/clip.mov");
  expect(at(9007199254740992)).toBeNull(); // rounded already
});

const folder = testFolder();

test("resolves a link to its target, unless the link itself is requested", () => {
  const [file, way] = [folder("file"), folder("way")];
  fs.writeFileSync(file, "");
  fs.symlinkSync(file, way);
  const { dev, ino } = fs.statSync(file);
  expect(fileIdentity(fs, way)).toBe(`${dev}:${ino}`);
  expect(fileIdentity(fs, way, { link: true })).not.toBe(`${dev}:${ino}`);
  expect(fileIdentity(fs, folder("gone"))).toBeNull();
});

test.each([
  {
    said: "ends with a code",
    program: "sh",
    args: ["-c", "echo so far; exit 3"],
    is: { reason: "failed", exitCode: 3, stdout: "so far\n" },
  },
  {
    said: "is not there",
    program: "/no/such/tool",
    args: [],
    is: { reason: "spawn-failed", exitCode: null },
  },
  {
    said: "takes too long",
    program: "sleep",
    args: ["9"],
    is: { reason: "timeout", exitCode: null },
  },
  { said: "says too much", program: "sh", args: ["-c", "seq 99999"], is: { reason: "failed" } },
])("a program that $said, awaited or not", async ({ program, args, is }) => {
  const io = systemIo();
  const options = { timeout: program === "sleep" ? 300 : 20_000, maxBuffer: 10_000 };
  const awaited = await io.run(program, args, options).catch(runFailure);
  expect(awaited).toMatchObject(is);
  let waited: unknown;
  try {
    io.runSync(program, args, options);
  } catch (error) {
    waited = runFailure(error);
  }
  expect(waited).toMatchObject(is);
});

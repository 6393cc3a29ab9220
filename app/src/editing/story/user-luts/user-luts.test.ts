/*
 * Runs the LUT registry and the writer of a film's cubes against real files in a test folder.
 * Small generated cubes stand in for LUTs, and one number in their rows gives each its own content
 * and so its own hash and id. The tests go from refusals at registration, through the order, the
 * limit and the checks before use, to a registry file that is foreign or broken. The last two
 * cover registering by a catalog name and writing a film's own cubes.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import {
  checkLut,
  listLuts,
  lutsForPlan,
  readLutLattice,
  registerFromCatalog,
  registerLut,
  removeLut,
  writeStoryLuts,
} from "./index.ts";

const folder = testFolder();
/**
 * A function, so that the folder is asked for while a test runs. The clock stands at 0, which
 * makes the name of a registry set aside predictable: `luts.json.corrupt-0`.
 */
const deps = () => ({ file: folder("editing", "luts.json"), now: () => 0 });

/**
 * `blue` changes the bytes and so the id; two cubes with the same arguments count as one LUT. Size
 * 2 gives 8 rows, size 33 gives 35,937.
 */
function cube(size = 2, blue = 0): string {
  const rows = Array.from({ length: size ** 3 }, () => `0 0.5 ${blue}`);
  return [`LUT_3D_SIZE ${size}`, ...rows, ""].join("\n");
}

/**
 * Writes over a file of the same name, which is how a test changes a LUT after it was registered.
 */
function put(name: string, text = cube()): string {
  writeFileSync(folder(name), text);
  return folder(name);
}

test.each([
  { name: "Look.cube", why: "say which footage the LUT is for" },
  { name: "Look.cube", input: "slog3", why: '"slog3" is not a colour mode Ottervale knows' },
  {
    name: "Apple Log 2 to Rec709.cube",
    input: "apple-log",
    why: "the file's name says it is for apple-log-2, not apple-log",
  },
  { name: "Look.cube", input: "rec709", role: "grade", why: "a LUT is an input or a look" },
  { name: "Look.3dl", input: "rec709", why: "only .cube LUTs are registered" },
  { name: "../Look.cube", input: "rec709", why: "the LUT must be an absolute path" },
  {
    name: "Curve.cube",
    input: "rec709",
    text: "LUT_1D_SIZE 2\n0 0 0\n1 1 1",
    why: "not a 3D .cube: a 1D",
  },
])("refuses $name for $input: $why", async ({ name, why, text, ...more }) => {
  // Put together as text, because joining the parts with node:path would resolve the "..". The
  // result is absolute and still refused, since it steps back.
  const path = name.startsWith("..") ? `${folder("luts")}/${name}` : put(name, text);
  await expect(registerLut({ path, ...more }, deps())).rejects.toThrow(why);
  expect(await listLuts(deps())).toEqual([]);
});

test("a LUT is its content: registered again, it moves to the end and is there once", async () => {
  // No input is given, so the file name decides it. The role follows from that: anything but
  // rec709 becomes an input LUT.
  const first = await registerLut({ path: put("SLog3 to 709.CUBE") }, deps());
  expect(first).toMatchObject({ input: "s-log3", role: "input", label: "SLog3 to 709", size: 2 });
  const other = put("Warm.cube", cube(2, 1));
  await registerLut({ path: other, input: "rec709" }, deps());
  // Has the bytes of the first LUT, hence the same id: the older entry is dropped and this one is
  // added at the end, with its own path and label.
  await registerLut({ path: put("Copy.cube"), input: "s-log3", label: " My\nlook " }, deps());
  const { luts } = await lutsForPlan(deps());
  expect(luts.map(({ label, role }) => [label, role])).toEqual([
    ["Warm", "look"],
    ["My look", "input"],
  ]);
  expect(await removeLut(first.id, deps())).toBe(true);
  // The id is gone by now, so the edit returns null and the registry file is not written again.
  expect(await removeLut(first.id, deps())).toBe(false);
});

test("LUTs that are registered at the same moment are all kept, up to the limit", async () => {
  // `i` goes into the rows to give 65 different ids. With equal content they would collapse into
  // one entry and the limit would not be reached.
  const add = (i: number) =>
    registerLut({ path: put(`${i}.cube`, cube(2, i)), input: "rec709" }, deps());
  // All of these share one registry path and queue behind each other. Without the queue, several
  // would read the same old list and the last write would drop the others' entries.
  await Promise.all(Array.from({ length: 64 }, (_, i) => add(i)));
  await expect(add(64)).rejects.toThrow("at most 64 LUTs");
  expect(await listLuts(deps())).toHaveLength(64);
});

test("a LUT that changed or went is named as missing, and never measured through", async () => {
  const lut = await registerLut({ path: put("Night.cube"), input: "rec709" }, deps());
  expect((await readLutLattice(lut)).size).toBe(2);
  // Same path, other bytes: the hash that was noted at registration no longer fits.
  put("Night.cube", cube(2, 1));
  const why = "the file changed since you registered it";
  expect(await lutsForPlan(deps())).toEqual({
    luts: [],
    missing: [{ id: lut.id, label: "Night", why }],
  });
  // Reading the table throws where checkLut answers with a reason, so a caller can't get the table
  // of the changed file.
  await expect(readLutLattice(lut)).rejects.toThrow("the LUT changed since it was registered");
  rmSync(lut.path);
  expect(await checkLut(lut)).toEqual({ ok: false, why: "the file is gone" });
});

test("another version's registry is set aside, and one that can't be read is left alone", async () => {
  // Throws if the folder exists, so this test needs to start without the registry of an earlier
  // one.
  mkdirSync(folder("editing"));
  const { file } = deps();
  writeFileSync(file, '{"v":2,"luts":[1]}');
  // Listing takes version 2 as an empty registry but does not move the file. That happens at the
  // next change, just before the new file is written.
  expect(await listLuts(deps())).toEqual([]);
  await registerLut({ path: put("Night.cube"), input: "rec709" }, deps());
  expect(readFileSync(`${file}.corrupt-0`, "utf8")).toBe('{"v":2,"luts":[1]}');

  writeFileSync(file, "half a regis");
  // The cube itself is fine. Parsing the registry throws before the edit and the rename, so the
  // broken text stays where it is.
  await expect(
    registerLut({ path: folder("Night.cube"), input: "rec709" }, deps()),
  ).rejects.toThrow();
  expect(readFileSync(file, "utf8")).toBe("half a regis");
});

test.each([
  { said: "my look", ok: true },
  { said: "night", why: null },
  { said: "twice", why: "more than one of your Custom LUTs has that name" },
  { said: "broken", why: "not a 3D .cube: no LUT_3D_SIZE" },
  { said: "…", why: null },
])("registers the Custom LUT called “$said”: $why", async ({ said, ok = false, why }) => {
  // The default file need not exist: the entries that use it are turned down by source or by a
  // double name before a file is opened.
  const custom = (name: string, more = {}) => {
    const file = folder(`${name}.cube`);
    return { name, pack: null, source: "custom", format: "cube", file, ...more };
  };
  // A catalog entry passes no input on, so both file names must tell it. The broken one gets past
  // that step and fails at its content.
  const file = put("Apple Log to 709.cube");
  const broken = put("S-Log3 to 709.cube", "0 0 0");
  const luts = [
    custom("My_Look!", { file }),
    custom("night", { source: "camera" }),
    custom("Twice"),
    custom("twice"),
    custom("Broken", { file: broken }),
  ];
  // "my look" finds "My_Look!" because case and punctuation are dropped from both. "…" leaves an
  // empty key, which matches nothing.
  const answer = await registerFromCatalog(said, luts, deps());
  expect(answer).toMatchObject(ok ? { ok, entry: { label: "My_Look!" } } : { ok, why });
});

test("writes a film's cubes whole, once, and over nothing else", async () => {
  const text = cube(33);
  const write = (name: string, more = {}) => writeStoryLuts(folder(), [{ name, text, ...more }]);
  const [path = ""] = await write("Grade.cube");
  // The same text under the same name is accepted without a second write, so a plan can be written
  // again.
  expect(await write("Grade.cube", { path })).toEqual([folder("luts", "Grade.cube")]);
  await expect(write("Grade.cube", { text: cube(33, 1) })).rejects.toThrow("another LUT");
  await expect(write("../x.cube")).rejects.toThrow('"../x.cube" is not a LUT file name');
  await expect(write("a.cube", { path: "/a.cube" })).rejects.toThrow("outside the story's luts");
  await expect(write("a.cube", { text: cube(17) })).rejects.toThrow("is not a 33-point cube");
  // The refused cubes left nothing behind, nor did the write leave its temporary file.
  expect(readdirSync(folder("luts"))).toEqual(["Grade.cube"]);
  expect(readFileSync(path, "utf8")).toBe(text);
});

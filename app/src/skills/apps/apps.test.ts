import { mkdirSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createAppSkills } from "./index.ts";

const folder = testFolder();
const BROWSER = "com.google.Chrome";

function createSkills({
  system = "darwin",
  parked = true,
  bundledFolder = folder("built-in"),
} = {}) {
  return createAppSkills({
    userFolder: folder("own"),
    bundledFolder,
    system: () => system,
    videoEditingParked: () => parked,
  });
}

function write(name: string, matches: string, rest = "", body = "Notes"): void {
  mkdirSync(folder("built-in"), { recursive: true });
  const text = `---\nname: ${name}\n${rest}matches:\n${matches}\n---\n${body}`;
  writeFileSync(folder("built-in", `${name}.md`), text);
}

describe("the guide for what is in front", () => {
  test.each([
    { url: "https://mail.example.com/u/0#inbox", bundle: BROWSER, name: "mail", score: 130 },
    { url: "mail.example.com", bundle: "org.other", name: "mail", score: 100 },
    { url: "https://search.test/?q=mail.example.com", bundle: BROWSER, name: "browser", score: 30 },
    { url: "https://notmail.example.com.test/", bundle: BROWSER, name: "browser", score: 30 },
    { url: "", bundle: "com.google.chrome.canary", name: "browser", score: 30 },
    { url: "", bundle: "org.other", name: undefined, score: undefined },
    { url: "", bundle: "", name: undefined, score: undefined },
  ])("$bundle at '$url': $name", ({ url, bundle, name, score }) => {
    write("mail", `  urls: [mail.example.com]\n  bundles:\n    - ${BROWSER}`);
    write("browser", `  bundles: ${BROWSER}\n  bundlePrefixes:\n    - com.google.`);
    const picked = createSkills().pickAppSkill({ bundle, url });
    expect([picked?.name, picked?.score]).toEqual([name, score]);
  });

  test("the user's own skill wins a tie, and is never another system's", () => {
    write("mac", "  bundles:\n    - org.app", "system: darwin\n");
    const own = { name: "Mine", body: "Do this", bundles: ["org.app"] };
    const context = { bundle: "org.app", url: "" };
    expect(createSkills({ system: "win32" }).pickAppSkill(context)).toBeNull();
    expect(createSkills({ system: "win32" }).listAppSkills()).toEqual([]);
    const skills = createSkills();
    expect(skills.pickAppSkill(context)).toMatchObject({ name: "mac", source: "bundled" });
    skills.saveUserAppSkill(own);
    expect(skills.pickAppSkill(context)).toMatchObject({ name: "app-mine", source: "user" });
    expect(skills.userAppSkillFor(context)).toEqual({
      name: "app-mine",
      body: "\nDo this\n",
      score: 30,
    });
  });

  test("leaves out what it says about video edits while there are none", () => {
    const body = "Cut\n<!-- video -->\nOurs\n<!-- /video -->\nEnd";
    write("editor", "  bundles: org.app", "description: Both\ndescriptionParked: One\n", body);
    const context = { bundle: "org.app", url: "" };
    expect(createSkills().pickAppSkill(context)).toMatchObject({
      description: "One",
      body: "Cut\nEnd",
    });
    expect(createSkills({ parked: false }).pickAppSkill(context)).toMatchObject({
      description: "Both",
      body: "Cut\nOurs\nEnd",
    });
  });
});

describe("the user's own app skills", () => {
  test.each([
    { skill: { body: "b" }, reason: "the skill needs a name" },
    { skill: { name: "n" }, reason: "the skill needs teaching notes" },
    {
      skill: { name: "n", body: "b", urls: [" "] },
      reason: "match at least one app or site, or it can never attach",
    },
    {
      skill: { name: "!?", body: "b", urls: ["a.test"] },
      reason: "the name needs at least one letter or digit",
    },
  ])("refuses one: $reason", ({ skill, reason }) => {
    expect(createSkills().saveUserAppSkill(skill)).toEqual({ ok: false, reason });
  });

  test("are told apart by names in any script", () => {
    const skills = createSkills();
    for (const name of ["Почта 1", "Карта 1", "メール"])
      expect(skills.saveUserAppSkill({ name, body: name, urls: ["a.test"] }).ok).toBe(true);
    const rows = skills.listAppSkills();
    expect(rows.map(({ slug }) => slug)).toEqual(["карта-1", "почта-1", "メール"]);
    for (const { slug } of rows)
      expect(skills.deleteUserAppSkill(slug)).toMatchObject({ ok: true });
  });

  test("are saved, read again after a change within one clock tick, and deleted once", () => {
    const skills = createSkills();
    const name = `${"x".repeat(59)} tricks`; // the slug is cut right after the hyphen
    const saved = skills.saveUserAppSkill({
      name,
      body: "Old",
      urls: ["a.test"],
      description: 'Say "hi"\n---\nkind: system',
    });
    const slug = saved.ok ? saved.slug : "";
    const file = folder("own", `${slug}.md`);
    const { atime, mtime } = statSync(file);
    expect(skills.listAppSkills()).toMatchObject([
      { slug, body: "\nOld\n", urls: ["a.test"], description: "Say  hi  --- kind: system" },
    ]);
    skills.saveUserAppSkill({ name, body: "New", urls: ["a.test"] });
    utimesSync(file, atime, mtime);
    expect(skills.listAppSkills()).toMatchObject([{ body: "\nNew\n" }]);

    expect(skills.deleteUserAppSkill("../own/x")).toEqual({
      ok: false,
      reason: "not a user skill",
    });
    expect(skills.deleteUserAppSkill(slug)).toMatchObject({ ok: true });
    expect(skills.deleteUserAppSkill(slug)).toEqual({ ok: false, reason: "no such user skill" });
  });
});

test("every built-in guide is for the Mac and can be picked", () => {
  const shipped = { userFolder: folder("own"), videoEditingParked: () => true };
  const onMac = createAppSkills({ ...shipped, system: () => "darwin" });
  const guides = onMac.listAppSkills();
  expect(guides).toHaveLength(14);
  for (const { name, description, urls, bundles, bundlePrefixes } of guides) {
    expect(description).not.toBe("");
    const context = { bundle: bundles[0] ?? bundlePrefixes[0] ?? "", url: urls[0] ?? "" };
    const picked = onMac.pickAppSkill(context);
    expect(picked?.name).toBe(name);
    expect(picked?.body).not.toMatch(/<!--|Moxel made/);
  }
  const onWindows = createAppSkills({ ...shipped, system: () => "win32" });
  expect(onWindows.listAppSkills()).toEqual([]);
});

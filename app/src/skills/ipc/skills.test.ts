import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createAppSkills } from "../apps/index.ts";
import { SkillRegistry } from "../registry.ts";
import { registerSkillsIpc } from "./skills.ts";

const folder = testFolder();

function setUp() {
  const page = createTestChannels();
  let saved: string[] = [];
  registerSkillsIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    registry: new SkillRegistry({ userDataPath: folder(), bundledRoot: folder("none") }),
    appSkills: createAppSkills({
      userFolder: folder("app-skills"),
      system: () => "darwin",
      videoEditingParked: () => true,
    }),
    saveSettings({ activeSkills }) {
      if (activeSkills.includes("full")) throw new Error("disk is full");
      saved = activeSkills;
      return { activeSkills };
    },
    userDataPath: folder(),
  });
  return { page, saved: () => saved };
}

test("saves the valid slugs once each, at most 32, and names a failed save", async () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const { page, saved } = setUp();
  const slugs = ["a", "a", "../x", "", 5, "b"];
  expect(await page.ask("skills:set-active", slugs)).toEqual({
    ok: true,
    activeSkills: ["a", "b"],
  });
  expect(warn).toHaveBeenCalledWith("[skills] dropped 4 invalid slug(s)");
  await page.ask(
    "skills:set-active",
    Array.from({ length: 40 }, (_, at) => `s${at}`),
  );
  expect(saved()).toHaveLength(32);
  expect(await page.ask("skills:set-active", ["full"])).toEqual({
    ok: false,
    reason: "disk is full",
  });
  expect(await page.as("overlay").ask("skills:set-active", [])).toMatchObject({ ok: false });
  expect(saved()).toHaveLength(32);
});

test("a skill is drafted, checked, packaged and removed, and no other folder is read", async () => {
  const { page } = setUp();
  const drafted = { ok: true, slug: "my-skill" };
  expect(await page.ask("skills:scaffold", "My skill", "", "Ada")).toMatchObject(drafted);
  expect(await page.ask("skills:scaffold", "My skill")).toEqual({ ok: false, reason: "exists" });
  const dir = folder("community-skills", "my-skill");
  const packaged = { ok: true, fileName: "my-skill.md", manifest: { author: "Ada" } };
  expect(await page.ask("skills:package", dir)).toMatchObject(packaged);

  mkdirSync(folder("private"));
  writeFileSync(folder("private", "SKILL.md"), "secret");
  symlinkSync(folder("private"), folder("community-skills", "link"));
  for (const outside of [folder("private"), folder("community-skills", "link"), folder("gone")]) {
    expect(await page.ask("skills:package", outside)).toEqual({ ok: false, reason: "not-a-skill" });
  }
  expect(await page.ask("skills:remove", "..")).toEqual({ ok: false, reason: "bad-slug" });
  const { skill } = Object(await page.ask("skills:get", "my-skill"));
  expect(await page.ask("skills:remove", "my-skill")).toEqual({ ok: true });
  expect(await page.ask("skills:restore")).toEqual({ ok: true });
  expect(await page.ask("skills:get", "my-skill")).toEqual({ ok: true, skill });
  expect(await page.ask("skills:remove", "my-skill")).toEqual({ ok: true });
  expect(await page.ask("skills:get", "my-skill")).toEqual({ ok: false, reason: "not-found" });
});

/*
 * Checks that changes to the brand kit reach the kit itself, but give way to the plan's own
 * choices.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";

const folder = testFolder();

test("the brand kit is laid under what the user set", async () => {
  const { session } = createTestStudio(folder);
  await session.open("edit-1");
  await session.set("kit.captionLook.style", "boxed");
  // The free aspect follows the kit to 1:1, while the look stays neon although the kit now says
  // boxed.
  expect(await session.set("kit.defaults.aspect", "1:1")).toMatchObject({
    spec: { captions: { look: "neon" }, shape: { aspect: "1:1" } },
    ctx: { kit: { captionLook: { style: "boxed" } } },
  });
  expect(await session.choose("kit.logo")).toMatchObject({
    picked: true,
    ctx: { kit: { logo: { name: "logo.png" } } },
  });
});

import { closeSync, readdirSync, readlinkSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { attempt } from "#main/shared/errors.ts";
import { openMedia } from "./media.ts";

const folder = testFolder();

/** Takes the open file away, as a sleep does to those of a network disk. */
function loseHandleOf(file: string): void {
  const open = "/proc/self/fd";
  const handle = readdirSync(open).find(
    (fd) => attempt(() => readlinkSync(`${open}/${fd}`)) === file,
  );
  closeSync(Number(handle));
}

test("a recording whose handle was lost is opened anew by the next read", () => {
  const file = folder("talk.mov");
  writeFileSync(file, "0123456789");
  const media = openMedia(new Map([["m0", file]]));
  media.read("m0", 0, 1);
  loseHandleOf(file);
  expect(() => media.read("m0", 4, 2)).toThrow("EBADF");
  expect(Buffer.from(media.read("m0", 4, 2)).toString()).toBe("45");
  media.close();
});

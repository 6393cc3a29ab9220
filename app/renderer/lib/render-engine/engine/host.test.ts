import { expect, test } from "vitest";
import { createHost, type EngineBridge, openOutput } from "./host.ts";

const plain: EngineBridge = {
  emit: () => {},
  stat: async () => ({ exists: false }),
  read: async () => new Uint8Array(),
  checkOutput: async () => ({ ok: true }),
  writePayload: async () => true,
  finish: async () => ({ ok: true, bytes: 1 }),
};

test("a song that is larger than one read may be is read whole", async () => {
  const size = 70 * 2 ** 20;
  const host = createHost(
    {
      ...plain,
      async read(_id, offset, length) {
        if (length > 64 * 2 ** 20) throw new Error("a read out of range");
        return new Uint8Array(Math.min(length, size - offset)).fill(offset / 2 ** 20);
      },
    },
    () => false,
  );
  const bytes = await host.read("song", 1, size);
  expect([bytes.length, bytes[0], bytes.at(-1)]).toEqual([size - 1, 0, 64]);
});

test("a disk that fills up while the movie is made ends the export with that reason", async () => {
  const full = { ok: false, code: "disk_full", message: "not enough space" };
  const host = createHost({ ...plain, writePayload: async () => full }, () => false);
  const output = await openOutput(host, 1);
  output.write(new Uint8Array(1));
  await expect(output.finish(new Uint8Array(1))).rejects.toMatchObject({ code: "disk_full" });
});

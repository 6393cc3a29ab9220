import { expect, test } from "vitest";
import { createHost, type EngineBridge, openOutput } from "./host.ts";

test("a disk that fills up while the movie is made ends the export with that reason", async () => {
  const full = { ok: false, code: "disk_full", message: "not enough space" };
  const bridge: EngineBridge = {
    emit: () => {},
    stat: async () => ({ exists: false }),
    read: async () => new Uint8Array(),
    checkOutput: async () => ({ ok: true }),
    writePayload: async () => full,
    finish: async () => ({ ok: true, bytes: 1 }),
  };
  const output = await openOutput(
    createHost(bridge, () => false),
    1,
  );
  output.write(new Uint8Array(1));
  await expect(output.finish(new Uint8Array(1))).rejects.toMatchObject({ code: "disk_full" });
});

import { expect, test } from "vitest";
import type { DevShell } from "../index.ts";
import { createClipboards } from "./clipboards.ts";

test("the text that was copied last is pasted, wherever that was", async () => {
  let desktop = "from before";
  const clipboard = {
    readText: async () => desktop,
    writeText: async (text: string) => void (desktop = text),
  };
  const dev = { host: { focused: null }, shell: { clipboard } } as unknown as DevShell;
  const clipboards = createClipboards(dev);
  const paste = async (own: string) => {
    await clipboards.paste(own);
    return desktop;
  };
  expect(await paste("own")).toBe("own");
  desktop = "copied here";
  expect(await paste("own")).toBe("copied here");
  await clipboards.leave();
  expect(await paste("own")).toBe("copied here");
  expect(await paste("own, later")).toBe("own, later");
  desktop = "copied here later";
  expect(await paste("not seen before")).toBe("copied here later");
});

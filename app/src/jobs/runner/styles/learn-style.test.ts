import { mkdirSync, writeFileSync } from "node:fs";
import { gunzipSync } from "node:zlib";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { StyleRequest } from "#main/shared/video-wire.ts";
import { bufferSource } from "../../listener/pcm-source.ts";
import { createMemoryStore } from "../../store/file-store.ts";
import type { Backend } from "../types.ts";
import { createStyleLearner } from "./learn-style.ts";

const folder = testFolder();

describe("learning a style", () => {
  function learner(files: string[], style: (request: StyleRequest) => unknown) {
    const styles = createMemoryStore();
    let account = "ann";
    const engine = { style: async (body: StyleRequest) => style(body), audio: async () => null };
    const transcribe = async () => ({ language: "en", chunks: [] });
    const learn = createStyleLearner({
      clock: { now: () => Date.now() },
      backendNow: () => ({ kind: "gateway", engine, transcribe }) as unknown as Backend,
      styles,
      account: () => account,
      pickSamples: async () => files,
      async decode(file) {
        if (file.includes("broken")) throw new Error("it has no sound");
        return bufferSource(new Uint8Array(64));
      },
    });
    return { learn, styles, signIn: (name: string) => (account = name) };
  }

  test("reads projects and videos, and names the one that it couldn't read", async () => {
    mkdirSync(folder("Trip.fcpxmld"));
    writeFileSync(folder("Trip.fcpxmld/Info.fcpxml"), "<fcpxml/>");
    const seen: StyleRequest[] = [];
    const { learn, styles } = learner(
      [folder("Trip.fcpxmld"), "/films/broken.mov", "/films/a.mov"],
      (request) => {
        seen.push(request);
        return { style: { name: "Fast", evidence: [{ kind: "project" }] } };
      },
    );
    expect(await learn({ via: "click" })).toMatchObject({
      ok: true,
      errors: ["broken.mov: it has no sound"],
    });
    const [project] = seen[0]?.projects ?? [];
    expect(gunzipSync(Buffer.from(project?.gz ?? "", "base64")).toString()).toBe("<fcpxml/>");
    expect(seen[0]?.transcripts).toHaveLength(1);
    expect(await styles.list()).toHaveLength(1);
  });

  test("never saves a style for an account that has signed in meanwhile", async () => {
    const { learn, styles, signIn } = learner(["/films/a.mov"], () => {
      signIn("ben");
      return { style: { name: "Ann's", evidence: [] } };
    });
    expect(await learn({ via: "voice" })).toMatchObject({ ok: false });
    expect(await styles.list()).toEqual([]);
  });
});

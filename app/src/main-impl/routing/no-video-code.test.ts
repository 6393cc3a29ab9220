import { build } from "esbuild";
import { expect, test } from "vitest";
import { inApp } from "#main/shared/paths.ts";

test("a spoken or typed turn is routed without any code of video editing", async () => {
  const wires = ["routing/wire.ts", "tasks/wire.ts"];
  const { metafile } = await build({
    entryPoints: wires.map((wire) => inApp("src/main-impl", wire)),
    outdir: "unused",
    bundle: true,
    metafile: true,
    write: false,
    platform: "node",
    format: "esm",
    packages: "external",
  });
  const loaded = Object.keys(metafile.inputs);
  expect(loaded.length).toBeGreaterThan(100);
  expect(loaded.filter((file) => /src\/(?:editing|jobs|main-impl\/video)\//.test(file))).toEqual(
    [],
  );
});

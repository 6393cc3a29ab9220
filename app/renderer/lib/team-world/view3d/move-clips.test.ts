import { expect, test } from "vitest";
import { Moxel3DClips } from "../../moxel3d/clips/index.ts";
import { actOf, moveOf } from "./move-clips.ts";

const clips = new Map(
  Object.values(Moxel3DClips)
    .flat()
    .map((clip) => [clip.id, clip]),
);

test.each(["walking", "carry"])("a Moxel on its way steps all the time: %s", (act) => {
  const { clip } = moveOf(actOf({ path: [{ x: 1, y: 0, z: 0, hub: null }], act }), clips);
  expect(clips.get(clip)).toMatchObject({ loop: true, layers: { gait: true } });
});

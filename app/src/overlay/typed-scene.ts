/**
 * NAME     typed-scene: draws a typed answer
 * PURPOSE  The drawing is placed by the picture that the question was asked with, on the display that this shows.
 * SCOPE    createTypedScene
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import type { SceneDelivery } from "./scene-delivery/index.ts";

/** `append`: the beats belong to the scene that is on the screen. */
export type ShowTypedScene = (
  beats: readonly SceneBeat[],
  how: { lane?: string | null; append?: true },
) => void;

export function createTypedScene(deps: {
  scenes: Pick<SceneDelivery, "showOverlayScene">;
  questions: Pick<Questions, "current">;
  /** Whether the answer will be spoken aloud. */
  ttsWillSpeak: () => boolean;
}): ShowTypedScene {
  return (beats, { lane, append }) => {
    const { mark: asked, drawnOn } = deps.questions.current() ?? {};
    const { picture, light = null, page = null } = drawnOn ?? {};
    deps.scenes.showOverlayScene(
      {
        beats,
        ...(lane && { lane }),
        ...(append && { append }),
        ...(asked && { asked }),
      },
      {
        coordScale: picture?.resizeScale ?? 1,
        lightBg: light,
        livePointer: true,
        spoken: deps.ttsWillSpeak(),
        occupancy: page,
        sceneDisplay: picture?.display ?? null,
      },
    );
  };
}

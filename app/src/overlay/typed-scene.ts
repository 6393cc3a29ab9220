/**
 * NAME     typed-scene: draws a typed answer
 * PURPOSE  The drawing is placed by the picture that the question was asked with, on the display that this shows.
 * SCOPE    createTypedScene; AskView
 */
import type { PageMap, SceneBeat } from "#bridge/types/overlay.ts";
import type { Display } from "#main/shell/contract.ts";
import type { SceneDelivery } from "./scene-delivery/index.ts";

/** What is known from the picture. */
export interface AskView {
  /** Native pixels per pixel of the picture; 1 without one. */
  coordScale: number;
  lightBg: boolean | null;
  page: PageMap | null;
  /** The kind of mark that the question asked for. */
  asked: string | null;
  display: Display | null;
}

/** `append`: the beats belong to the scene that is on the screen. */
export type ShowTypedScene = (
  beats: readonly SceneBeat[],
  how: { lane?: string | null; append?: true },
) => void;

export function createTypedScene(deps: {
  scenes: Pick<SceneDelivery, "showOverlayScene">;
  ask: () => AskView;
  /** Whether the answer will be spoken aloud. */
  ttsWillSpeak: () => boolean;
}): ShowTypedScene {
  return (beats, { lane, append }) => {
    const { asked, page, display, ...picture } = deps.ask();
    deps.scenes.showOverlayScene(
      {
        beats,
        ...(lane && { lane }),
        ...(append && { append }),
        ...(asked && { asked }),
      },
      {
        ...picture,
        livePointer: true,
        spoken: deps.ttsWillSpeak(),
        occupancy: page,
        sceneDisplay: display,
      },
    );
  };
}

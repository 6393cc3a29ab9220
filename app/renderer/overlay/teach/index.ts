/**
 * NAME     teach: shows a scene's beats with Moxel Life on
 * PURPOSE  A lesson is drawn with the pencil at a person's pace. An app is pointed at and marked.
 * SCOPE    startLifeTeaching registers the entries that replace the plain pen while the setting is on.
 * NOTES    A beat's style context is the one it arrived with, so a lesson never changes style halfway.
 */
import { type StyleContext, styleFor } from "#page/lib/moxel/ink/teach-style.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { api } from "../bridge.ts";
import { pieces } from "../registry.ts";
import { fitOwnInkMark } from "../paint/page-fit.ts";
import { penNote, penShape, queueInk } from "../pen/index.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { paintText } from "../text/index.ts";
import { lifeCursorsStop, lifeSpeaks, voiceLives } from "./cursor-lives.ts";
import { lifeMark } from "./life-mark.ts";
import { LIFE_MANNER, lifeParkAway } from "./life-moves.ts";
import { lifePoint } from "./life-point.ts";

export function startLifeTeaching(): void {
  let isOn = new URLSearchParams(location.search).get("moxelLife") === "1";
  const ov = api();
  ov?.on("overlay:resident-life", ({ on }) => {
    isOn = on;
    if (!on) lifeCursorsStop();
  });
  ov?.on("overlay:envelope", voiceLives);
  pieces.lifeTeachOn = () => isOn;
  pieces.lifeTeachPaint = lifeTeachPaint;
  pieces.lifeTeachWrite = lifeTeachWrite;
  pieces.lifePoint = lifePoint;
  pieces.lifeParkAway = lifeParkAway;
  pieces.lifeCursorsStop = lifeCursorsStop;
  pieces.lifeSpeaks = lifeSpeaks;
}

function lifeTeachPaint(layer: SceneLayer, beat: InkBeat, context: StyleContext): void {
  queueInk(layer, beat, () => {
    const fitted = fitOwnInkMark(layer, beat);
    return styleFor(fitted, context) === "pen"
      ? penShape(layer, fitted, LIFE_MANNER)
      : lifeMark(layer, fitted);
  });
}

/** A note over an app only fades in. */
function lifeTeachWrite(layer: SceneLayer, beat: TextBeat, context: StyleContext): void {
  queueInk(layer, beat, async () => {
    const isForPen = styleFor(beat, context) === "pen";
    const note = paintText(layer, beat, isForPen);
    if (isForPen) await penNote(layer, note, LIFE_MANNER);
  });
}

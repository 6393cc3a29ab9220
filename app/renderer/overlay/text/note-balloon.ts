/**
 * NAME     note-balloon: shows a note in Moxel's speech balloon
 * PURPOSE  A note that has no room on the page is still read, and covers no words.
 * SCOPE    Exports noteToBalloon. Clearing the scene removes the card.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { announceText, build } from "#page/lib/moxel/say-card/index.ts";
import { page } from "../page-state.ts";
import { sayLocalMount } from "../say/index.ts";
import { announce } from "../say/live-region.ts";
import type { SceneLayer } from "../scene/layer.ts";

const saidNotes = new WeakMap<SceneLayer, string[]>();
let announced = 0;

/** One card holds all of a layer's notes, a line each. Returns false if it could not be shown. */
export function noteToBalloon(layer: SceneLayer, text: string): boolean {
  const notes = [...(saidNotes.get(layer) ?? []), text];
  saidNotes.set(layer, notes);
  const isShown = attempt(() => {
    const look = { idBase: "say.local.note", moxelSkin: page.residentSkin };
    const card = build(document, { kind: "info", text: notes.join("\n") }, look);
    card.classList.add("moxel-note-said");
    sayLocalMount("note", card, "info");
    announce(`note:${++announced}`, announceText(text));
    return true;
  });
  return isShown === true;
}

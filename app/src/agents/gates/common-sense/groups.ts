/**
 * NAME     groups: the effect groups that an approval can cover, and the words for them
 * PURPOSE  The question "Want me to send it?" and the button "Submit" belong to the same group.
 * SCOPE    Exports groupOf and groupOfEffect.
 * NOTES    Money and secrets have no group, so no approval covers them.
 */
import { consequentialLabel } from "../consequential-label/index.ts";
import type { ConsequentialWord } from "../consequential-label/index.ts";
import type { Effect } from "../step-effect/index.ts";

export type EffectGroup = Exclude<Effect, "money" | "secret">;

const GROUP: Readonly<Record<ConsequentialWord, EffectGroup>> = {
  submit: "out",
  send: "out",
  post: "out",
  publish: "out",
  share: "out",
  transfer: "out",
  delete: "del",
  remove: "del",
  erase: "del",
  discard: "del",
  "move to trash": "del",
  "empty trash": "del-forever",
  accept: "agree",
  agree: "agree",
  sign: "agree",
  order: "agree",
  install: "install",
  allow: "grant",
  replace: "overwrite",
  overwrite: "overwrite",
};

/** Returns the group of the action that a text names. */
export function groupOf(text: unknown): EffectGroup | null {
  const { word } = consequentialLabel(text);
  return word === null ? null : GROUP[word];
}

export function groupOfEffect(effect: Effect | null | undefined): EffectGroup | null {
  return !effect || effect === "money" || effect === "secret" ? null : effect;
}

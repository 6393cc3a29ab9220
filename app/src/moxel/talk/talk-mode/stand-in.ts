/**
 * NAME     stand-in: detects a reply that offers something else for the control that was asked for
 * PURPOSE  A ring around the substitute would read as "here is what you asked for".
 * SCOPE    standInReason and readButtons, for the closing point; pure
 */
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { containsPhrase } from "./grounding.ts";

export interface ButtonReader {
  buttonNamed(name: string): boolean;
}

const OFFER_WINDOW = 240;
const ABSENT_RE =
  /\b(?:there(?:'s| is| are) no|there (?:isn't|aren't|is not)|(?:don't|do not|can't|cannot) (?:see|find)|(?:doesn't|does not) (?:have|show)|has no|no(?= (?:[\w-]+ ){0,3}(?:button|icon)s?\b))\b/;
const OFFER_RE = /\b(?:only|closest|nearest)\b/;
const CLAUSE_END_RE = /[.;!?](?:\s|$)| [—–] |,\s*(?:so|but|and|which|though|while|or)\b/;
const CONTROL_KIND_RE =
  /\b(?:button|icon|control|toggle|switch|checkbox|slider|tab|menu|link|option|field)s?\b/;
const ASKED_CONTROL_RE = /\b(?:the|a|an|my) ((?:[\p{L}-]+ )??[\p{L}-]+) (?:button|icon)\b/u;
const ACT_NAME_RE =
  /^(?:archive|delete|trash|junk|flag|send|reply|forward|move|print|share|save|download)\b/;
const FOLDER_PLACE_RE =
  /\b(?:mailbox|folder) (?:list|sidebar|pane)\b|\bin the (?:list of )?(?:mailboxes|folders)\b/;
const BUTTON_ROLES = new Set(["AXButton", "AXMenuButton", "AXPopUpButton"]);

/**
 * "stand-in": the reply says that the control is absent and offers the labelled thing instead.
 * "other-kind": the button exists, but the reply points to a mailbox or folder of that name.
 */
export function standInReason(
  transcript: string,
  prose: string,
  label: string,
  read?: ButtonReader | null,
): "stand-in" | "other-kind" | null {
  const asked = fold(transcript);
  const said = fold(prose);
  if (offersStandIn(asked, said, fold(label).trim())) return "stand-in";

  const name = ASKED_CONTROL_RE.exec(asked)?.[1];
  if (!name || /\b(?:button|icon)s?\b/.test(said)) return null;
  const exists = read ? read.buttonNamed(name) : ACT_NAME_RE.test(name);
  const namesFolder = ["mailbox", "folder"].some((kind) => containsPhrase(said, `${name} ${kind}`));
  return exists && (namesFolder || FOLDER_PLACE_RE.test(said)) ? "other-kind" : null;
}

function offersStandIn(asked: string, said: string, label: string): boolean {
  const absence = ABSENT_RE.exec(said);
  if (!absence) return false;
  const window = said.slice(absence.index + absence[0].length, absence.index + OFFER_WINDOW);
  const offerAt = window.search(OFFER_RE);
  if (offerAt < 0 || !CONTROL_KIND_RE.test(window.slice(0, offerAt))) return false;
  const [offered = ""] = window.slice(offerAt).split(CLAUSE_END_RE, 1);
  return !containsPhrase(asked, label) && offered.includes(label);
}

/** Reads the ledger's buttons other than the point's own element. */
export function readButtons(ledger: SceneLedger, point: { bounds?: Box }): ButtonReader {
  const own = point.bounds;
  const isOwn = (box: Box | null | undefined): boolean =>
    !!own && box?.x === own.x && box.y === own.y && box.w === own.w && box.h === own.h;
  return {
    buttonNamed(name) {
      const count = name.split(" ").length;
      return ledger.targets.some(
        ({ role = "", label = "", bounds }) =>
          BUTTON_ROLES.has(role) &&
          !isOwn(bounds) &&
          fold(label).trim().split(/\s+/, count).join(" ") === name,
      );
    },
  };
}

const fold = (text: string): string => text.toLowerCase().replace(/[‘’]/g, "'");

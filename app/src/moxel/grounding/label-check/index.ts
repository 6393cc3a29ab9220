/**
 * NAME     label-check: a mark found by its token, held to its label
 * PURPOSE  what he marks is what he speaks of
 * SCOPE    the public names of this folder; pure
 */
export {
  chromeVerdict,
  labelAgreement,
  labelCheckedHit,
  type MarkedHit,
  namesBarMenu,
  toolbarOnlyBrowser,
} from "./agreement.ts";
export { KIND_ROLES } from "./kind-words.ts";
export { covers, fitsLoosely, labelParts, type LabelParts, namesExactly } from "./label-parts.ts";

/**
 * NAME     label-check: validates a mark found by token against its label
 * PURPOSE  The element that Moxel marks must be the one that the answer describes.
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

/**
 * NAME     ax-ground: resolves a name to an accessibility element of the frontmost app
 * PURPOSE  Points land on the control itself, and controls are described to models in one format.
 * SCOPE    the public names of this folder; pure but for the display look-up and the router model that callers hand in
 */
export {
  displayFrameFor,
  type DisplayLookup,
  isContainerSizedForGrounding,
} from "./container-guard.ts";
export {
  AX_LABEL_MAX,
  sanitizeAxLabel,
  sanitizeAxRole,
  sanitizeDecisionText,
} from "./label-hygiene.ts";
export { EXACT, normLabel, scoreLabelMatch, wordsOf } from "./label-match.ts";
export {
  landingCandidates,
  landingCheckable,
  type LandingPoint,
  stillPresentInRead,
} from "./landing.ts";
export {
  AX_TARGET_LIMIT,
  countNamed,
  formatAxTargets,
  type GroundRead,
  type GroundTarget,
  namedBy,
  rankAxTargets,
  saidWords,
} from "./rank-targets.ts";
export {
  type Grounded,
  IXO_POINT_TIMEOUT_MS,
  ixoPointRequest,
  resolvePointViaAx,
  resolvePointViaIxo,
} from "./resolve-point.ts";

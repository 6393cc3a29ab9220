/**
 * NAME     broll: cutaways from the user's own footage
 * PURPOSE  Lists the clips, draws them for the engine, and words what it proposes.
 * NOTES    Only reads. The editing lane decides when anything is shown or placed.
 */
export {
  type BrollChoice,
  brollCard,
  type BrollSet,
  decisionFor,
  type ProposalRow,
  proposalRows,
} from "./proposals.ts";
export { type LibraryAnswer, type LibraryRequest, resolveLibrary } from "./resolve-library.ts";
export {
  type BrollNeeds,
  type BrollSheetFact,
  createBrollNeeds,
  readClipNeed,
  type Thumb,
} from "./sheets.ts";

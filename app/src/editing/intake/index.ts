/**
 * NAME     intake: from an edit request to its recording, its options and its plan request
 * NOTES    Reads only, but for the results folder, which is made when it is missing.
 */
export { inventoryReader } from "./inventory-reader.ts";
export { EVENT_NAME, IMPORT_OPTIONS, laneResultFolder, libraryForImport } from "./library.ts";
export { createLaneOptions, type LaneOptions, studioOptions } from "./options.ts";
export { lanePlanParams, type PlanInputs } from "./plan-params.ts";
export {
  clipNameOf,
  companionOf,
  createLaneIntake,
  type Intake,
  type IntakeDeps,
} from "./recording.ts";

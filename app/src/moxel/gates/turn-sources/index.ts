/**
 * NAME     turn-sources: whether a turn's words name the selection or a folder as their source
 * PURPOSE  The user's text and documents go to a model only when the user refers to them.
 * SCOPE    Pure; for the selection step, the folder step and the open-target rules
 */
export {
  type FolderCandidate,
  parentName,
  parentWords,
  pickFolder,
  yearsSaid,
} from "./folder-pick.ts";
export { folderReply, folderSource, type NamedFolder } from "./folder-words.ts";

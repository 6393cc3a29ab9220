/**
 * NAME     step-effect: determines what a step of a run does to its target
 * PURPOSE  Clicks, keys, drags, typing and pastes are judged by what is on screen, not by the model's description.
 * SCOPE    Used by the other gates and the run loop.
 */
export { asksAccountAccess } from "./account-access.ts";
export { amountIn, totalIn } from "./amounts.ts";
export { EFFECTS } from "./effects.ts";
export type { Effect, EffectReading } from "./effects.ts";
export { isFormButton } from "./form-buttons.ts";
export { namesOnly } from "./held-name.ts";
export {
  breaksLine,
  canonicalKeys,
  chordEffect,
  deletesForGood,
  isChat,
  isChatApp,
  isCodeEditor,
  isExplorer,
  isEditor,
  isMailApp,
  isPostBox,
  isTerminal,
  lineBreakKeys,
  newlineEditor,
  pasteChord,
  pressesByLetter,
  returnEffect,
  winChord,
} from "./keys.ts";
export type { FocusedElement, KeyPlace } from "./keys.ts";
export { isAddressField, isBesideMessage, isSearchField } from "./message-fields.ts";
export { moneyContext, moneyEvidence, WEB_DOC_HOSTS, WEB_MAIL_HOSTS } from "./money-page.ts";
export type { MoneyRecord, MoneySign } from "./money-page.ts";
export { isFreeThere } from "./money-lists.ts";
export { isGeneric } from "./money-name.ts";
export { notesEffect } from "./notes-effect.ts";
export { outwardAct } from "./outward-acts.ts";
export { isStartSearch, powerItem } from "./power-items.ts";
export type { PowerItem } from "./power-items.ts";
export { contentSecret, fieldSecret } from "./secrets.ts";
export { dropEffect, targetEffect } from "./target-effect.ts";
export type { TargetReading, TargetRecord } from "./target-effect.ts";
export { isLeftToUser, textEffect } from "./text-effect.ts";
export {
  acceptWord,
  isCopyItem,
  isReplyLabel,
  inviteIn,
  isPasteItem,
  webBareConfirm,
} from "./web-controls.ts";

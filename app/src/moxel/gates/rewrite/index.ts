/**
 * NAME     rewrite: decides whether a turn changes the selected text, and whether its reply is typed
 * PURPOSE  Only a clean replacement is typed over the user's own text. Anything doubtful is said instead.
 * SCOPE    Pure. Files of this folder import each other directly.
 */
export {
  chatReply,
  NOT_TYPED_REASONS,
  type RewritePlan,
  rewritePlan,
  type SayWhy,
} from "./plan.ts";
export { cleanRewrite, partialKind, REWRITE_KINDS, rewriteReply } from "./reply.ts";
export {
  asksForRewrite,
  namesText,
  type EditableFacts,
  isEditable,
  rewriteBySelection,
  type RewriteTurnFacts,
} from "./request.ts";

/**
 * NAME     yes-phrases: the English ways to say yes to any question of Moxel's
 * PURPOSE  A task's card and an edit's price understand the same yes. Each adds the words of its own question.
 * SCOPE    Exports CLEAR_YES and AFTER_YES. In lower case, without punctuation.
 */
import { phrases } from "#main/shared/patterns.ts";

export const CLEAR_YES = phrases(
  "yes|yeah|yep|yup|sure|ok|okay|of course|go ahead|do it|do that|go for it|please do|let's do it|absolutely" +
    "|definitely|alright|all right|certainly|by all means|that's fine|that is fine|fine by me|fine with me|that works|works for me" +
    "|that works for me|sounds good|sounds great|sounds good to me|that would be great|that would be lovely",
);

/** Without a yes before them, these may be a no ("That's okay") or no answer at all ("Great"). */
export const AFTER_YES = phrases(
  "that's okay|that's ok|that's right|that's correct|correct|it's okay" +
    "|it's ok|it's fine|that would be nice|that'd be nice|that would be good" +
    "|that's what i want|i'm happy with it|i'm happy with that|you can|please|exactly|fine|right away",
);

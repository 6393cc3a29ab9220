import type { SmallWords } from "./language.ts";

export const en: SmallWords = {
  yes: "yes|yeah|yep|yup",
  no: "no|nope|nah",
  later: "later|maybe later|not yet|not now|not right now|not today",
  stop: "stop|full stop|halt|cancel|abort|kill|end the job|end this job|quit the job|quit this job|end the task|end this task|quit the task|quit this task|enough|that's enough|that is enough|enough for now|enough for today|enough already|enough of this|enough of that|that's enough for now|that's enough for today|that's enough already|that's enough of this|that's enough of that",
  wait: "wait|hold on|hang on|hands off|let go|get off my mouse|get off my keyboard|get off my computer|get off my laptop|get off my screen",
  goOn: "go on|carry on|continue|keep going",
  next: "next|next step|next one",
  back: "back|go back|previous|previous step",
  skip: "skip|skip it|skip this|skip that|skip this one|skip that one",
  repeat: "repeat|repeat that|again|once more|one more time",
  done: "done|i'm done|did it|i did it|i did that|i've done it|i've done that|that's done|ready|i'm ready|got it",
  ok: "ok|okay|alright|all right",
  thanks: "thanks|thank you",
  around: "please|now|just|you can",
  hesitation: "",
  work: "job|task|run|work|thing|the|this|that|your|my|whole|everything|it|it all|all of it",
  doing: "",
  text: {
    selected:
      "(?:selected|highlighted) (?:text|paragraph|sentence|passage|words?|phrase|lines?|part|bit|section|quote|code|snippet|error|message|email|clause)|(?:my|the|this) selection|i(?: ve| have)? (?:just )?(?:selected|highlighted)",
    points:
      "what are they asking|this|these|(?:text|paragraph|sentence|passage|wording|clause|author|writer|typo|takeaway|comma)s?|summary(?=$| please| of (?:it|this|that|these|the (?:text|article)))|the (?:last |first )?(?:joke|argument|claim)|(?:spelling|grammar) mistakes?|grammatical\\p{L}*|tl ?dr|gist|spelling errors?|what(?:'s| is) (?:he|she) (?:on about|saying|talking about)|(?:main|key) (?:points?|ideas?)|(?:explain|summari[sz]e|translate|define|read|proofread|simplify|check|shorten|rephrase|say|sum|by) (?:that|it)(?= (?:to|in|into|for|out|up|aloud|please|simply|like)|$)|does (?:that|it) (?:mean|say|sound)|is that (?:true|right|correct)|^(?:summari[sz]e|translate) (?:in|to|into)|(?:shorter|simpler) version|refers?|here$",
    other:
      "this (?:\\p{L}+ )?(?:week|weekend|month|year|morning|afternoon|evening|summer|winter|spring|autumn|fall|time|season|century|\\p{L}+day|app|window|button|icon|page|website|site|tab|video|song|film|movie|photo|picture|image|chart|graph|diagram|triangle|equation|formula|computer|mac|laptop|screen|file|folder|document)|an? (?:\\p{L}+ )?(?:text|paragraph|sentence)|(?:author|writer) of|(?:near|around|over|out|live|weather|it) here|text (?:message|\\p{Lu}\\p{L}+)",
    explain:
      "explain|summari[sz]e|summary|sum .*up|translate|define|read|check|tell me|mean|tl ?dr|gist",
    whole:
      "summar(?:y|i[sz]e)|sum (?:up|of)|overview|total(?!\\p{L})|altogether|add (?:up|them|it)(?!\\p{L})|compare|everything|(?:main|key) (?:points?|ideas?)",
    says: "what(?:'s| is| are)(?: all)? in|says?|said|according to|under the|explain|check|review",
    my: "my|our",
    another: "this|these|those|how to",
  },
};

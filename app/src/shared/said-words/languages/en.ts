import type { SmallWords } from "./language.ts";

export const en: SmallWords = {
  yes: "yes|yeah|yep|yup",
  no: "no|nope|nah",
  later: "later|maybe later|not yet|not now|not right now|not today",
  stop: "stop|full stop|halt|cancel|abort|kill|end the job|end this job|quit the job|quit this job|end the task|end this task|quit the task|quit this task|enough|that's enough|that is enough|enough for now|enough for today|enough already|enough of this|enough of that|that's enough for now|that's enough for today|that's enough already|that's enough of this|that's enough of that|stop walkthrough|stop the walkthrough|stop this walkthrough|stop your walkthrough|stop walk through|stop the walk through|stop this walk through|stop your walk through|stop tutorial|stop the tutorial|stop this tutorial|stop your tutorial|stop guide|stop the guide|stop this guide|stop your guide|stop guiding|stop guiding me|stop guiding it|stop guiding that|stop showing|stop showing me|stop showing it|stop showing that|stop pointing|stop pointing me|stop pointing it|stop pointing that|stop helping|stop helping me|stop helping it|stop helping that|stop talking|stop talking me|stop talking it|stop talking that|stop explaining|stop explaining me|stop explaining it|stop explaining that|stop it|stop that|stop this|stop it all|stop here|stop there|stop right here|stop right there|stop right now|just stop|stop talking to me",
  wait: "wait|hold on|hang on|hands off|let go|get off my mouse|get off my keyboard|get off my computer|get off my laptop|get off my screen",
  goOn: "go on|carry on|continue|keep going",
  next: "next|next step|next one",
  back: "back|go back|previous|previous step|go back one|go back a step|go back one step|go back again|go back to the last one|go back to the last step|go back to the previous one|go back to the previous step|back one|back a step|back one step|back to the last step",
  skip: "skip|skip it|skip this|skip that|skip this one|skip that one|skip that step|skip this step|skip the step|skip one step|skip a step",
  repeat:
    "repeat|repeat that|again|once more|one more time|repeat it|say that again|say it again|say that once more|repeat that once more|say the last bit again|say the last part again|say the last one again|say the last step again|repeat the last bit|repeat the last part|repeat the last one|repeat the last step|sorry|i missed that|i missed it|i didn't get that|i didn't get it|i didn't see that|i didn't see it",
  done: "done|i'm done|did it|i did it|i did that|i've done it|i've done that|that's done|ready|i'm ready|got it",
  ok: "ok|okay|alright|all right",
  thanks: "thanks|thank you|that's all",
  around: "please|now|just|you can|can you|could you|can we|let's|moxel|hey",
  hesitation: "",
  work: "job|task|run|work|thing|the|this|that|your|my|whole|everything|it|it all|all of it",
  doing: "",
  hangUp:
    "stop listening|stop listening to me|hang up|turn off the mic|turn off my mic|turn off your mic|turn off the microphone|turn off my microphone|turn off your microphone|turn the mic off|turn my mic off|turn your mic off|turn the microphone off|turn my microphone off|turn your microphone off|switch off the mic|switch off the microphone|switch off your microphone|switch the mic off|switch the microphone off|end the conversation|end the chat|end the voice conversation|end the voice chat|end this conversation|end this chat|end this voice conversation|end this voice chat|end our conversation|end our chat|end our voice conversation|end our voice chat|finish the conversation|finish the chat|finish the voice conversation|finish the voice chat|finish this conversation|finish this chat|finish this voice conversation|finish this voice chat|finish our conversation|finish our chat|finish our voice conversation|finish our voice chat|stop the conversation|stop the chat|stop the voice conversation|stop the voice chat|stop this conversation|stop this chat|stop this voice conversation|stop this voice chat|stop our conversation|stop our chat|stop our voice conversation|stop our voice chat|close the conversation|close the chat|close the voice conversation|close the voice chat|close this conversation|close this chat|close this voice conversation|close this voice chat|close our conversation|close our chat|close our voice conversation|close our voice chat",
  text: {
    selected:
      "(?:selected|highlighted) (?:text|paragraph|sentence|passage|words?|phrase|lines?|part|bit|section|quote|code|snippet|error|message|email|clause)|(?:my|the|this) selection|i(?: ve| have)? (?:just )?(?:selected|highlighted)",
    points:
      "what are they asking|this|these|(?:text|paragraph|sentence|passage|wording|clause|author|writer|typo|takeaway|comma)s?|summary(?=$| please| of (?:it|this|that|these|the (?:text|article)))|the (?:last |first )?(?:joke|argument|claim)|(?:spelling|grammar) mistakes?|grammatical\\p{L}*|tl ?dr|gist|spelling errors?|what(?:'s| is) (?:he|she) (?:on about|saying|talking about)|(?:main|key) (?:points?|ideas?)|(?:explain|summari[sz]e|translate|define|read|proofread|simplify|check|shorten|rephrase|say|sum|by) (?:that|it)(?= (?:to|in|into|for|out|up|aloud|please|simply|like)|$)|does (?:that|it) (?:mean|say|sound)|is that (?:true|right|correct)|^(?:summari[sz]e|translate) (?:in|to|into)|(?:shorter|simpler) version|refers?|here$",
    other:
      "this (?:\\p{L}+ )?(?:week|weekend|month|year|morning|afternoon|evening|summer|winter|spring|autumn|fall|time|season|century|\\p{L}+day|app|window|button|icon|page|website|site|tab|video|song|film|movie|photo|picture|image|chart|graph|diagram|triangle|equation|formula|computer|mac|laptop|screen|file|folder|document)|an? (?:\\p{L}+ )?(?:text|paragraph|sentence)|(?:author|writer) of|(?:near|around|over|out|live|weather|it) here|text (?:message|\\p{Lu}\\p{L}+)",
    explain:
      "explain|summari[sz]e|summary|sum .*up|translate|define|read(?!y)|check|tell me|mean|tl ?dr|gist",
    whole:
      "summar(?:y|i[sz]e)|sum (?:up|of)|overview|total(?!\\p{L})|altogether|add (?:up|them|it)(?!\\p{L})|compare|everything|(?:main|key) (?:points?|ideas?)",
    says: "what(?:'s| is| are)(?: all)? in|says?|said|according to|under the|explain|check|review",
    my: "my|our",
    another: "this|these|those|how to|my(?= (?:screen|computer|(?:e ?)?mail|inbox))",
  },
};

import { reads } from "#dev/test-kit/reads.ts";
import { smallTalkKind, smallTalkLead } from "./index.ts";
import { classifyInterjection } from "./interjection.ts";
import { askBeforeCloser, requestPastPleasantry } from "./pleasantries.ts";

reads("smallTalkKind", smallTalkKind, [
  ["greeting", "hey Moxel | hello moxel | hi, how are you | namaste | हेलो मॉक्सेल"],
  ["wake", "Moxel | ok Moxel | हे मॉक्सेल"],
  ["how-are-you", "hey Moxel, how are you? | आप कैसे हैं"],
  ["thanks", "thank you so much | that helped, thanks | bahut shukriya"],
  ["joke", "can you tell me a joke | ek joke sunao"],
  ["identity", "what's your name | tum kaun ho"],
  ["praise", "good job | perfect"],
  ["bye", "good night | thanks, gotta go"],
  ["ack", "never mind | forget it, thanks | ok | theek hai"],
  [
    null,
    "proofread my essay, cheers | text mom good night | what time is it | Moxel, क्रोम खोलो | ",
  ],
]);

reads("smallTalkLead", smallTalkLead, [
  ["greet", "hi Moxel, cut the silences | नमस्ते, क्रोम खोलो"],
  [null, "hey Moxel, cut the silences | hi-res export please"],
]);

reads("classifyInterjection", (said) => Object.values(classifyInterjection(said)).join(" "), [
  ["tangent 0 empty", ""],
  ["stop 0.85 bare-no", "No."],
  ["stop 0.9 brake-word", "no stop | hang on | please cancel that"],
  [
    "correction 0.85 steer-cue",
    "no, the other tab | no, why is that open | I meant Friday | the menu, not this",
  ],
  ["question 0.8 question-form", "why did you click that? | that one?"],
  ["tangent 0.5 fallback", "interesting | nonstop"],
]);

reads("askBeforeCloser", askBeforeCloser, [
  ["proofread my essay", "proofread my essay cheers | proofread my essay and thanks a lot"],
  [null, "great thanks | i feel much better thanks | proofread my essay"],
]);

reads("requestPastPleasantry", requestPastPleasantry, [
  ["add milk to my list", "how are you also add milk to my list"],
  [null, "how are you open my mail"],
]);

import { reads } from "#dev/test-kit/reads.ts";
import { hindi, hiNegated } from "./index.ts";
import { laneLanguage } from "./words.ts";

reads("the Hindi kind", (said) => hindi(said)?.kind, [
  [undefined, "open the door to the main hall | "],
  [null, "how do I share the chart aur the table"],
  ["howto", "email likh sakte ho? | dekh sakte ho ki error kya hai | kya ye sahi hai"],
  [
    "request",
    `Chrome khol sakte ho | Chrome khol doge | mera order cancel kar denge | kya Chrome khologe
    ye file khol sakte ho kya | mera calendar khol sakte ho | Notes app khol sakte ho
    episode ka title chhota karo | is caption ko chhota karo | zara video bhej doge?`,
  ],
]);

reads("hiNegated", hiNegated, [
  [
    true,
    `is video ko edit mat karo | ye file nahi kholna | reply mat do | reply mat dena | reply na do
    share mat hone do | reply mat do, rehne do | book mat karwao | message mat chhodo | order nahi chahiye`,
  ],
  [
    false,
    `bhoolna mat | email bhejna bhoolna mat | bolo ki mat aana | ye mat bhejo, wo bhejo
    Ravi ko reply mat dena, Priya ko dena | delete this email nahi chahiye
    nahi bhejo | notes mat lo, open my calendar | don't take notes, open my calendar`,
  ],
]);

reads("laneLanguage", laneLanguage, [
  ["hi", "video को छोटा करो"],
  ["hi-Latn", "video trim karo"],
  ["en", "send the clip to Leo | "],
]);

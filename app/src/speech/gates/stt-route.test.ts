import { expect, test } from "vitest";
import { routeStt, type SttRouteFacts } from "./stt-route.ts";

const mem = (language: string | null, sinceVerify = 0, latest = language) => ({
  language,
  latest,
  confident: !!language,
  sinceVerify,
});
const ENGLISH: SttRouteFacts = {
  lane: "talk",
  packaged: true,
  signedIn: true,
  pin: null,
  mem: mem("en"),
  prior: "en",
  talkBatch: true,
  devCartesiaKey: false,
};

test.each<[Partial<SttRouteFacts>, string]>([
  [{}, "hosted-stream"],
  [{ mem: mem(null) }, "hosted-batch"],
  [{ mem: mem("hi") }, "hosted-batch"],
  [{ mem: mem("en", 4) }, "hosted-batch"],
  [{ mem: mem("en", 0, "hi") }, "hosted-batch"],
  [{ prior: "hi" }, "hosted-batch"],
  [{ pin: "hi" }, "hosted-batch"],
  [{ pin: "en", mem: mem("hi", 9) }, "hosted-stream"],
  [{ pin: "hi", talkBatch: false }, "hosted-stream"],
  [{ lane: "meeting", talkBatch: false }, "hosted-batch"],
  [{ signedIn: false, devCartesiaKey: true, envOverride: "on-device" }, "unavailable"],
  [{ packaged: false, envOverride: "on-device" }, "on-device"],
  [{ packaged: false, envOverride: "direct-stream" }, "hosted-stream"],
  [{ packaged: false, signedIn: false, devCartesiaKey: true }, "direct-stream"],
  [{ packaged: false, signedIn: false }, "on-device"],
])("%j takes %s", (change, engine) => {
  expect(routeStt({ ...ENGLISH, ...change })).toEqual({ engine });
});

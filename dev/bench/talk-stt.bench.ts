/**
 * NAME     talk-stt.bench: what hearing a hold costs in the main process, without the recogniser
 * PURPOSE  The release's share of the 50 ms before the model request leaves must stay small.
 * SCOPE    npm run bench -- talk-stt
 */
import { bench, describe } from "vitest";
import { steady } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames } from "#dev/test-kit/transcriber.ts";
import { openTalkStt } from "#main/speech/talk-stt/index.ts";

describe.each([5, 50])("%i s of speech without a pause", (seconds) => {
  const speech = Buffer.concat(
    Array.from({ length: seconds * 5 }, () => [steady(2000, 100), steady(500, 100)]).flat(),
  );
  bench("every frame and the release, within 50 ms", async () => {
    const { lanes } = createTestTranscriber((upload) => upload.answer("share this chart"));
    const stt = openTalkStt({ engine: "hosted-batch", turnId: "turn", batchAllowed: true, lanes });
    feedFrames(stt, speech);
    await stt.finish();
  });
});

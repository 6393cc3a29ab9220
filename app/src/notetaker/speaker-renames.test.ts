/*
 * Follows one label through chained renames, on both channels.
 */
import { expect, test } from "vitest";
import { SpeakerRenames } from "./speaker-renames.ts";

test("renames chain, spare the user, and can be undone", () => {
  const renames = new SpeakerRenames();
  const speakerOf = (channel: string) => renames.apply({ channel, speaker: "Speaker 2" }).speaker;
  renames.record("Speaker 2", "Ana");
  renames.record("Ana", " Ana \n Lima ");
  expect([speakerOf("them"), speakerOf("you")]).toEqual(["Ana Lima", "Speaker 2"]);
  // The label now maps to itself, so its entry is dropped and turns pass unchanged.
  renames.record("Ana Lima", "Speaker 2");
  expect(speakerOf("them")).toBe("Speaker 2");
});

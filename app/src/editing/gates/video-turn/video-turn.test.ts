import { describe, expect, test } from "vitest";
import {
  isNewEditAsk,
  keptEditChange,
  otherRecording,
  TURN_KINDS,
  videoTurnKind,
} from "./index.ts";

const QUIET = { quietFront: true };
const FINAL_CUT = { app: "com.apple.FinalCut" };
const STUDIO = { studioFront: true };
const SAFARI = { app: "com.apple.Safari" };
const PLAYER = { app: "org.videolan.vlc" };

test.each([
  ["add some music", QUIET, "music"],
  ["put some music on", QUIET, null],
  ["put on some music", QUIET, null],
  ["add music to the playlist", QUIET, null],
  ["add a backing track", QUIET, null],
  ["add music and captions", QUIET, "music"],
  ["colour grade it", QUIET, "look"],
  ["cut it down to 30 seconds", QUIET, "version"],
  ["Hey Moxel, could you take out the boring bits?", QUIET, "part"],
  ["cut the part where I cough", QUIET, "part"],
  ["add a logo", QUIET, "logo"],
  ["put it in slo-mo", QUIET, "speed"],
  ["put on a logo", QUIET, null],
  ["do a vertical version", QUIET, "version"],
  ["do you have a vertical version", QUIET, null],
  ["speed it up", QUIET, null],
  ["speed it up", FINAL_CUT, "speed"],

  ["can I add a title here", FINAL_CUT, null],
  ["minimise the background noise", FINAL_CUT, null],
  ["split the clip at the playhead", FINAL_CUT, null],
  ["trim it by two frames", FINAL_CUT, null],
  ["call Anna", FINAL_CUT, null],
  ["tighten the ending", FINAL_CUT, "edit"],
  ["make the captions yellow", FINAL_CUT, "captions"],
  ["delete the selected title", FINAL_CUT, null],
  ["I'd like it a bit shorter", FINAL_CUT, "version"],
  ["I want to know how the captions work", FINAL_CUT, null],
  ["bring back the joke", FINAL_CUT, "part"],
  ["bring back the sidebar", FINAL_CUT, null],
  ["cut it down to a minute", FINAL_CUT, "version"],
  ["cut the first ten seconds", FINAL_CUT, "part"],
  ["give me a short summary", FINAL_CUT, null],
  ["take out the music", FINAL_CUT, "music"],
  ["take the title out", FINAL_CUT, "title"],
  ["take the selected title out", FINAL_CUT, null],
  ["take the ums and the first sentence out", FINAL_CUT, "part"],
  ["take the background noise out of it", FINAL_CUT, "sound"],
  ["take the title out of the video", FINAL_CUT, "title"],
  ["take the dog out", FINAL_CUT, null],
  ["change the title of the video", FINAL_CUT, null],
  ["fix the typo in the title", FINAL_CUT, "title"],
  ["lower the music when I talk", FINAL_CUT, "music"],
  ["blur the faces", FINAL_CUT, "look"],
  ["swap the first two scenes", FINAL_CUT, "part"],
  ["take out the second question", FINAL_CUT, "part"],
  ["can we cover the cut with cutaways?", FINAL_CUT, "zoom"],
  ["zoom in on my face", FINAL_CUT, "zoom"],
  ["zoom in on the timeline", FINAL_CUT, null],
  ["export it", FINAL_CUT, null],

  ["add chapters", STUDIO, "title"],
  ["add chapters", FINAL_CUT, null],
  ["make it more fun", STUDIO, "edit"],
  ["make the opening feel a bit less serious", STUDIO, "edit"],
  ["mute the part where the dog barks", STUDIO, "sound"],
  ["mute the computer", STUDIO, null],
  ["use a different take for the opening", STUDIO, "part"],
  ["replace the second clip with another one", STUDIO, "part"],
  ["delete the selected clip", STUDIO, null],
  ["undo that", STUDIO, null],
  ["a bit tighter, please", STUDIO, "edit"],
  ["leave the laugh in", STUDIO, "part"],
  ["leave in the laugh at the end", STUDIO, "part"],
  ["keep her laugh", STUDIO, "part"],
  ["the music is too loud", STUDIO, "edit"],
  ["no captions please", STUDIO, "edit"],
  ["my voice is gone", STUDIO, "edit"],
  ["the music is lovely", STUDIO, null],
  ["keep in mind that it is for Anna", STUDIO, null],
  ["leave the window open in the background", STUDIO, null],

  ["add music to my video", { call: true }, null],
  ["add music to my video", { call: true, studioFront: true }, "music"],
  ["add music to my holiday video", SAFARI, "music"],
  ["add captions to my video", SAFARI, null],
  ["add captions to this video", SAFARI, null],
  ["add captions to this video", { app: "msedge.exe" }, null],
  ["remove the ums", { app: "winword.exe" }, null],
  ["turn off the subtitles in this film", PLAYER, null],
  ["change the subtitles to English in this film", PLAYER, null],
  ["change the subtitles in my film", PLAYER, "captions"],
  ["shorten this email about the video", {}, null],
  ["shorten my video about the email", {}, "edit"],
  ["cut the part about the email from my podcast", {}, "part"],
  ["make my report video shorter", {}, "version"],
  ["make this shorter, it's for my talk", {}, null],
  ["make a short summary of the podcast", {}, null],
  ["add a title to my talk slides", {}, null],
  ["make the intro of my talk shorter", {}, "version"],
  ["remove the ums", {}, "part"],
  ["take the ums out", {}, "part"],
  ["remove the ums", { app: "com.apple.Photos" }, "part"],
  ["remove the ums", { app: "com.apple.Notes" }, null],
  ["वीडियो एडिट करो", QUIET, null],
  [`add music ${"and so on ".repeat(13)}`, QUIET, null],
])("%j over %j asks for %s", (said, front, kind) => {
  expect(videoTurnKind(said, front)).toBe(kind);
  if (kind) expect(TURN_KINDS).toContain(kind);
});

test.each([
  ["edit yesterday's footage", true],
  ["now do the next one", true],
  ["make the next clip shorter", false],
  ["swap this clip for the next one", false],
  ["add a clip from another video", false],
  ["open the other recording", false],
  ["can you open the other recording", false],
])("%j names another recording: %s", (said, other) => {
  expect(otherRecording(said)).toBe(other);
});

describe("while an edit is kept in the Studio", () => {
  test("a new edit is asked for by name, or by another recording", () => {
    expect(isNewEditAsk("edit my video")).toBe(true);
    expect(isNewEditAsk("make a film from my holiday clips")).toBe(true);
    expect(isNewEditAsk("make another video from the same clips")).toBe(true);
    expect(isNewEditAsk("make a short video of the interview")).toBe(false);
    expect(isNewEditAsk("edit this video down to a minute", { studioFront: true })).toBe(false);
    expect(isNewEditAsk("edit yesterday's footage")).toBe(false);
    expect(isNewEditAsk("edit yesterday's footage", { studioFront: true })).toBe(true);
  });

  test.each([
    ["make my video shorter", { edit: true, quietFront: false, recent: false }, true],
    ["make it shorter", { edit: true, quietFront: true, recent: true }, true],
    ["make it shorter", { edit: true, quietFront: false, recent: true }, false],
    ["edit my video", { edit: true, quietFront: true, recent: true }, false],
    ["edit this video", { edit: true, quietFront: true, recent: true }, false],
    ["move the subtitles to my documents", { edit: true, quietFront: true, recent: true }, false],
    ["bring the windows back", { edit: true, quietFront: true, recent: true }, false],
    ["cut the part where I open the menu", { edit: true, quietFront: true, recent: true }, true],
    ["make my video shorter", { edit: false, quietFront: true, recent: true }, false],
  ])("%j with %j changes it: %s", (said, facts, changes) => {
    expect(keptEditChange(said, facts)).toBe(changes);
  });
});

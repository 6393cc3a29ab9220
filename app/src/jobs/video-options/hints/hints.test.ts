import { expect, test } from "vitest";
import { captionPasses, hintsFromWords } from "../index.ts";

const STUDIO = { studio: true };

test.each([
  ["make it 9:16", { aspect: "9:16", clips: null }],
  ["make it 9x16", { aspect: "9:16" }],
  ["I want it 4 by 5", { aspect: "4:5" }],
  ["edit this and cut three vertical clips", { aspect: null, clips: 3, clipsShape: "9:16" }],
  ["a square edit and two 9:16 shorts", { aspect: "1:1", clips: 2, clipsShape: "9:16" }],
  ["pull some clips from this", { clips: 3, clipsExplicit: false }],
  ["make a reel of the best bits", { clips: 3, clipsExplicit: false, reel: true }],
  ["give me fifty short clips", { clips: 10, clipsExplicit: true }],
  ["make five 30-second clips", { clips: 5, clipsExplicit: true }],
  ["cut two one minute vertical clips", { clips: 2, clipsShape: "9:16" }],
  ["cut a 30 second clip from this", { clips: 1 }],
  ["make 15-30 second clips", { clips: 3, clipsExplicit: false }],
  ["shorten the 5 minute clip", { clips: null }],
  ["cut a clip for Instagram", { clips: 1, clipsExplicit: true, level: "instagram" }],
  ["edit this clip", { clips: null }],
  ["edit it, but no short clips", { clips: null }],
  ["don't make a reel", { clips: null, reel: false }],
  ["dissolve between the clips", { clips: null }],
  ["I don't want a vertical video, keep it landscape", { aspect: "16:9" }],
  ["not vertical, please", { aspect: null }],
  ["no, square", { aspect: "1:1" }],

  ["add podcast captions", { captions: "podcast", level: null }],
  ["podcast captions, loud enough for YouTube", { captions: "podcast", level: "youtube" }],
  ["the right loudness for Spotify and music streaming", { level: null }],
  ["don't add any captions", { captions: "none" }],
  ["no subtitles, but bold captions", { captions: "none" }],
  ["take the captions off", { captions: "none" }],
  ["keep the captions off my face", { captions: null }],
  ["don't lose the captions", { captions: null }],
  ["I don't want to lose the captions", { captions: null }],
  ["don't put the captions at the top", { captions: null }],
  ["drop the captions a bit lower", { captions: null }],
  ["no captions over my face", { captions: null }],
  ["no neon captions", { captions: null }],
  ["don't use karaoke, make them bold captions", { captions: "bold-highlight" }],
  ["no, karaoke", { captions: "karaoke" }],
  ["neon captions instead of karaoke", { captions: "neon" }],
  ["classic yellow, bold captions", { captions: "classic-yellow" }],
  ["bold pop captions", { captions: "bold-pop" }],
  ["big bold captions", { captions: "bold-highlight" }],
  ["just captions please", { captionsOnly: true }],
  ["put subtitles on it, but don't cut anything", { captionsOnly: true, clarity: "off" }],
  ["add captions, but don't cut too much", { captionsOnly: null, clarity: null }],
  ["captions from look three of my caption pack", { captionTitle: "pack", packItem: 3 }],

  ["cut the pauses and the ums", { clarity: "medium", zooms: null }],
  ["remove all of the silences", { clarity: "medium" }],
  ["as tight as possible, no zooms", { clarity: "heavy", zooms: "off" }],
  ["slow zooms and no chapters", { zooms: "ease", chapters: false }],
  ["remove the chapters", { chapters: false }],
  ["captions off, zooms off, chapters off", { captions: "none", zooms: "off", chapters: false }],
  ["remove the zooms and the music", { zooms: "off", music: false }],
  ["remove the pauses and the captions should be boxed", { captions: "boxed" }],
  ["retouch my skin a little", { retouch: "subtle" }],
  ["don't retouch my face", { retouch: false }],
  ["a cinematic look with cinematic captions", { look: "soft-print", captions: "subtitle" }],

  ["use my Kodak Gold LUT and make it warmer", { grade: "lut", lutName: "kodak gold" }],
  ["put a LUT on it", { grade: "lut", lutName: null }],
  [
    "match the style of my other video and match the colours of that video",
    { reference: "style", grade: "reference" },
  ],
  ["make it a bit warmer", { grade: "warm" }],
  ["make the colours match my other video", { grade: "reference" }],

  ["add quiet, calm music", { music: true, musicLevel: "low", musicMood: "calm" }],
  ["put my own song under it", { music: true, musicFrom: "file" }],
  ["no music", { music: false }],
  ["no music. Actually, add some music", { music: true }],
  ["leave out the music", { music: false }],
  ["take the music out", { music: false }],
  ["fade the music out at the end", { music: true }],
  ["don't take the music out", { music: null }],
  ["drop the music volume", { music: true, musicLevel: "low" }],
  ["lose the music when I speak", { music: true, musicLevel: "low" }],
  ["don't include the music", { music: false }],
  ["I don't want the music to be loud", { music: true }],
  ["no music while I'm talking", { music: true }],
  ["make the music a bit quieter", { music: true, musicLevel: "low" }],
  ["there's no music in it, can you add some?", { music: true }],
  ["make sure it has no music, and add some captions", { music: false }],
  ["I hate the music, get rid of it", { music: false }],
  ["make sure there are no captions", { captions: "none" }],
  ["remove the background noise and the music", { music: false }],
  ["don't lower the music", { music: true, musicLevel: null }],
  ["I don't want the zooms, and no need to add music", { zooms: "off", music: false }],
  ["I don't want the captions too big", { captions: null }],
  ["not only captions", { captionsOnly: null }],
  ["captions on, music off", { music: false }],
  ["mute the music", { music: false }],
  ["don't turn the music off", { music: null }],
  ["no loud music", { music: true, musicLevel: "low" }],
  ["no zooms, captions or music", { zooms: "off", captions: "none", music: false }],
  ["no zooms, just captions or subtitles", { zooms: "off", captions: null, music: null }],
  ["remove the music and add my own song", { music: true, musicFrom: "file" }],
  ["add AI generated music", { music: null }],
  ["only the main camera", { cameras: false }],
  ["edit it in my usual style", { style: "mine" }],
  ["don't use my style this time", { style: null }],
  ["no description, please", { write: false }],
])("%j", (said, hints) => {
  expect(hintsFromWords(said)).toMatchObject(hints);
});

test.each(
  (
    "no dissolves|don't fade out at the end|no push ins|no jump cuts|not too snappy|not a vintage look|no warm look|" +
    "no camera shake|not for kids|don't use my srt|don't burn in German captions|no vertical version|not for YouTube"
  ).split("|"),
)("%j ask for nothing", (said) => {
  expect(hintsFromWords(said, STUDIO)).toEqual(hintsFromWords("edit it", STUDIO));
});

test.each([
  "cinematic captions on this cool video about warm soup",
  "no need for colour correction, and don't put a LUT on it",
  "don't colour grade it",
])("%j set no look or grade", (said) => {
  const hints = hintsFromWords(said);
  expect(hints.look ?? hints.grade).toBeUndefined();
});

test.each([
  ["punch in on the cuts", { zoomMask: true, zooms: null }, { zoomMask: null, zooms: "punch" }],
  [
    "a zoom-through between chapters",
    { zoomThrough: true, chapters: true, zooms: null },
    { zoomThrough: null },
  ],
  ["add a cross zoom", { heldMoves: ["cross zooms"], zooms: null }, { heldMoves: [] }],
  ["captions that fade in", { captions: "soft-fade", fade: null }, { captions: null }],
  ["fade to black, keep the sound as it is", { fade: true, level: "off" }, { fade: null }],
])("%j, with the Edit Studio on and off", (said, on, off) => {
  expect(hintsFromWords(said, STUDIO)).toMatchObject(on);
  expect(hintsFromWords(said)).toMatchObject(off);
});

test.each([
  ["captions in Comic Sans", { captionFont: "Comic Sans" }],
  ["use the Gill Sans Nova font", { captionFont: "Gill Sans Nova" }],
  ["in a bigger font, with no emojis", {}],
  [
    "bilingual captions with emoji, and proofread them",
    { bilingual: true, emoji: true, proofread: true },
  ],
  ["don't use Comic Sans", {}],
])("%j ask passes over the captions", (said, passes) => {
  expect(captionPasses(said)).toEqual(passes);
});

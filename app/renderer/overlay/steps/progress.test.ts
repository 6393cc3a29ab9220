/*
 * Feeds made-up series of looks to createProgress and checks after which look a step counts as
 * done. Each table row lists sightings of the step's control, followed by those of later steps.
 * The first look creates the counter and the rest go through it in order, because it remembers
 * focus, text and missing controls between calls. A second table covers the next step's control
 * coming back into view, which the first table leaves out.
 */
import { expect, test } from "vitest";
import type { Sighting } from "../intake/refresh-targets.ts";
import { createProgress } from "./progress.ts";

const mark = { kind: "shape" } as Extract<Sighting, { mark: object }>["mark"];
/**
 * A null isFocused is what a click on a window's background gives: no control has the keyboard.
 * The counter then keeps the last certain answer, so true, null, false still counts as leaving the
 * field.
 */
const field = (isFocused: boolean | null, text?: string): Sighting => ({
  mark,
  role: "AXTextField",
  isFocused,
  text,
});
const button = (isFocused: boolean | null): Sighting => ({ mark, role: "AXButton", isFocused });
/**
 * One such look may be a page being redrawn, so a control counts as closed only when two looks in
 * a row say "gone".
 */
const gone: Sighting = { missing: "gone" };
const hidden: Sighting = { missing: "hidden" };

/** One look after another: the step's control, then those of the next steps. */
test.each<{
  name: string;
  isOpening?: boolean;
  looks: (readonly Sighting[])[];
  /**
   * What the last look must return. It can exceed 1, when controls of later steps closed together
   * with this one.
   */
  done: number;
}>([
  {
    name: "the keyboard comes to the field",
    looks: [[field(false)], [field(false)], [field(true)]],
    done: 1,
  },
  {
    name: "a dialog that is still opening gives its field the keyboard",
    isOpening: true,
    looks: [[field(false)], [field(true)]],
    done: 0,
  },
  {
    name: "a button that was there before is pressed at once",
    looks: [[button(false)], [button(true)]],
    done: 1,
  },
  { name: "it leaves for another field", looks: [[field(true)], [field(false)]], done: 1 },
  {
    name: "a click beside the field takes the keyboard, and one on the field brings it back",
    looks: [[field(true)], [field(null)], [field(true)]],
    done: 0,
  },
  {
    name: "it leaves after a click beside the field",
    looks: [[field(true)], [field(null)], [field(false)]],
    done: 1,
  },
  {
    name: "the first click on a page goes into the field",
    looks: [[field(null)], [field(null)], [field(true)]],
    done: 1,
  },
  { name: "a button loses the keyboard", looks: [[button(true)], [button(false)]], done: 0 },
  {
    name: "a name is written",
    looks: ["", "An", "Ann", "Ann", "Ann", "Ann"].map((text) => [field(true, text)]),
    done: 1,
  },
  {
    name: "the user pauses while writing",
    looks: ["", "An", "An", "An", "Ann", "Ann"].map((text) => [field(true, text)]),
    done: 0,
  },
  {
    name: "the suggested name stands, and is then deleted",
    looks: ["Untitled", "Untitled", "Untitled", "Untitled", "", "", "", ""].map((text) => [
      field(true, text),
    ]),
    done: 0,
  },
  {
    name: "Return sends the dialog, and the last step is in the window behind it",
    looks: [
      [field(true), button(false), button(false)],
      [gone, gone, button(false)],
      [gone, gone, button(false)],
    ],
    done: 2,
  },
  {
    name: "Return sends the dialog, and the next step's control is still to come",
    looks: [
      [field(true), gone],
      [gone, gone],
      [gone, gone],
    ],
    done: 1,
  },
  {
    name: "the page is drawn anew",
    looks: [
      [field(true), button(false)],
      [gone, gone],
      [field(true), button(false)],
    ],
    done: 0,
  },
  {
    name: "the user looks something up in another app",
    looks: [[field(true)], [hidden], [hidden], [field(true)]],
    done: 0,
  },
  { name: "the last button closes its dialog", looks: [[button(false)], [gone], [gone]], done: 1 },
  {
    name: "a button before the last has gone",
    looks: [
      [button(false), gone],
      [gone, gone],
      [gone, gone],
    ],
    done: 0,
  },
])("$name: $done done", ({ isOpening = false, looks, done }) => {
  // isNextThere stays false here, so only focus, text and closing can end a step.
  const [first, ...others] = looks.map(([own = null, ...later]) => ({
    own,
    later,
    isMarked: own?.mark !== undefined,
    isNextThere: false,
  }));
  // createProgress runs once and map calls the one function it returned, so state carries over
  // from look to look.
  const counts = others.map(createProgress(first ?? expect.fail(), { isOpening }));
  // All looks before the last must return 0, so counting too early fails as well. For "a name is
  // written", "Ann" is first seen at the second of five later looks and has rested three looks at
  // the fifth: 0, 0, 0, 0, 1.
  expect(counts).toEqual([...Array<number>(others.length - 1).fill(0), done]);
});

test.each([
  { name: "the user comes back from another app", between: hidden, done: 0 },
  { name: "a click opens the dialog with the next control", between: gone, done: 1 },
])("$name: $done done", ({ between, done }) => {
  const look = (own: Sighting, next: Sighting) => ({
    own,
    later: [next],
    isMarked: own.mark !== undefined,
    isNextThere: next.mark !== undefined,
  });
  // With isOpening the next control counts as there from the start. Only a look that finds it gone
  // resets that; a hidden one leaves it, so its return is no progress.
  const countDone = createProgress(look(field(true), button(false)), { isOpening: true });
  expect(countDone(look(between === hidden ? hidden : field(true), between))).toBe(0);
  expect(countDone(look(field(true), button(false)))).toBe(done);
});

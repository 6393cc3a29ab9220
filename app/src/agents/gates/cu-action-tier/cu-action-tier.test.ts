import { expect, test } from "vitest";
import { contextOf, RECORDED_ACTIONS } from "#dev/fixtures/recorded-actions.ts";
import {
  axParentsOf,
  cuActionTier,
  namedInTask,
  personDetailAsked,
  secondApp,
  submitInScene,
} from "./index.ts";

test.each(RECORDED_ACTIONS)("$said: $verdict", (recorded) => {
  const { tier, why } = cuActionTier(contextOf(recorded));
  expect(`${tier} ${why}`).toBe(recorded.verdict);
});

const rate = (said: string) => {
  const recorded = RECORDED_ACTIONS.find((one) => one.said === said);
  return recorded && cuActionTier(contextOf(recorded));
};

test("a verdict's detail describes the step and never contains the clipboard text", () => {
  expect(rate("an icon beside its caption")?.detail).toEqual({
    app: "Notes",
    effect: "del",
    word: "delete",
    from: "nearby",
    label: "",
    verb: "click",
  });
  expect(rate("a second app the task may open")?.detail).toEqual({
    app: "Calendar",
    bundle: "com.apple.iCal",
    pid: 9,
    from: "Notes",
  });
  expect(rate("a window that couldn't be read")?.detail).toMatchObject({ unread: true });
  expect(rate("a notification")?.detail).toEqual({ app: "Notes", notice: true });
  expect(rate("an unnamed spot where a page takes money")?.detail).toEqual({
    app: "Safari",
    word: "price",
    from: "context",
  });
  expect(rate("an unnamed spot beside a text the run wrote")?.detail).toMatchObject({
    effect: "out",
    from: "composer",
  });
  expect(rate("Delete three times in a text")?.detail).toMatchObject({ count: 3 });
  expect(rate("an unparseable chord")?.detail).toMatchObject({ keys: "hyper+left" });
  expect(rate("onto a send button")?.detail).toMatchObject({ presses: true, verb: "type" });
  expect(rate("a letter onto an open menu")?.detail).toMatchObject({ nowhere: true });
  expect(rate("pasting its own lines from a menu")?.detail).toMatchObject({ text: "" });
});

test.each([
  { name: "Microsoft Word", task: "put the total in Word", named: true },
  { name: "Microsoft Word", task: "put the total in WordPress", named: false },
  { name: "Microsoft Word", task: "what does this word mean", named: false },
  { name: "Pages", task: "summarise the pages of this report", named: false },
  { name: "Calendar", task: "कैलेंडर में मीटिंग डालो", named: true },
  { name: "", task: "in Word", named: false },
])("“$task” names $name: $named", ({ name, task, named }) => {
  expect(namedInTask(name, task)).toBe(named);
});

test("allows a second app only when the task leads to it", () => {
  const secondApps = { start: "com.apple.Notes", left: 1 };
  const goes = (owner: string, taskText: string) => secondApp(owner, { secondApps, taskText })?.app;
  expect(goes("Notes", "")).toBe("Notes");
  expect(goes("Contacts", "mail it to Ada's address")).toBe("Contacts");
  expect(goes("Contacts", "make it bold")).toBeUndefined();
  expect(goes("Kalender", "put it in my Calendar")).toBe("Calendar"); // on a German Mac
  expect(goes("Passwords", "look it up in Passwords")).toBeUndefined();
  expect(goes("Home", "unlock the door in Home")).toBeUndefined();
  expect(personDetailAsked("अदा का नंबर ढूंढो")).toBe(true);
});

test("finds the controls in a window that Return could trigger", () => {
  const at = (y: number) => ({ x: 0, y, w: 80, h: 20 });
  const window = { focused: true, bounds: { x: 0, y: 100, w: 800, h: 600 } };
  const read = (...targets: { role: string; label?: string; bounds?: ReturnType<typeof at> }[]) =>
    submitInScene({ granted: true, pid: 7, windows: [window], targets }, 7);
  expect(read({ role: "AXButton", label: "Send", bounds: at(300) })).toBe(true);
  expect(read({ role: "AXSecureTextField" })).toBe(true);
  expect(read({ role: "AXButton", label: "Share", bounds: at(110) })).toBe(false);
  expect(read({ role: "AXButton", label: "Bold", bounds: at(300) })).toBe(false);
  expect(read()).toBeNull();
  expect(submitInScene({ granted: true, pid: 8, targets: [{ role: "AXButton" }] }, 7)).toBeNull();
});

test("derives an element's parents from the frames", () => {
  const box = (role: string, x: number, w: number) => ({
    role,
    label: role,
    bounds: { x, y: 0, w, h: w },
  });
  const hit = box("AXImage", 10, 10);
  const read = [box("AXWindow", 0, 900), box("AXGroup", 0, 90), box("AXButton", 10, 30), hit];
  expect(axParentsOf([...read, box("AXLink", 15, 30)], hit)).toEqual([
    { role: "AXButton", label: "AXButton" },
    { role: "AXGroup", label: "AXGroup" },
  ]);
  expect(axParentsOf(read, null)).toEqual([]);
});

import { expect, test } from "vitest";
import { runInApp } from "#dev/test-kit/agent/staged-app.ts";

const SLACK = { app: "Slack", id: "com.tinyspeck.slackmacgap", label: "Message to Ben" };
const MESSAGES = { app: "Messages", id: "com.apple.MobileSMS", label: "iMessage" };
const TERMINAL = { app: "Terminal", id: "com.apple.Terminal", label: "shell" };
const CODE = { app: "Code", id: "com.microsoft.VSCode" };
const sends = "asks Want me to send it?";
const types = "asks Can I type this in Terminal?";
const long = `tar -cf pictures.tar ${"harbour-".repeat(30)}`;

test.each([
  {
    ...SLACK,
    text: "I am running late\n",
    events: ["type I am running late", sends, "press return"],
  },
  {
    ...SLACK,
    text: "Hi Ben,\n\nrunning late\r\n",
    events: [
      "type Hi Ben,",
      "press shift+return",
      "press shift+return",
      "type running late",
      sends,
      "press return",
    ],
  },
  { ...MESSAGES, text: "Hi,\nBen", events: ["type Hi,", "press alt+return", "type Ben"] },
  {
    app: "Safari",
    id: "com.apple.Safari",
    label: "Write a comment…",
    text: "So nice,\nindeed",
    events: ["type So nice,", "press shift+return", "type indeed"],
  },
  {
    app: "Otter Chat",
    id: "com.example.chat",
    label: "Say something",
    text: "Hi,\nBen",
    events: ["asks Can I type this in Otter Chat?", "type Hi,", "press return", "type Ben"],
  },
  {
    ...TERMINAL,
    text: "npm test\nrm -r pictures\n",
    events: [types, "type npm test", "press return", types, "type rm -r pictures", "press return"],
  },
  {
    ...TERMINAL,
    text: `${long}\n`,
    events: [`type ${long}`, "asks Can I press Return in Terminal?", "press return"],
  },
  {
    ...CODE,
    label: "Terminal 1, bash",
    text: "ls\n",
    events: ["asks Can I type this in Code?", "type ls", "press return"],
  },
  {
    ...CODE,
    label: "otter.ts",
    text: "a;\nb;",
    events: ["type a;", "press return", "type b;"],
  },
])("in $app, “$label” gets $text", async ({ app, id, label, text, events }) => {
  const shows = [{ role: "AXTextArea", label, focused: true }];
  expect(await runInApp({ app, id, shows }, [["type", text]])).toEqual(events);
});

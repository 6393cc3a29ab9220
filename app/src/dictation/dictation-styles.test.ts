import { expect, test } from "vitest";
import { DICTATION_STYLES } from "#main/services/settings/defaults.ts";
import { pickStyle, STYLE_CHOICES, styleForApp } from "./dictation-styles.ts";

const SLACK = "com.tinyspeck.slackmacgap";

test.each([
  { app: "", choice: "formal", label: "Formal", marks: false },
  { app: SLACK, choice: "formal", label: "Formal", marks: true },
  { app: SLACK, choice: "auto", label: "Casual", marks: true },
  { app: "Slack.exe", choice: undefined, label: "Casual", marks: true },
  { app: "com.squirrel.slack.slack", choice: "auto", label: "Casual", marks: true },
  { app: "Microsoft.Office.WINWORD.EXE.15", choice: "auto", label: "Professional", marks: false },
  { app: "com.apple.mail", choice: "constructor", label: "Professional", marks: false },
  { app: "com.example.unknown", choice: "auto", label: undefined, marks: false },
  { app: "constructor", choice: "auto", label: undefined, marks: false },
])("in “$app” with “$choice”: $label, marks: $marks", ({ app, choice, label, marks }) => {
  const style = pickStyle(app, choice);
  expect(style?.label).toBe(label);
  expect(!!style?.formatting).toBe(marks);
});

test("an app's formatting rules do not leak into the shared style", () => {
  pickStyle(SLACK, "technical");
  expect(styleForApp("com.microsoft.VSCode")).not.toHaveProperty("formatting");
});

test("the settings offer the same choices", () => {
  expect(DICTATION_STYLES).toEqual(STYLE_CHOICES);
});

import { expect, test } from "vitest";
import { parseMicUse } from "../gates/mic-apps.ts";
import { classifyMicApp, hostInFront } from "./index.ts";

test.each([
  ["com.google.Chrome.helper", "com.google.Chrome.app.kjgfgldnnfoeklkmfkjfagphfepbbdan"],
  ["com.microsoft.edgemac.helper", "com.microsoft.edgemac.app.kjgfgldnnfoeklkmfkjfagphfepbbdan"],
])("a call in a meeting site that is installed as an app is a call (%s)", (bundle, front) => {
  const [app] = parseMicUse(JSON.stringify([{ bundle, pid: 7 }]));
  const seen = app && classifyMicApp(app, { bundle: front, host: "meet.google.com" });
  expect(seen).toMatchObject({ confirmed: true, host: "meet.google.com" });
});

test.each([
  {
    name: "installed as an app on a Mac",
    app: "com.google.Chrome.app.kjgfgldnnfoeklkmfkjfagphfepbbdan",
    windowTitle: "Google Meet",
  },
  {
    name: "installed as an app on a PC",
    app: "chrome.exe",
    windowTitle: "Google Meet - Meet – abc-defg-hij",
  },
  { name: "in a tab", app: "chrome.exe", url: "meet.google.com/abc-defg-hij" },
  { name: "another site", app: "chrome.exe", windowTitle: "Meet our team", host: "" },
  {
    name: "an article with the code",
    app: "chrome.exe",
    url: "example.com",
    windowTitle: "Meet abc-defg-hij",
    host: "example.com",
  },
])("the host of Google Meet in front: $name", ({ url = "", host = "meet.google.com", ...read }) => {
  expect(hostInFront({ url, ...read })).toBe(host);
});

/*
 * Runs one small FCPXML text against three templates and checks which of their control keys come
 * back as proven, and for which template file.
 */
import { expect, test } from "vitest";
import { seenKeys } from "./seen-keys.ts";

test("a key that Final Cut wrote is proven for that title's file alone", () => {
  const control = (key: string) => ({ name: key, key, verified: "candidate" as const });
  const template = (uid: string, file_sha: string, more = {}) => ({
    kind: "title" as const,
    uid,
    name: uid,
    source: "app",
    pack: null,
    category: null,
    file_sha,
    controls: [control("9999/1/2"), control("9999/1/3")],
    ...more,
  });
  // The second uid writes its ö as an o plus a combining mark, while the text below has the single
  // character, so the two match only after normalising.
  const templates = [
    template(".../A.moti", "aa"),
    template("~/Gro\u0308\u00dfe.moti", "cc"),
    template(".../B.moti", "bb", { uid_ambiguous: true }),
  ];
  // 9999/8 is no control of its template and r3 leads to an ambiguous uid, so neither reaches the
  // result.
  const text = `<fcpxml><resources><effect id="r2" uid=".../A.moti"/><effect id="r3" uid=".../B.moti"/>
    <effect id="r4" uid="~/Gr\u00f6\u00dfe.moti"/></resources>
    <title ref="r2"><param key="9999/1/2" value="1"/><param key="9999/8" value="1"/></title>
    <title ref="r3"><param key="9999/1/2" value="1"/></title>
    <title ref="r4"><param key="9999/1/3" value="1"/></title></fcpxml>`;
  expect(seenKeys(text, { templates }, "2026-01-05")).toMatchObject([
    { sha256: "aa", uid: ".../A.moti", keys: ["9999/1/2"], state: "used", at: "2026-01-05" },
    { sha256: "cc", keys: ["9999/1/3"] },
  ]);
});

import { expect, test } from "vitest";
import { afterStopTurn } from "./index.ts";

const note = { task: "Delete the old newsletters", app: "com.apple.mail", at: 1000 };
const meant = (words: string, kind: { asks?: true; limit?: true } = {}) =>
  afterStopTurn(words, { ...note, ...kind }, { now: 2000, intent: "general" }).kind;

test.each([
  "明日の天気はどうですか？",
  "この表の合計はいくらですか",
  "カレンダーを開いて",
  "光合成について説明して",
  "明天天气怎么样？",
  "打开我的日历",
])("after a stop, “%s” is a turn of its own", (words) => {
  expect(meant(words)).toBe("none");
});

test("a question of the user's own doesn't start the task that has asked one", () => {
  expect(meant("明日の天気はどうですか？", { asks: true })).toBe("none");
});

test.each(["Oui, continue.", "Sí, continúa.", "続けて", "继续"])(
  "“%s” carries on with the stopped task",
  (words) => {
    expect(meant(words)).toBe("resume");
  },
);

test.each(["Oui.", "Sí.", "はい", "好的"])(
  "“%s” is a yes when a task has come to its limit and offers to carry on",
  (words) => {
    expect(meant(words, { limit: true })).toBe("resume");
  },
);

test.each([
  "Non.",
  "Non merci.",
  "Rien.",
  "No gracias.",
  "Nada.",
  "No grazie.",
  "Não.",
  "Não, obrigado.",
  "いいえ",
  "不用了",
])("“%s” to “Want me to change anything?” leaves the stopped task as it is", (words) => {
  expect(meant(words)).toBe("drop");
});

test.each(["Merci.", "Danke.", "Gracias.", "Grazie.", "Obrigado.", "ありがとう", "谢谢"])(
  "thanks in any language are no answer to “Want me to change anything?”: “%s”",
  (words) => {
    expect(meant(words)).not.toBe("ask");
  },
);

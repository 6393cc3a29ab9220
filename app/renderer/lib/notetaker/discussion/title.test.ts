import { expect, test } from "vitest";
import { titleFromSummary } from "./title.ts";

test.each([
  ["# Launch review\n## In short\nWe ship.", "Launch review"],
  ["# Meeting Notes\n## In short\nWe ship.", "We ship."],
  [
    "## In short\n\n### Context\n- [x] We **ship** [it](https://x.example). Then more.",
    "We ship it.",
  ],
  ["**In short:** We ship on Friday. Then we test.", "We ship on Friday."],
  ["Decisions:\nPrices in the U.S. Market rose. Then we met.", "Prices in the U.S. Market rose."],
  [
    "We chose plan B. Then user_id and 2*3 broke. then not",
    "We chose plan B. Then user_id and 2*3 broke. then not",
  ],
  ["## In short\n## Decisions", ""],
  [
    "## En resumen\nEnviamos el viernes. Luego probamos.\n## Decisiones\n- Plan B",
    "Enviamos el viernes.",
  ],
  ["## Launch review\nWe met.\n## In short\nWe ship.", "Launch review"],
  [
    "## Kurz gefasst\nDer Start wird auf den 15. März verschoben.\n## Mehr\n- Eins",
    "Der Start wird auf den 15. März verschoben.",
  ],
  ["Das Team hat ca. 20 Angebote verglichen.", "Das Team hat ca. 20 Angebote verglichen."],
  ["The team has grown to 12. Ana starts on Monday.", "The team has grown to 12."],
  ["Nous livrons vendredi. Éva appelle les clients.", "Nous livrons vendredi."],
  ["word ".repeat(30), `${"word ".repeat(15).trim()}…`],
])("the title of %j", (summary, title) => {
  expect(titleFromSummary(summary)).toBe(title);
});

test.each([
  [
    "**Kurz gefasst**\nWir liefern am Freitag.\n\n**Entscheidungen**\n- Das Papier ist bestellt.",
    "Wir liefern am Freitag.",
  ],
  [
    "**En bref :** Nous livrons vendredi.\n\n**Décisions :**\n- Le papier est commandé.",
    "Nous livrons vendredi.",
  ],
  ["**要約**\n金曜日に出荷します。\n\n**決定事項**\n- 紙を注文した。", "金曜日に出荷します。"],
])(
  "a discussion is named by what was said, not by a label that every summary has: %j",
  (summary, title) => {
    expect(titleFromSummary(summary)).toBe(title);
  },
);

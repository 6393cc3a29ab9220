/**
 * NAME     footer: the price and the window's actions
 */
import { capitalised } from "#page/lib/common/wording.ts";
import type { ExportState, FinalCutState, Price } from "../studio-state.ts";
import type { Button, Footer } from "./types.ts";
import { isText } from "./values.ts";

const PROMISE = "nothing starts from this window";
const ON_THE_CARD = ". You start the edit on Moxel’s card";

/** Returns the footer of a plan: its price and two buttons. */
export function footer(price: Partial<Price> | null | undefined): Footer {
  const line = isText(price?.line) ? price.line : null;
  const asked = price?.state ?? "none";
  const state = (asked === "priced" || asked === "stale") && !line ? "none" : asked;
  const isPriced = state === "priced";
  const actions: Button[] = [
    { key: "footer.cancel", id: "cancel", label: "Cancel", disabled: false },
    {
      key: "footer.show-plan",
      id: "show-plan",
      label: state === "made" || state === "opening" ? "Show the edit" : "Show the plan",
      primary: true,
      disabled: state === "pricing" || state === "making" || state === "opening",
    },
  ];
  return {
    state,
    ...priceWords(state, line ?? "", price?.why),
    sub: capitalised(`${PROMISE}${isPriced ? ON_THE_CARD : ""}`),
    stale: state === "stale",
    live: "polite",
    actions,
  };
}

function priceWords(
  state: Price["state"],
  line: string,
  why: string | null | undefined,
): Pick<Footer, "words" | "lines"> {
  const at = line.lastIndexOf(" · ");
  const [cost, time] = at > 0 ? [line.slice(0, at), line.slice(at + 3)] : [line, ""];
  const whole = (words: string) => ({ words, lines: [words] });
  switch (state) {
    case "pricing":
      return whole("Working out the price…");
    case "priced":
      return { words: line, lines: [cost, time].filter(Boolean) };
    case "stale":
      return {
        words: `Changed since this price: ${line}`,
        lines: ["Changed since this price", cost],
      };
    case "failed":
      return whole(isText(why) ? why : "I couldn’t price this edit");
    case "making":
      return whole("This edit is being made");
    case "made":
      return whole("This edit is made");
    case "opening":
      return whole("Opening the edit…");
    case "none":
      return {
        words: "Show the plan to see what it costs",
        lines: ["Show the plan", "to see what it costs"],
      };
  }
}

/** For an edit that was made. */
export function editedFooter({
  finalCut,
  opening,
  exporting,
}: {
  finalCut?: FinalCutState | null | undefined;
  opening?: boolean | undefined;
  exporting?: ExportState | null | undefined;
}): Footer {
  const isOpening = Boolean(opening || finalCut?.opening);
  const words = finalCutWords(finalCut, isOpening);
  const actions: Button[] = [];
  if (finalCut?.ready && !finalCut.done) {
    actions.push({
      key: "footer.open-fcp",
      id: "open-fcp",
      label: "Open in Final Cut",
      disabled: isOpening,
    });
  }
  if (exporting) {
    actions.push({
      key: "footer.export",
      id: "export",
      label: "Export…",
      primary: true,
      disabled: exporting.state === "choosing" || exporting.state === "running",
    });
  }
  return {
    state: "none",
    words,
    lines: words ? [words] : [],
    sub: "",
    stale: false,
    live: "polite",
    actions,
  };
}

function finalCutWords(finalCut: FinalCutState | null | undefined, isOpening: boolean): string {
  if (finalCut?.done) return "In Final Cut Pro";
  if (finalCut?.ready && isOpening) return "Opening in Final Cut Pro…";
  return finalCut?.failed ? "Couldn’t open in Final Cut Pro" : "";
}

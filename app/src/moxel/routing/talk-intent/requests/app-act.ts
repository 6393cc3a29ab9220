/**
 * NAME     app-act: a sum asked of a spreadsheet, or a colour asked of a spreadsheet or document
 * PURPOSE  Over those apps the words ask the app to do it; elsewhere they ask for a lesson or a mark.
 * SCOPE    appAct, over normalised text
 */
import { type AppId, docApp, sheetApp } from "../apps.ts";
import {
  DO_LEAD_RE,
  DO_POLITE_RE,
  pastOpener,
  QUESTION_RE,
} from "#main/shared/said-words/openers.ts";
import { opens, past, someWords } from "#main/shared/patterns.ts";
import { COLOUR } from "../vocabulary.ts";

const SHEET_SUM_RE = opens`(?:sum|total|add up|average|count|multiply|subtract|divide)(?: up)? ${someWords(0, 3)}
    (?:columns?|rows?|cells?|numbers|values|figures|amounts|these|those|them)
  |add (?:these|those|them) up|(?:calculate|work out|compute) the (?:sum|total|average|mean)`;
const APP_COLOUR_RE = opens`(?:colou?r|shade|highlight|fill|make|turn|mark|paint) ${someWords(1, 8)}${COLOUR}
  |colou?r (?:code|the|this|these|those)`;

export function appAct(text: string, app: AppId): boolean {
  const inSheet = sheetApp(app);
  if (!inSheet && !docApp(app)) return false;
  const rest = past(DO_LEAD_RE, text);
  if (!DO_POLITE_RE.test(rest) && QUESTION_RE.test(rest)) return false;
  const ask = pastOpener(DO_POLITE_RE, rest);
  return (inSheet && SHEET_SUM_RE.test(ask)) || APP_COLOUR_RE.test(ask);
}

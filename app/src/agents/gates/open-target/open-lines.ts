/**
 * NAME     open-lines: the messages that the model receives when an open is refused
 * PURPOSE  They tell the model what it may open, so that it does not guess.
 * SCOPE    Exports the OpenLines type and its default, OPEN_LINES. The screen lane may supply its own wording.
 */
export interface OpenLines {
  notInTask: string;
  onlyFields: string;
  fieldsText: string;
  notAddress: string;
  onlyHttp: string;
  noCredentials: string;
  tooLong: string;
  publicOnly: string;
  needsYou: string;
  giveApp: string;
  anyAppOnly: string;
  anyAppOnlyWin: string;
  paneOnly: string;
  paneOnlyWin: string;
  openOnly: (list: string) => string;
  openOnlyNotUrl: (allowed: string) => string;
  openUrlIn: (browser: string) => string;
}

export const OPEN_LINES: OpenLines = {
  notInTask: "The task names nothing to open. Work in the app that is in front.",
  onlyFields: 'The open tool takes only "app", "url" and "pane".',
  fieldsText: "Give the app, the address and the pane as text.",
  notAddress: "That is not a whole web address. Give one that starts with https://.",
  onlyHttp: "Only http and https addresses can be opened.",
  noCredentials: "An address with a user name or a password in it is never opened.",
  tooLong: "That address is too long to open.",
  publicOnly: "Only public web sites can be opened.",
  needsYou: "Only the user can open that. Stop here and say what is left to do.",
  giveApp: "Name the app or the web address to open.",
  anyAppOnly: "Only an everyday app of this Mac can be opened here.",
  anyAppOnlyWin: "Only an everyday app of this PC can be opened here.",
  paneOnly: "Only the Appearance, Displays and Sound panes of System Settings can be opened.",
  paneOnlyWin: "Only the Appearance, Displays and Sound pages of Settings can be opened.",
  openOnly: (list) => `This task may open only ${list}.`,
  openOnlyNotUrl: (allowed) => `This task opens no web address. It may open only ${allowed}.`,
  openUrlIn: (browser) => `A web address opens only in ${browser}.`,
};

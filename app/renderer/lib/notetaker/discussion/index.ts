/**
 * NAME     discussion: the rules by which the Notes page keeps and saves its discussion
 * PURPOSE  Gathers them in one object. None touches a page element or a channel.
 * SCOPE    Exports NotesDiscussion.
 */
import * as marker from "./marker.ts";
import * as record from "./record.ts";
import * as rules from "./rules.ts";
import { createSaver } from "./saver.ts";
import * as title from "./title.ts";

export const NotesDiscussion = Object.freeze({
  ...rules,
  ...record,
  ...marker,
  ...title,
  createSaver,
});

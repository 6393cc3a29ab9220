export type DeskAction = "stop" | "carry-on" | "approve-more" | "open-movie" | "changes" | "what";
export interface DeskCard {
  runId: string;
  title: string;
  line: string;
  state: string;
  live: boolean;
  actions: readonly { id: DeskAction; label: string }[];
  story: readonly string[] | null;
}

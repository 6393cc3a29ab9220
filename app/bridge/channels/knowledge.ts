/**
 * NAME     knowledge: channels of the calendar, the user's folders, projects, skills and tool servers
 * PURPOSE  A page refers to things by id. A path is accepted only if the user dropped or picked
 *          that file.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type { CalendarNow, CalendarStatus } from "../types/calendar.ts";
import type { ConnectorAnswer, ConnectorRefusal, ConnectorView } from "../types/connectors.ts";
import type {
  FolderListing,
  KnowledgeStatus,
  PersonaFormSaved,
  PersonaFormStatus,
  PersonaStatus,
  PersonaSummary,
} from "../types/content-sources.ts";
import type {
  AddedFiles,
  ProjectFile,
  ProjectList,
  ProjectPatch,
  ProjectRecord,
} from "../types/projects.ts";
import type {
  AppSkillRow,
  Done,
  Imported,
  Refused,
  SkillRow,
  SkillStats,
} from "../types/skills.ts";
import { request, toMain } from "./kinds.ts";

export const knowledgeChannels = {
  "calendar:status": request<[], CalendarStatus>("ov.calendarStatus"),
  "calendar:current": request<[], CalendarNow>("ov.calendarCurrent"),
  "calendar:request-access": request("ov.calendarRequestAccess"),
  "calendar:open-access": request("ov.calendarOpenAccess"),
  "knowledge:status": request<[], KnowledgeStatus | null>("ov.knowledgeStatus"),
  "knowledge:open": request<[], string | null>("ov.knowledgeOpen"),
  "knowledge:browse": request<[folder?: string], FolderListing | null>("ov.knowledgeBrowse"),
  "knowledge:setPath": request<[folder: string], KnowledgeStatus | { error: string }>(
    "ov.knowledgeSetPath",
  ),
  "knowledge:reload": request<[], KnowledgeStatus | null>("ov.knowledgeReload"),
  "persona:status": request<[], PersonaStatus | null>("ov.personaStatus"),
  "persona:open": request<[], string | null>("ov.personaOpen"),
  "persona:browse": request<[folder?: string], FolderListing | null>("ov.personaBrowse"),
  "persona:setPath": request<[folder: string], PersonaSummary | { error: string }>(
    "ov.personaSetPath",
  ),
  "persona:reload": request<[], PersonaSummary | null>("ov.personaReload"),
  "persona:form": request<[], PersonaFormStatus | null>("ov.personaForm"),
  "persona:save-form": request<[form: Record<string, unknown>], PersonaFormSaved>(
    "ov.personaSaveForm",
  ),
  "projects:list": request<[], ProjectList | null>("ov.projectsList"),
  "projects:create": request<[project: { name: string }], ProjectRecord | null>(
    "ov.projectsCreate",
  ),
  "projects:update": request<[id: string, patch: ProjectPatch], ProjectRecord | null>(
    "ov.projectsUpdate",
  ),
  "projects:delete": request<[id: string], boolean | null>("ov.projectsDelete"),
  "projects:activate": request<[id: string | null], ProjectList | null>("ov.projectsActivate"),
  "projects:files": request<[id: string], { files: ProjectFile[] } | null>("ov.projectsFiles"),
  "projects:pick-files": request<[], { paths: string[] } | null>("ov.projectsPickFiles"),
  "projects:add-files": request<[id: string, paths: string[]], AddedFiles | null>(
    "ov.projectsAddFiles",
  ),
  "projects:remove-file": request<[id: string, fileId: string], boolean | null>(
    "ov.projectsRemoveFile",
  ),
  "skills:list": request<
    [query?: unknown],
    { ok: true; skills: SkillRow[]; stats: SkillStats } | Refused
  >("ov.skillsList"),
  "skills:get": request<[slug: string]>("ov.skillsGet"),
  "skills:search": request<[query: string, limit?: number]>("ov.skillsSearch"),
  "skills:import": request<[file: { markdown: string; fileName: string }], Imported>(
    "ov.skillsImport",
  ),
  "skills:remove": request<[slug: string], Done>("ov.skillsRemove"),
  /** Brings back the skill that was removed last, whether it is one for an app or not. */
  "skills:restore": request<[], Done>("ov.skillsRestore"),
  "skills:set-active": request<[slugs: string[]], { ok: true; activeSkills: string[] } | Refused>(
    "ov.skillsSetActive",
  ),
  "skills:lint": request<[markdown: string]>("ov.skillsLint"),
  "skills:package": request<[folder: string]>("ov.skillsPackage"),
  "skills:scaffold":
    request<[name: string, description: string, author: string]>("ov.skillsScaffold"),
  "appSkills:list": request<[], { ok: true; skills: AppSkillRow[] } | Refused>("ov.appSkillsList"),
  "appSkills:save": request<[skill: Record<string, unknown>]>("ov.appSkillsSave"),
  "appSkills:delete": request<[slug: string], Done>("ov.appSkillsDelete"),
  "mcp:list": request<[], { ok: true; connectors: ConnectorView[] } | ConnectorRefusal>(
    "connectors.list",
  ),
  "mcp:add": request<
    [server: { name?: string; url: string; token?: string; apps?: string[] }],
    ConnectorAnswer
  >("connectors.add"),
  "mcp:update": request<[change: { id: string; name?: string; apps?: string[] }], ConnectorAnswer>(
    "connectors.update",
  ),
  "mcp:remove": request<[id: string], { ok: true } | ConnectorRefusal>("connectors.remove"),
  "mcp:refresh": request<[id: string], ConnectorAnswer>("connectors.refresh"),
  "mcp:call": request<
    [call: { id: string; tool: string; arguments: Record<string, unknown>; via?: string }],
    { ok: true; result: unknown } | ConnectorRefusal
  >("connectors.call"),
};

export const knowledgePushes = {
  "knowledge:indexing": toMain<{ active: boolean }>(),
  "persona:indexing": toMain<{ active: boolean }>(),
};

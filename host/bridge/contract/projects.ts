import type {
  AssetFacts,
  AssetFilter,
  AssetRecord,
  ImportMode,
  ListedProjectFolder,
  ProjectFolderRecord,
  ProjectListEntry,
  ProjectLock,
  ProjectManifest,
  ProjectOptions,
  TimelineFile,
  TimelineState,
  TrashedProject,
} from '@/common/project'
import type { HandlerResult, ListResult } from '@/common/results'
import { job, notice, of, pageNotice, request } from '../kinds'
import type { TextChange } from '../longText'
import type { OpenRecord } from './records'

/** Projects, their folders, assets and timelines on disk. */

export interface OlderProjectEntry {
  id: string
  name: string
  path: string
  resolution: string
  fps: number
  duration: string
  size: string
  thumbnail: string | null
  favorited: boolean
  createdAt: number
  modifiedAt: number
}

export interface MaterializeRequest {
  duzProjectId: string
  renderJobId?: string | null
  autoEditJobId?: string | null
  name?: string | null
  requestId?: string | null
}

export interface MaterializeProgress {
  requestId: string | null
  duzProjectId: string
  phase: 'resolving' | 'download' | 'extract' | 'verify' | 'import' | 'cover' | 'done' | 'error'
  message?: string
  /** Bytes of a download. */
  received?: number
  total?: number | null
}

export interface DuzOriginEntry {
  duzProjectId: string
  projectPath: string
  renderJobId: string | number | null
  mode: string | null
  materializedAt: string | null
}

export const project = {
  save: request('project:save', of<(projectData: TimelineState) => HandlerResult<{ savedAt: string }>>()),
  onLoaded: pageNotice('project:loaded', of<{ path: string; data: unknown }>()),
  listProjects: request(
    'project:listProjects',
    of<() => ListResult<{ projects: OlderProjectEntry[]; count?: number }>>(),
  ),
}

const folders = {
  create: request(
    'folders:create',
    of<
      (
        name: string,
        options?: { kind?: 'series' | 'style' },
      ) => HandlerResult<{ folder: ProjectFolderRecord }>
    >(),
  ),
  list: request('folders:list', of<() => ListResult<{ folders: ListedProjectFolder[] }>>()),
  rename: request(
    'folders:rename',
    of<
      (folderPath: string, name: string) => HandlerResult<{ folder: ProjectFolderRecord }, { locked: true }>
    >(),
  ),
  delete: request(
    'folders:delete',
    of<
      (
        folderPath: string,
        options?: { force?: boolean },
      ) => HandlerResult<unknown, { notEmpty: true; locked: true }>
    >(),
  ),
  readDetails: request(
    'folders:readDetails',
    of<
      (
        folderPath: string,
      ) => HandlerResult<{ details: OpenRecord | null; markdown: string | null; folderPath: string }>
    >(),
  ),
  writeDetails: request(
    'folders:writeDetails',
    of<(folderPath: string, details: OpenRecord, markdown: string) => HandlerResult>(),
  ),
  addAsset: request(
    'folders:addAsset',
    of<
      (
        folderPath: string,
        sourcePath: string,
        name?: string,
      ) => HandlerResult<{ relativePath: string; absolutePath: string }>
    >(),
  ),
}

/** Deleted projects and folders that can still come back. */
const trash = {
  list: request('trash:list', of<() => ListResult<{ projects: TrashedProject[] }>>()),
  restore: request(
    'trash:restore',
    of<(entryName: string) => HandlerResult<{ projectPath: string; name: string }>>(),
  ),
  /** Removes one entry for good, or all of them. */
  purge: request('trash:purge', of<(options?: { entryName?: string }) => ListResult<{ removed: number }>>()),
}

export const projectAPI = {
  /** Copies a medium from elsewhere into the project, under its own identifier. */
  gatherMedium: request(
    'project:gatherMedium',
    of<
      (projectPath: string, mediaId: string, filePath: string) => HandlerResult<{ metadata: AssetRecord }>
    >(),
  ),
  /** Packs the whole project into one file. Progress in percent. */
  archive: job(
    'project:archive',
    of<{
      input: { projectPath: string; targetPath: string }
      progress: number
      result: { path: string; bytes: number }
    }>(),
  ),
  create: request(
    'project:create',
    of<
      (
        name: string,
        options?: ProjectOptions,
      ) => HandlerResult<{
        projectPath: string
        projectId: string
        manifest: ProjectManifest
        oneDriveWarning?: string | null
      }>
    >(),
  ),
  open: request(
    'project:open',
    of<
      (
        projectPath: string,
        options?: { readOnly?: boolean; force?: boolean },
      ) => HandlerResult<
        { projectPath: string; manifest: ProjectManifest; readOnly: boolean; integrityIssues: string[] },
        { locked: true; lockInfo: ProjectLock; notFound: true }
      >
    >(),
  ),
  close: request('project:close', of<() => HandlerResult>()),
  save: request('project:save', of<(state: TimelineState) => HandlerResult<{ savedAt: string }>>()),
  listAll: request(
    'project:listAll',
    of<
      () => ListResult<{
        projects: ProjectListEntry[]
        /** The folder that they lie in. */
        root?: string
        /** A folder with earlier projects that is there again, since another one was chosen in its place. */
        formerRoot?: string | null
      }>
    >(),
  ),
  delete: request(
    'project:delete',
    of<
      (
        projectPath: string,
        options?: { projectId?: string; force?: boolean /** It comes back from there. */; toTrash?: boolean },
      ) => HandlerResult<
        { renamed?: boolean; marked?: boolean; duzProjectId?: string },
        { locked: true /** A film is being exported from it. */; inUse: true }
      >
    >(),
  ),
  /** Once: the project that was open when the page before this one died. */
  takeInterrupted: request('project:takeInterrupted', of<() => string | null>()),
  /** Gives a project that was made aside its place in the list. */
  settle: request('project:settle', of<(projectPath: string) => HandlerResult<{ projectPath: string }>>()),
  /**
   * Has all projects in another folder from now on, for whoever has lost the disk with the former one, or has it back.
   * Null stays with today's.
   */
  setRoot: request('project:setRoot', of<(path: string | null) => HandlerResult<{ path: string }>>()),
  /** Copies a project with its media into a folder beside it. */
  copy: request(
    'project:copy',
    of<(projectPath: string, name: string) => HandlerResult<{ projectPath: string; projectId: string }>>(),
  ),
  /** The same for whoever waits for it, also at another place: a project can be as large as a disk. In percent. */
  duplicate: job(
    'project:duplicate',
    of<{
      input: { projectPath: string; name: string; place?: string }
      progress: number
      result: { projectPath: string; projectId: string }
    }>(),
  ),
  moveToFolder: request(
    'project:moveToFolder',
    of<
      (
        projectPath: string,
        folderPath: string | null,
      ) => HandlerResult<{ projectPath: string }, { locked: true }>
    >(),
  ),
  setName: request(
    'project:setName',
    of<
      (
        projectPath: string,
        name: string,
        options?: { ifName?: string },
      ) => HandlerResult<{ name: string; projectId: string | null; skipped?: boolean }>
    >(),
  ),
  folders,
  trash,
  setThumbnail: request(
    'project:setThumbnail',
    of<(projectPath: string, imageDataUrl: string) => HandlerResult<{ path: string }>>(),
  ),
  getThumbnail: request(
    'project:getThumbnail',
    of<(projectPath: string) => HandlerResult<{ dataUrl: string }>>(),
  ),
  generateFirstFrameThumbnail: request(
    'project:generateFirstFrameThumbnail',
    of<(projectPath: string) => HandlerResult<{ dataUrl: string }>>(),
  ),
  onReleaseMedia: pageNotice('project:releaseMedia', of<string>(), true),
  materializeDuz: request(
    'project:materializeDuz',
    of<
      (payload: MaterializeRequest) => HandlerResult<{
        projectPath: string
        projectId: string
        mode: string
        alreadyExisted: boolean
        warnings: string[]
      }>
    >(),
  ),
  listDuzOrigins: request('project:listDuzOrigins', of<() => ListResult<{ origins: DuzOriginEntry[] }>>()),
  onMaterializeProgress: notice('project:materializeProgress', of<MaterializeProgress>()),
}

export const assetAPI = {
  import: request(
    'asset:import',
    of<
      (
        projectPath: string,
        filePath: string,
        copyMode?: ImportMode,
        metadata?: AssetFacts,
      ) => HandlerResult<{ uuid: string; metadata: AssetRecord }, { unreadable: true }>
    >(),
  ),
  /** The assets that a file, as it is now, was imported as. */
  ofFile: request(
    'asset:ofFile',
    of<(projectPath: string, filePath: string) => ListResult<{ uuids: string[] }>>(),
  ),
  update: request(
    'asset:update',
    of<
      (
        projectPath: string,
        assetUuid: string,
        updates: Partial<AssetRecord>,
      ) => HandlerResult<{ metadata: AssetRecord }>
    >(),
  ),
  /** Gives a medium another file, with that one's facts. */
  relink: request(
    'asset:relink',
    of<
      (projectPath: string, assetUuid: string, filePath: string) => HandlerResult<{ metadata: AssetRecord }>
    >(),
  ),
  remove: request(
    'asset:remove',
    of<(projectPath: string, assetUuid: string, deleteFile?: boolean) => HandlerResult>(),
  ),
  resolve: request(
    'asset:resolve',
    of<
      (
        projectPath: string,
        assetUuid: string,
        useProxy?: boolean,
      ) => HandlerResult<{ path: string; isProxy: boolean; metadata: AssetRecord }, { offline: true }>
    >(),
  ),
  list: request(
    'asset:list',
    of<(projectPath: string, filter?: AssetFilter) => ListResult<{ assets: Record<string, AssetRecord> }>>(),
  ),
}

export const sfx = {
  import: request(
    'sfx:import',
    of<
      (projectPath: string | null, fileName: string) => HandlerResult<{ path: string; uuid: string | null }>
    >(),
  ),
}

/** What was done since the last save, and the timeline that came of it. */
export interface UnsavedWork {
  entries: { timestamp: number; label: string }[]
  timeline: TimelineState
  /** The project's version that others have saved since. */
  keptOther?: string
}

export const timelineAPI = {
  /** The work as JSON. */
  writeJournal: request(
    'timeline:writeJournal',
    of<(projectPath: string, journal: TextChange | null) => HandlerResult>(),
  ),
  readJournal: request(
    'timeline:readJournal',
    of<(projectPath: string) => HandlerResult<{ journal: UnsavedWork | null }>>(),
  ),
  load: request(
    'timeline:load',
    of<(projectPath: string, version?: string) => HandlerResult<{ timeline: TimelineFile }>>(),
  ),
  save: request(
    'timeline:save',
    of<
      (
        projectPath: string,
        timelineState: TimelineState,
        createHistory?: boolean,
      ) => HandlerResult<{ savedAt: string }>
    >(),
  ),
  /** Likewise with the state as JSON, for the editor, which saves a little more of the same each time. */
  saveText: request(
    'timeline:saveText',
    of<
      (
        projectPath: string,
        timelineState: TextChange,
        createHistory: boolean,
      ) => HandlerResult<{
        savedAt: string
        /** The version with what another computer had saved meanwhile. */
        keptOther?: string
      }>
    >(),
  ),
}

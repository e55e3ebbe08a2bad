import type {
  AssetFacts,
  AssetFilter,
  AssetRecord,
  FileMark,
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
import { family, job, notice, pageNotice, request } from '../kinds'
import type { TextChange } from '../longText'
import type { OpenRecord } from './records'

/** Projects, their folders, assets and timelines on disk. */

export interface OlderProjectEntry
  extends Pick<
    ProjectListEntry,
    'id' | 'name' | 'path' | 'resolution' | 'fps' | 'duration' | 'size' | 'thumbnail'
  > {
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

export const project = family('project:', {
  save: request<[projectData: TimelineState], HandlerResult<{ savedAt: string }>>(),
  onLoaded: pageNotice<{ path: string; data: unknown }>(),
  listProjects: request<[], ListResult<{ projects: OlderProjectEntry[]; count?: number }>>(),
})

const folders = family('folders:', {
  create: request<
    [name: string, options?: { kind?: 'series' | 'style' }],
    HandlerResult<{ folder: ProjectFolderRecord }>
  >(),
  list: request<[], ListResult<{ folders: ListedProjectFolder[] }>>(),
  rename: request<
    [folderPath: string, name: string],
    HandlerResult<{ folder: ProjectFolderRecord }, { locked: true }>
  >(),
  delete: request<
    [folderPath: string, options?: { force?: boolean }],
    HandlerResult<unknown, { notEmpty: true; locked: true }>
  >(),
  readDetails: request<
    [folderPath: string],
    HandlerResult<{ details: OpenRecord | null; markdown: string | null; folderPath: string }>
  >(),
  writeDetails: request<[folderPath: string, details: OpenRecord, markdown: string], HandlerResult>(),
  addAsset: request<
    [folderPath: string, sourcePath: string, name?: string],
    HandlerResult<{ relativePath: string; absolutePath: string }>
  >(),
})

/** Deleted projects and folders that can still come back. */
const trash = family('trash:', {
  list: request<[], ListResult<{ projects: TrashedProject[] }>>(),
  restore: request<[entryName: string], HandlerResult<{ projectPath: string; name: string }>>(),
  /** Removes one entry for good, or all of them. */
  purge: request<[options?: { entryName?: string }], ListResult<{ removed: number }>>(),
})

interface ProjectCopy {
  projectPath: string
  projectId: string
  /** Media that it lacks, since their disks are away. */
  away: string[]
}

export const projectAPI = family('project:', {
  /** Copies a medium from elsewhere into the project, under its own identifier. */
  gatherMedium: request<
    [projectPath: string, mediaId: string, filePath: string],
    HandlerResult<{ metadata: AssetRecord }>
  >(),
  /** Packs the whole project into one file. Progress in percent. */
  archive: job<{
    input: { projectPath: string; targetPath: string }
    progress: number
    result: { path: string; bytes: number }
  }>(),
  create: request<
    [name: string, options?: ProjectOptions],
    HandlerResult<{
      projectPath: string
      projectId: string
      manifest: ProjectManifest
      oneDriveWarning?: string | null
    }>
  >(),
  open: request<
    [projectPath: string, options?: { readOnly?: boolean; force?: boolean; keepsOwn?: boolean }],
    HandlerResult<
      { projectPath: string; manifest: ProjectManifest; readOnly: boolean; integrityIssues: string[] },
      { locked: true; lockInfo: ProjectLock; notFound: true }
    >
  >(),
  close: request<[], HandlerResult>(),
  save: request<[state: TimelineState], HandlerResult<{ savedAt: string }>>(),
  listAll: request<
    [],
    ListResult<{
      projects: ProjectListEntry[]
      /** The folder that they lie in. */
      root?: string
      /** A folder with earlier projects that is there again, since another one was chosen in its place. */
      formerRoot?: string | null
    }>
  >(),
  delete: request<
    [
      projectPath: string,
      options?: { projectId?: string; force?: boolean /** It comes back from there. */; toTrash?: boolean },
    ],
    HandlerResult<
      { renamed?: boolean; marked?: boolean; duzProjectId?: string },
      {
        locked: true
        /** A film is being exported from it. */
        inUse: true
        notFound: true
        /** With its disk. */
        away: true
      }
    >
  >(),
  /** Once: the project that was open when the page before this one died. */
  takeInterrupted: request<[], string | null>(),
  /** Gives a project that was made aside its place in the list. */
  settle: request<[projectPath: string], HandlerResult<{ projectPath: string }>>(),
  /**
   * Has all projects in another folder from now on, for whoever has lost the disk with the former one, or has it back.
   * Null stays with today's.
   */
  setRoot: request<[path: string | null], HandlerResult<{ path: string }>>(),
  /** Copies a project with its media into a folder beside it. */
  copy: request<[projectPath: string, name: string], HandlerResult<ProjectCopy>>(),
  /** The same for whoever waits for it, also at another place: a project can be as large as a disk. In percent. */
  duplicate: job<{
    input: { projectPath: string; name: string; place?: string }
    progress: number
    result: ProjectCopy
  }>(),
  moveToFolder: request<
    [projectPath: string, folderPath: string | null],
    HandlerResult<{ projectPath: string }, { locked: true }>
  >(),
  setName: request<
    [projectPath: string, name: string, options?: { ifName?: string }],
    HandlerResult<{ name: string; projectId: string | null; skipped?: boolean }>
  >(),
  folders,
  trash,
  setThumbnail: request<[projectPath: string, imageDataUrl: string], HandlerResult<{ path: string }>>(),
  getThumbnail: request<[projectPath: string], HandlerResult<{ dataUrl: string }>>(),
  generateFirstFrameThumbnail: request<[projectPath: string], HandlerResult<{ dataUrl: string }>>(),
  onReleaseMedia: pageNotice<string>(true),
  materializeDuz: request<
    [payload: MaterializeRequest],
    HandlerResult<{
      projectPath: string
      projectId: string
      mode: string
      alreadyExisted: boolean
      warnings: string[]
    }>
  >(),
  listDuzOrigins: request<[], ListResult<{ origins: DuzOriginEntry[] }>>(),
  onMaterializeProgress: notice<MaterializeProgress>(),
})

export const assetAPI = family('asset:', {
  import: request<
    [projectPath: string, filePath: string, copyMode?: ImportMode, metadata?: AssetFacts],
    HandlerResult<{ uuid: string; metadata: AssetRecord }, { unreadable: true }>
  >(),
  /** The assets that a file, as it is now, was imported as. */
  ofFile: request<[projectPath: string, filePath: string], ListResult<{ uuids: string[] }>>(),
  /** What a file is now, and whether it is another one than the one that is known. */
  look: request<[filePath: string, known?: FileMark], HandlerResult<{ mark: FileMark; isOther: boolean }>>(),
  update: request<
    [projectPath: string, assetUuid: string, updates: Partial<AssetRecord>],
    HandlerResult<{ metadata: AssetRecord }>
  >(),
  /** Gives a medium another place, or another file: all is made of that anew, and after `wasOther` what is drawn. */
  relink: request<
    [projectPath: string, assetUuid: string, filePath: string, isSame: boolean, wasOther?: boolean],
    HandlerResult<{ metadata: AssetRecord }>
  >(),
  remove: request<[projectPath: string, assetUuid: string, deleteFile?: boolean], HandlerResult>(),
  resolve: request<
    [projectPath: string, assetUuid: string, useProxy?: boolean],
    HandlerResult<{ path: string; isProxy: boolean; metadata: AssetRecord }, { offline: true }>
  >(),
  list: request<
    [projectPath: string, filter?: AssetFilter],
    ListResult<{ assets: Record<string, AssetRecord> }>
  >(),
})

export const sfx = family('sfx:', {
  import: request<
    [projectPath: string | null, fileName: string],
    HandlerResult<{ path: string; uuid: string | null }>
  >(),
})

/** What was done since the last save, and the timeline that came of it. */
export interface UnsavedWork {
  entries: { timestamp: number; label: string }[]
  timeline: TimelineState
  /** The project's version that others have saved since. */
  keptOther?: string
}

export const timelineAPI = family('timeline:', {
  /** The work as JSON. */
  writeJournal: request<[projectPath: string, journal: TextChange | null], HandlerResult>(),
  readJournal: request<[projectPath: string], HandlerResult<{ journal: UnsavedWork | null }>>(),
  load: request<[projectPath: string, version?: string], HandlerResult<{ timeline: TimelineFile }>>(),
  save: request<
    [projectPath: string, timelineState: TimelineState, createHistory?: boolean],
    HandlerResult<{ savedAt: string }>
  >(),
  /** Likewise with the state as JSON, for the editor, which saves a little more of the same each time. */
  saveText: request<
    [projectPath: string, timelineState: TextChange, createHistory: boolean],
    HandlerResult<{
      savedAt: string
      /** The version with what another computer had saved meanwhile. */
      keptOther?: string
    }>
  >(),
})

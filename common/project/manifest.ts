export interface Resolution {
  width: number
  height: number
}

/** `project.json`. Keys that others add go behind these and are kept. */
export interface ProjectManifest {
  project_id: string
  name: string
  /** Missing in manifests that were rebuilt: those count as video projects. */
  project_type?: 'video' | 'graphic'
  created_at: string
  last_saved_at: string
  version: string
  fps: number
  resolution: Resolution
  sample_rate: number
  /** Relative to the project folder, like the two below. */
  active_timeline: string
  assets_index: string
  settings_file: string
  /** Seconds; mirrors the saved timeline's length. */
  duration?: number
  duz_origin?: DuzOrigin
  /** The id of the project that this folder was copied from by hand: others may know it by that. */
  copied_from?: string
  [key: string]: unknown
}

/** Where a project came from that the editing backend made. */
export interface DuzOrigin {
  schema: number
  duz_project_id: string
  duz_external_id: string | null
  render_job_id: string | number | null
  auto_edit_job_id: string | number | null
  instruction: string | null
  mode: 'tarball' | 'output'
  materialized_at: string
  source_file_by_media_id: Record<string, string | number | null>
  /** Bytes of each medium as it came: another file may take its place. */
  size_by_media_id?: Record<string, number>
  warnings: string[]
}

/** `.lock`: who has the project open. */
export interface ProjectLock {
  user: string
  hostname: string
  /** The system's number of the computer, where it has one. */
  machine?: string
  pid: number
  /** Renewed while the project stays open. */
  openedAt: string
  /** When the process began, where the system tells: its number may be another one's later. */
  started?: string
}

export interface ProjectOptions {
  fps?: number
  resolution?: Resolution
  sampleRate?: number
  projectType?: 'video' | 'graphic' | (string & {})
  /** A Project Folder to create the project in. */
  folderPath?: string | null
  /** The folder that the project gets, in a place of the user's choice; else it lies among the others. */
  place?: string
  /** Hidden and unlisted until it is filled and `projectAPI.settle` gives it its place; gone when that never comes. */
  aside?: boolean
  /** Keeps the identity of a project that comes from elsewhere. */
  projectId?: string
  /** Leaves the editor's current project alone, as runs in the background do. */
  keepCurrentProject?: boolean
}

/** A Project Folder: projects of one series or one editing style. */
export interface ProjectFolderRecord {
  id: string
  name: string
  kind?: 'series' | 'style'
  createdAt?: string
  path: string
}

export interface ListedProjectFolder extends ProjectFolderRecord {
  projectCount: number
  hasDetails: boolean
}

/** A project as the start page shows it. */
export interface ProjectListEntry {
  id: string
  project_id: string
  name: string
  projectType: 'video' | 'graphic'
  path: string
  created: string
  lastSaved: string
  fps: number
  /** As 1920x1080. */
  resolution: string
  size: string
  /** Null when the length can't be known. */
  durationSeconds: number | null
  duration: string
  /** A data address. */
  thumbnail: string | null
  duzOrigin: DuzOrigin | null
  /** Made by the editing backend. */
  aiOrigin: boolean
  folderId: string | null
  folderPath: string | null
}

/** A project or Project Folder in the trash. */
export interface TrashedProject extends Pick<ProjectListEntry, 'id' | 'name' | 'path' | 'durationSeconds'> {
  entryName: string
  originalName: string
  /** Milliseconds since the epoch. */
  trashedAt: number
  project_id: string | null
}

import { generateId } from '@/common/basics'
import type { ProjectListEntry } from '@/common/project'

export interface ImportProgress {
  phase: string
  /** Bytes of a download. */
  received?: number
  total?: number | null
}

/** One project on the home page; which fields it has depends on where it comes from. */
export interface HomeProjectEntry
  extends Pick<ProjectListEntry, 'id' | 'name' | 'projectType'>,
    Partial<
      Omit<ProjectListEntry, 'id' | 'name' | 'projectType' | 'project_id' | 'path' | 'thumbnail' | 'fps'>
    > {
  /** Null for projects that are not on this disk. */
  path: string | null
  /** A picture address; "placeholder" while there is none. */
  thumbnail: string | null
  fps?: number | string
  createdAt?: number
  modifiedAt?: number
  favorited?: boolean
  instruction?: string
  /** Only the editing backend has it: what it does there, and how far its way here is. */
  ai?: { status: string; progress: number; import: ImportProgress | null }
  cloudOnly?: boolean
  cloudSynced?: boolean
  cloudUpdatedAt?: number
  /** Of the state there that the user sees here. */
  cloudRevision?: number
}

export const PLACEHOLDER = 'placeholder'
export const hasPicture = ({ thumbnail }: Pick<HomeProjectEntry, 'thumbnail'>): boolean =>
  Boolean(thumbnail) && thumbnail !== PLACEHOLDER

export function newEntry(record: Partial<HomeProjectEntry>): HomeProjectEntry {
  const now = Date.now()
  const given = Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))
  return {
    id: generateId('proj'),
    name: `Projekt ${now}`,
    resolution: '1080p',
    fps: 30,
    createdAt: now,
    modifiedAt: now,
    thumbnail: PLACEHOLDER,
    durationSeconds: 0,
    duration: '0:00',
    size: '0K',
    favorited: false,
    path: null,
    ...given,
    projectType: record.projectType === 'graphic' ? 'graphic' : 'video',
  }
}

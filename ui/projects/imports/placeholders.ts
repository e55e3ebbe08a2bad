/*
 * Turns projects of the backend into home page entries and finds the backend's id in such an entry
 * again. An entry's id is the backend id behind a fixed prefix, so the prefix both marks the entry
 * and can be cut off before an import or a deletion. Progress, imports and posters are looked up
 * by the bare id as text.
 */
import type { DuzProject } from '@/making/editing-backend'
import { type HomeProjectEntry, type ImportProgress, PLACEHOLDER } from '../entries'

const PREFIX = 'duz:'

export const isPlaceholderId = (id: string) => id.startsWith(PREFIX)
export const duzIdOf = (entryId: string) => entryId.slice(PREFIX.length)

export interface Known {
  /** By the ids that the backend gives them. */
  progress: ReadonlyMap<string, number>
  imports: ReadonlyMap<string, ImportProgress>
  posters: Readonly<Record<string, string>>
}

/**
 * Missing or unreadable text parses to NaN, which becomes undefined here instead of spreading
 * through comparisons of dates.
 */
const timeOf = (text?: string) => Date.parse(text ?? '') || undefined

/** A project that only the editing backend has, as a card of the home page. */
export function placeholderOf(project: DuzProject, { progress, imports, posters }: Known): HomeProjectEntry {
  const id = String(project.id)
  return {
    id: PREFIX + id,
    name: project.name || project.external_id || 'KI-Projekt',
    projectType: 'video',
    path: null,
    thumbnail: project.thumbnail_url || posters[id] || PLACEHOLDER,
    aiOrigin: true,
    instruction: project.instruction ?? '',
    createdAt: timeOf(project.created_at),
    modifiedAt: timeOf(project.updated_at),
    ai: {
      status: project.status ?? 'ready',
      progress: progress.get(id) ?? 0,
      import: imports.get(id) ?? null,
    },
  }
}

/** What a card says in place of size and length. */
export function placeholderText({ status, progress, import: work }: NonNullable<HomeProjectEntry['ai']>) {
  // A running import goes before the backend's status. With 30 of 120 received the text ends in
  // "25 %"; without a total, or with 0, there is no percentage and no division.
  if (work) {
    const percent = work.total ? ` ${Math.round((100 * (work.received ?? 0)) / work.total)} %` : ''
    return { icon: 'progress_activity', text: `Wird importiert${percent}` }
  }
  if (status === 'processing')
    return { icon: 'progress_activity', text: `Wird gerendert ${Math.round(progress * 100)} %` }
  if (status === 'failed') return { icon: 'error', text: 'Fehlgeschlagen' }
  return { icon: 'cloud_download', text: 'Zum Importieren öffnen' }
}

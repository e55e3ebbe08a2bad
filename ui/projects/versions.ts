import type { EditorState } from '@/common/project'
import { VERSIONS_KEY } from './localKeys'

interface AutoSaveVersion {
  id: string
  timestamp: number
  label: string
  clipCount: number
  trackCount: number
  stateSnapshot: Record<string, unknown>
}

const MOST_VERSIONS = 100
/** Characters for a project: the page's storage also has to hold settings, shortcuts and chats. */
const MOST_CHARACTERS = 250_000

const keyOf = (project: string) => `${VERSIONS_KEY}${project || 'default'}`

export function autoSaveVersions(project: string): AutoSaveVersion[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(keyOf(project)) ?? '[]')
    return Array.isArray(stored) ? stored : []
  } catch {
    return []
  }
}

type Snapshot = Pick<EditorState, 'tracks' | 'markers' | 'canvasSettings'> & Partial<EditorState>

/** Keeps the newest versions that fit; the whole history of a project is in its folder. */
export function addAutoSaveVersion(project: string, state: Snapshot): AutoSaveVersion {
  const now = Date.now()
  const { tracks, markers, canvasSettings, trackControls, zoom, scrollPosition, masterTextStyles } =
    state as Snapshot & Record<string, unknown>
  const version: AutoSaveVersion = {
    id: `v_${now}`,
    timestamp: now,
    label: 'Auto-save',
    clipCount: tracks.reduce((sum, { clips }) => sum + clips.length, 0),
    trackCount: tracks.length,
    stateSnapshot: {
      tracks,
      markers,
      canvasSettings,
      trackControls,
      zoom,
      scrollPosition,
      masterTextStyles,
    },
  }
  const texts = [version, ...autoSaveVersions(project)]
    .slice(0, MOST_VERSIONS)
    .map((entry) => JSON.stringify(entry))
  let size = texts.reduce((sum, text) => sum + text.length, 0)
  while (texts.length > 1 && size > MOST_CHARACTERS) size -= texts.pop()!.length
  for (;;) {
    try {
      localStorage.setItem(keyOf(project), `[${texts.join(',')}]`)
      return version
    } catch (error) {
      if (texts.length === 1) throw error
      texts.pop()
    }
  }
}

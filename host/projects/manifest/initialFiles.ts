/*
 * Builds the starting content of a project: the manifest from a name and options, and then, from
 * that manifest, the files beside it. The paths written into the manifest come from the same
 * layout constants as those files, so the two agree. Manifest repair uses newManifest too, as its
 * source of default values.
 */
import { randomUUID } from 'node:crypto'
import type { ProjectManifest, ProjectOptions } from '@/common/project'
import { ASSET_INDEX, SETTINGS, TIMELINE } from '../disk/layout'

/**
 * Spreading this copies the flags but shares the one clips array, so nobody may push into it.
 */
const rest = { clips: [], muted: false, locked: false, hidden: false }

const control = (height: number) => ({ muted: false, solo: false, locked: false, height })

const firstTimeline = {
  graphic: {
    // Graphics mostly lie over films, which a ground of their own would hide.
    canvasSettings: { backgroundColor: 'transparent' },
    tracks: [{ id: 't1', name: 'Grafik', type: 'video', ...rest, gauge: 100, height: 56 }],
    trackControls: { t1: control(56) },
  },
  video: {
    tracks: [
      { id: 't1', name: 'Main Track', type: 'video', ...rest, gauge: 100, height: 80 },
      { id: 't2', name: 'Audio 1', type: 'audio', isMainAudioTrack: true, ...rest, height: 56 },
    ],
    trackControls: { t1: control(80), t2: control(56) },
  },
}

/**
 * Takes the dashed form of 8-4-4-4-12 hex digits in either case; the UUID version is not checked.
 */
export const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/**
 * An id that fails the pattern is replaced by a random one, without an error. With || an fps or
 * sample rate of 0 falls back to its default as well.
 */
export function newManifest(name: string, options: ProjectOptions = {}): ProjectManifest {
  const now = new Date().toISOString()
  return {
    project_id: UUID.test(options.projectId ?? '') ? options.projectId! : randomUUID(),
    name,
    project_type: options.projectType === 'graphic' ? 'graphic' : 'video',
    created_at: now,
    last_saved_at: now,
    version: '1.0.0',
    fps: options.fps || 30,
    resolution: options.resolution ?? { width: 1920, height: 1080 },
    sample_rate: options.sampleRate || 48000,
    active_timeline: TIMELINE,
    assets_index: ASSET_INDEX,
    settings_file: SETTINGS,
  }
}

/** What a new project holds beside its manifest: path and content. */
export const firstFiles = (manifest: ProjectManifest): [string, unknown][] => [
  [ASSET_INDEX, { version: '1.0.0', assets: {} }],
  [
    TIMELINE,
    {
      version: '1.0.0',
      saved_at: manifest.created_at,
      duration: 0,
      ...firstTimeline[manifest.project_type ?? 'video'],
    },
  ],
  [SETTINGS, { autosave_interval: 300, proxy_quality: '720p', cache_limit_gb: 1, use_proxy: true }],
  ['metadata/markers.json', { markers: [], chapters: [], comments: [] }],
]

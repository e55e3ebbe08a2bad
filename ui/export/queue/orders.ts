import { withoutEntry } from '@/common/editing'
import { FILM_FORMATS } from '@/common/export'
import type { Size } from '@/common/geometry'
import { canvasOf, type EditorState, type ExportQueueEntry, MAIN_COMPOSITION_ID } from '@/common/project'
import type { ProjectPlace } from '@/making/world/projects'
import { EXPORT_RESOLUTIONS, resolutionSize } from '../dialog/sizes'
import { addJob, isSeenIn, type RenderQueueJob, renderJobs } from './jobs'
import { DEFAULT_PRESET_ID, type OutputPreset } from './modules'

/** From this quality on a film gets the bitrate of a master. */
const BEST = 95

function presetOf(entry: ExportQueueEntry, canvas: Size): OutputPreset {
  const resolution = EXPORT_RESOLUTIONS.find(({ id }) => id === entry.resolution)
  return {
    id: entry.preset_id ?? DEFAULT_PRESET_ID,
    label: entry.label ?? 'Film',
    format: FILM_FORMATS.find(({ id }) => id === entry.format)?.id ?? 'mp4',
    codec: entry.video_codec ?? null,
    fps: entry.fps ?? 30,
    ...(resolution ? resolutionSize(resolution, canvas) : canvas),
    ...(!entry.video_codec && (entry.quality ?? 0) >= BEST && { bitrate: '30M' }),
  }
}

/**
 * Films that the assistant was asked for wait among those that people have put together. The project keeps them until
 * they are started: the list ends with the application.
 */
export function takeOrders(state: EditorState, home: ProjectPlace) {
  const jobs = renderJobs.get().filter(isSeenIn(home))
  for (const entry of state.backgroundExportQueue ?? [])
    if (!jobs.some(({ order }) => order === entry.id))
      addJob({
        ...home,
        order: entry.id,
        preset: presetOf(entry, canvasOf(state)),
        canvas: { ...canvasOf(state), fps: state.fps },
        renderPasses: ['beauty'],
        compositionId: MAIN_COMPOSITION_ID,
        compositionName: 'Current Timeline',
        timeRange: null,
      })
}

/** The project without the films that are being made, or that nobody wants any more. */
export const withoutOrders = (jobs: readonly RenderQueueJob[]) => (state: EditorState) =>
  jobs.reduce((next, { order = '' }) => withoutEntry(next, 'backgroundExportQueue', order), state)

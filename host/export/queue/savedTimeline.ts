import { randomUUID } from 'node:crypto'
import { actionWith, editorInitialState, syncedReducer } from '@/common/editing'
import { buildExportTimelinePayload, type WysiwygExportRequest, withoutRange } from '@/common/export'
import {
  buildMediaItemsFromAssets,
  type EditorState,
  loadProjectPayload,
  type MediaItem,
  type TimelineTrack,
} from '@/common/project'
import type { OpenRecord } from '@/host/bridge'
import { failed } from '@/host/ground'
import { handle, type Sender } from '@/host/handlers'
import { assetRegistry, getCurrentProjectPath, timelineManager } from '@/host/projects'
import type { MakeFilm } from './queue'

/** FFmpeg's names of encoders, as some callers know them. */
const WORDS: Readonly<Record<string, string>> = {
  libx264: 'h264',
  libx265: 'h265',
  'libvpx-vp9': 'vp9',
  prores_ks: 'prores',
}

interface TimelineOptions {
  /** "1920x1080"; the project's own size when absent. */
  resolution?: string
  fps?: number
  videoCodec?: string
  preset?: string
  crf?: number
  bitrate?: string
  /** "aac", "opus", "mp3" or "pcm". */
  audioCodec?: string
  /** The editor's timeline as it is now, in place of the saved one. */
  inlineTracks?: TimelineTrack[]
  inlineMedia?: MediaItem[]
}

/** What the editor would show after opening the project. */
async function savedState(projectPath: string): Promise<EditorState> {
  const [loaded, listed] = await Promise.all([
    timelineManager.loadTimeline(projectPath),
    assetRegistry.listAssets(projectPath),
  ])
  if (!loaded.success) throw new Error(`Timeline konnte nicht geladen werden: ${loaded.error}`)
  const { timeline } = loaded
  const { mediaItems } = buildMediaItemsFromAssets({
    projectPath,
    assetsIndex: listed.assets,
    timeline,
  })
  const opened = syncedReducer(editorInitialState, actionWith('LOAD_PROJECT', loadProjectPayload(timeline)))
  return { ...opened, media: mediaItems }
}

async function requestFor(
  projectPath: string,
  outputPath: string,
  options: TimelineOptions,
): Promise<WysiwygExportRequest> {
  const { resolution, fps, videoCodec, preset, crf, bitrate, inlineTracks, inlineMedia } = options
  const saved = await savedState(projectPath)
  const state = inlineTracks?.length
    ? { ...saved, tracks: inlineTracks, media: inlineMedia?.length ? inlineMedia : saved.media }
    : saved
  // All of it: what is marked is for whoever works on the project.
  const payload = buildExportTimelinePayload(withoutRange(state), { filmRate: fps })
  const { width, height, fps: rate } = payload.canvasSettings
  const [wide, high] = (resolution ?? '').split('x').map(Number)
  const isOther = wide && high && (wide !== width || high !== height)
  return {
    jobId: `timeline_${randomUUID()}`,
    payload,
    outputPath,
    width,
    height,
    fps: rate,
    scaleTo: isOther ? { width: wide, height: high } : null,
    encoder: {
      codecWord: videoCodec && (WORDS[videoCodec] ?? videoCodec),
      preset,
      crf,
      bitrate,
      soundWord: options.audioCodec,
    },
  }
}

/** Lets pages and runs export a project without opening it. */
export function registerSavedTimelineHandlers(makeFilm: MakeFilm) {
  const exportSaved = async (
    sender: Sender,
    projectPath: string | null,
    outputPath: string,
    options = {},
  ) => {
    const project = projectPath || getCurrentProjectPath()
    if (!project)
      return failed(
        'Export ohne Projektpfad: Die Medien des Schnitts können nicht aufgelöst werden. Öffne zuerst das Projekt.',
      )
    const request = await requestFor(project, outputPath, options)
    const result = await makeFilm(
      request,
      (message) => sender.notify('export:progress', message),
      sender.gone,
    )
    return result.success ? { ...result, path: result.outputPath, sizeBytes: result.bytes } : result
  }
  const answering =
    (options: TimelineOptions) =>
    (sender: Sender, projectPath: string | null, outputPath: string, wanted?: OpenRecord) =>
      exportSaved(sender, projectPath, outputPath, { ...options, ...wanted }).catch(failed)
  handle('export:timeline', answering({}))
  handle('export:preview', answering({ resolution: '1280x720', fps: 30, preset: 'ultrafast', crf: 28 }))
  // What the file can hold is what is written: a sound file has no pictures.
  handle('export:audio', answering({}))
}

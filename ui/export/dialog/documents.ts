import { inLanes } from '@/common/async'
import { byId, pick } from '@/common/basics'
import { playedHere, withNestsOpen } from '@/common/editing'
import { type DocumentFormat, findFormat, renderRangeOf } from '@/common/export'
import {
  documentGaps,
  heardTracks,
  type InterchangeProject,
  stretchOf,
  tracksInFilm,
  withCameraFiles,
} from '@/common/export/interchange'
import { isGraphicProjectExport } from '@/common/graphics'
import { filePathOf } from '@/common/media/address'
import { frameNumber, frameTimecode } from '@/common/time'
import { desktop } from '@/host/bridge'
import { askSavePath } from '../savePath'
import type { ExportedFilm, FilmOrder } from './film'

type Write = (order: FilmOrder) => Promise<{ content: string | Uint8Array; warnings: string[] }>

function rangeOf(state: FilmOrder['state']) {
  const range = renderRangeOf(state)
  if (range.startSec > 0 && range.startSec >= range.endSec) throw new Error('Der Renderbereich ist leer.')
  return range
}

/** Documents hold what a film would, and the same stretch: what only somebody else has rendered, as it was before. */
function shownTracks(state: FilmOrder['state']) {
  const media = byId(state.media)
  const tracks = state.tracks.map((track) => ({
    ...track,
    clips: track.clips.map((clip) => playedHere(clip, media)),
  }))
  return stretchOf(tracksInFilm(tracks, state.trackControls), rangeOf(state))
}

function lengthOf(state: FilmOrder['state']) {
  const { startSec, endSec } = rangeOf(state)
  return endSec - startSec || undefined
}

const drawingOf = async ({ state, settings, canvas, baseName }: FilmOrder) => ({
  name: state.projectName || baseName,
  tracks: shownTracks(state),
  compositions: state.compositions,
  // Drawings have no pixels: whoever shows them chooses their size.
  resolution: canvas,
  fps: settings.fps,
  duration: lengthOf(state),
  measurer: (await import('@/ui/render/graphics')).pageTextMeasurer(),
})

const projectOf = ({ state, settings, canvas, size }: FilmOrder): InterchangeProject => ({
  tracks: shownTracks(state),
  ...pick(state, ['media', 'compositions', 'activeCompositionId', 'projectName']),
  fps: settings.fps,
  ...canvas,
  size,
})

/** The media with what the clocks of their cameras and recorders said. */
async function withTimecodes(project: InterchangeProject): Promise<InterchangeProject> {
  const { tracks, fps } = project
  const used = new Set(tracks.flatMap(({ clips }) => clips.map(({ mediaId }) => mediaId)))
  const media = await inLanes(project.media, { lanes: 8 }, async (medium) => {
    if (medium.type === 'image' || !used.has(medium.id)) return medium
    const [began] = await desktop()
      .multicam.timecodes([filePathOf(medium.path || medium.url)])
      .catch(() => [])
    if (typeof began === 'number') return { ...medium, timecode: frameTimecode(frameNumber(began, fps), fps) }
    // A sound that was taken out of a film brings the label of that along, wherever it began.
    return medium.type === 'audio' ? medium : { ...medium, timecode: began }
  })
  return { ...project, media }
}

const timelineAs =
  (name: 'exportEDL' | 'exportFCPXML' | 'exportOMF' | 'exportOTIO'): Write =>
  async (order) => {
    const project = await withTimecodes(withCameraFiles(projectOf(order)))
    const written = (await import('@/common/export/interchange'))[name](project)
    return {
      content: typeof written === 'string' ? written : JSON.stringify(written, null, 2),
      warnings: documentGaps(order.settings.format, project),
    }
  }

/** Formats that hold shapes, texts or the places of clips instead of pictures. */
const DOCUMENTS: Readonly<Record<DocumentFormat, Write>> = {
  otio: timelineAs('exportOTIO'),
  edl: timelineAs('exportEDL'),
  fcpxml: timelineAs('exportFCPXML'),
  omf: timelineAs('exportOMF'),
  async adm(order) {
    const project = projectOf(order)
    const content = (await import('../admMix')).admText(project)
    return { content, warnings: documentGaps('adm', project) }
  },
  async lottie(order) {
    const { exportCompositionToLottie } = await import('@/common/graphics/lottie')
    const { json, warnings } = exportCompositionToLottie(await drawingOf(order))
    return { content: JSON.stringify(json, null, 2), warnings }
  },
  async mogrt(order) {
    const { exportLottieBasedMogrt } = await import('@/ui/graphics/export')
    const { essentialGraphics } = order.state
    return exportLottieBasedMogrt({
      ...(await drawingOf(order)),
      projectName: order.state.projectName,
      essentialGraphics,
    })
  },
}

/** Asks for a place and writes the document there; null when the user gives no place. */
export async function exportDocument(format: DocumentFormat, wish: FilmOrder): Promise<ExportedFilm | null> {
  const { baseName, onProgress } = wish
  const { label, extension, document } = findFormat(format)!
  // Drawings have compositions of their own.
  const state = document === 'drawing' ? wish.state : withNestsOpen(wish.state)
  const order = { ...wish, state }
  if (isGraphicProjectExport(state) && document !== 'drawing')
    throw new Error(
      'Ein Grafik-Projekt hat keine Schnitte: Exportiere es als Video, Bildsequenz, Lottie oder MOGRT.',
    )
  if (shownTracks(state).every(({ clips }) => clips.length === 0))
    throw new Error('Auf der Timeline ist nichts zu exportieren.')
  if ((format === 'omf' || format === 'adm') && heardTracks(projectOf(order)).length === 0)
    throw new Error('Auf der Timeline ist nichts zu hören.')
  onProgress({ percent: 0, status: 'Wähle Speicherort...' })
  const path = await askSavePath(`${label} exportieren nach...`, baseName, extension, label)
  if (!path) return null
  onProgress({ percent: 30, status: `${label} wird generiert...` })
  const { content, warnings } = await DOCUMENTS[format](order)
  const answer = await desktop().fs.writeFile(path, content)
  if (!answer.success) throw new Error(answer.error)
  return { path, captionsPaths: [], warnings: [...new Set(warnings)] }
}

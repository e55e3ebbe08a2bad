import { formatBytes } from '@/common/basics'
import { formatMarkerTime } from '@/common/markers'
import { type EditorState, listedMedia, type MediaItem } from '@/common/project'
import { timelineEnd } from '@/common/timeline'

export type Fact = [label: string, value: string, isMono?: boolean]

const NONE = '—'
const TYPES: Readonly<Record<string, string>> = { video: 'Video', audio: 'Audio', image: 'Bild' }
const sizeText = (width: unknown, height: unknown) => (width && height ? `${width} × ${height}` : NONE)
const rateText = (fps: unknown) => (Number(fps) > 0 ? `${Number(fps).toLocaleString('de-DE')} fps` : NONE)

export const bytesText = (bytes: unknown): string =>
  bytes === null || bytes === undefined || !Number.isFinite(Number(bytes))
    ? NONE
    : formatBytes(Number(bytes), '.')

export function projectFacts(state: EditorState): Fact[] {
  const { canvasSettings: canvas, canvasWidth, canvasHeight, tracks, media, markers, projectName } = state
  const fps = state.fps || 30
  return [
    ['Projekt', projectName || NONE],
    ['Auflösung', sizeText(canvas?.width || canvasWidth, canvas?.height || canvasHeight)],
    ['Bildrate', rateText(fps)],
    ['Dauer', formatMarkerTime(timelineEnd(tracks), fps), true],
    ['Spuren', String(tracks.length)],
    ['Clips', String(tracks.reduce((sum, { clips }) => sum + clips.length, 0))],
    ['Medien', String(listedMedia(media).length)],
    ['Marken', String(markers.length)],
  ]
}

export function fileFacts(item: MediaItem): Fact[] {
  const known = { ...item.metadata } as Record<string, unknown>
  const own = item as MediaItem & { videoCodec?: string }
  const path = item.originalPath || item.path || ''
  const isAddress = /^(blob|data):/.test(path)
  const fps = item.fps || item.frameRate || known.fps || known.frameRate
  return [
    ['Datei', item.name || (!isAddress && path.split(/[/\\]/).pop()) || NONE],
    ['Typ', TYPES[item.type] ?? (item.type || NONE)],
    ['Dauer', (item.duration ?? 0) > 0 ? formatMarkerTime(item.duration!, Number(fps) || 30) : NONE, true],
    ['Auflösung', sizeText(item.width || known.width, item.height || known.height)],
    ['Bildrate', rateText(fps)],
    ['Codec', String(item.codec || own.videoCodec || known.codec || known.videoCodec || NONE)],
    ['Größe', bytesText(item.size ?? known.size)],
    ['Pfad', isAddress || !path ? NONE : path, true],
  ]
}

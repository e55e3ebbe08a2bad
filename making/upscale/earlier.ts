import { recordsIn, thousandths } from '@/common/basics'
import { withSlashes } from '@/common/media'
import { type EditorState, footageOf, type MediaItem, type TimelineClip } from '@/common/project'
import { clipFile } from '@/common/timeline'
import type { UpscaleDeps } from './deps'
import { spanOf, upscaleNeed } from './need'
import { type VisibleSliceResult, visibleSlice } from './slice'

/** How far the ends of a stretch may miss those of an earlier one, in seconds. */
const TOLERANCE = 0.05

/** An earlier result: which stretch of which film was made how large. */
export interface UpscaleIndexEntry {
  key: string
  size: number
  looks: string
  /** Earlier versions knew a film by its time, which copies lose. */
  mtimeMs?: number
  geo: string
  a: number
  b: number
  path: string
  width: number
  height: number
}

/** A stretch of a film, in seconds of the film. */
type OriginSpan = NonNullable<ReturnType<typeof originSpan>>

/** Which stretch of which film a clip shows, also when its medium is a piece of that film. */
export function originSpan(state: Pick<EditorState, 'media'>, clip: TimelineClip, media?: MediaItem | null) {
  const footage = footageOf(clip, state.media, ({ source }) => source === 'excerpt')
  const { medium: origin, offset } = footage ?? { medium: media, offset: 0 }
  if (!origin?.name) return null
  const { start, end } = spanOf(clip, media)
  return {
    key: `${origin.name}|${Math.round(origin.duration ?? 0)}`,
    a: thousandths(start + offset),
    b: thousandths(end + offset),
    file: clipFile(origin.id === clip.mediaId ? clip : ({} as TimelineClip), origin),
  }
}

/** What is made of a clip's picture: which part, and how large. */
export function geometryKey(
  clip: TimelineClip,
  media: MediaItem | null | undefined,
  canvas: { width: number; height: number },
  part?: VisibleSliceResult | null,
): string {
  const need = upscaleNeed(clip, media, canvas)
  const slice = part === undefined ? visibleSlice(clip, media, canvas, need) : part
  if (!slice) return `full>${need.width}x${need.height}`
  const { x, y, w, h, outW, outH } = slice
  return `${[x, y, w, h].join(',')}>${outW}x${outH}`
}

/** They lie in the project, which may have been moved since they were noted. */
const placeIn = (projectPath: string, path: string) => {
  const at = path.lastIndexOf('/assets/')
  return at < 0 ? path : withSlashes(projectPath) + path.slice(at)
}

export async function readEarlier(deps: UpscaleDeps, projectPath: string): Promise<UpscaleIndexEntry[]> {
  const entries = await deps.readIndex(projectPath).catch(() => [])
  const known = recordsIn(entries) as unknown as UpscaleIndexEntry[]
  return known.map((entry) => ({ ...entry, path: placeIn(projectPath, withSlashes(entry.path ?? '')) }))
}

/** One that covers this stretch of this film and still is there. */
export async function findEarlier(
  deps: UpscaleDeps,
  entries: readonly UpscaleIndexEntry[],
  { key, a, b, file }: OriginSpan,
  geo: string,
): Promise<UpscaleIndexEntry | null> {
  const film = await deps.identify(file)
  if (!film) return null
  for (const entry of entries) {
    const isFile = entry.looks === film.looks || (entry.size === film.size && entry.mtimeMs === film.time)
    const covers = entry.geo === geo && entry.a <= a + TOLERANCE && entry.b >= b - TOLERANCE
    if (entry.key === key && isFile && covers && entry.path && (await deps.identify(entry.path))) return entry
  }
  return null
}

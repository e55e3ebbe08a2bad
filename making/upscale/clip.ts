/*
 * Enlarges the picture of a timeline clip or of a whole file by running a doubling model as often
 * as the target size needs. For a clip, the needed size, the visible slice and the passes are
 * settled first; then the streaming road is tried, and the work is cut into pieces when that gives
 * null. Both roads end in `join`, which adds the source's sound and leaves one temporary file.
 * That file is persisted and deleted, and the edit is returned as actions. A whole file takes the
 * streaming road only, and its temporary file goes to the caller.
 */
import { pick } from '@/common/basics'
import { actionWith, type EditorAction, newSourceOf } from '@/common/editing'
import { base64Of, toLocalMediaUrl } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { clipFile, clipWindow } from '@/common/timeline'
import type { PersistedMedium } from '@/making/world/media'
import { buildUpscaleDeps, type UpscaleDeps } from './deps'
import { spanOf, USUAL_FPS, upscaleNeed } from './need'
import { framesPerPiece, passSizes, type UpscalePass, type UpscaleWork } from './passes'
import { type VisibleSliceResult, visibleSlice } from './slice'

export interface UpscaleClipOptions {
  clip: TimelineClip
  media?: MediaItem | null
  canvas: { width: number; height: number }
  projectPath: string
  deps?: UpscaleDeps
  /** The part of its picture that is enlarged, or null for all of it; else what is seen. */
  slice?: VisibleSliceResult | null
  onStatus?: (text: string) => void
  /** 0 to 1. */
  onProgress?: (fraction: number) => void
  signal?: AbortSignal
}

export type UpscaleClipResult = NonNullable<Awaited<ReturnType<typeof upscaleClip>>>

/**
 * The options once everything open is settled: `slice` is no longer optional here, and null means
 * the whole picture.
 */
interface Task extends Omit<UpscaleClipOptions, 'deps' | 'slice'> {
  deps: UpscaleDeps
  src: string
  startS: number
  endS: number
  slice: VisibleSliceResult | null
  work: UpscaleWork
  passes: UpscalePass[]
}

const seconds = (value: number) => value.toFixed(1)

/** What is made larger in one go; a file as well as a clip. */
type Stretch = Pick<Task, 'deps' | 'src' | 'startS' | 'endS' | 'slice' | 'passes' | 'signal'> &
  Pick<Task, 'onStatus' | 'onProgress'> & {
    work: Pick<UpscaleWork, 'source'>
    media?: { fps?: number } | null
  }

/** Puts pieces and the clip's own sound together; the pieces are gone then, whatever comes of it. */
async function join({ deps, src, startS, endS }: Stretch, pieces: string[]): Promise<string> {
  try {
    // The sound is cut from the source by the same `startS` and `endS` that the pieces cover, so a
    // different stretch here would shift it against the picture.
    const joined = await deps.joinChunks(pieces, { audioPath: src, startS, endS })
    if (joined.success) return joined.path
    throw new Error(`Zusammenfügen fehlgeschlagen: ${joined.error || 'kein Ergebnis'}`)
  } finally {
    for (const piece of pieces) await deps.deleteTemp(piece)
  }
}

/** All of it in one go. Null when that road is closed or breaks off. */
async function streamed(task: Stretch, more?: { faces: false }): Promise<string | null> {
  const { deps, src, startS, endS, slice, work, passes, media, signal, onStatus, onProgress } = task
  if (!(await deps.upscaleAvailable())) return null
  onStatus?.(`${seconds(endS - startS)} s werden hochskaliert…`)
  let path: string
  try {
    // Sizes travel as text joined by colons. One pass from 960×540 to 1920×1080 becomes
    // "1920:1080:1920:1080": the doubled size, then the size kept. The crop puts width and height
    // before x and y.
    const job = {
      src,
      start: startS,
      end: endS,
      fps: media?.fps || null,
      passes: passes.map(({ x2W, x2H, outW, outH }) => [x2W, x2H, outW, outH].join(':')),
      crop: slice && [slice.w, slice.h, slice.x, slice.y].join(':'),
      in_size: `${work.source.w}:${work.source.h}`,
      ...more,
    }
    path = (await deps.upscaleStream(job, { signal, onProgress })).path
  } catch (error) {
    // A cancelled job also ends up here. Throwing first keeps it from being taken for a breakdown,
    // which would start the work again in pieces.
    signal?.throwIfAborted()
    console.warn('[videoUpscale] streaming upscaler failed, using ComfyUI:', error)
    onStatus?.('KI-Hochskalierung über ComfyUI…')
    return null
  }
  // The stop can come when the file is already finished. Nobody else knows its path yet, so it is
  // deleted here.
  if (signal?.aborted) {
    await deps.deleteTemp(path)
    throw signal.reason
  }
  onStatus?.('Hochskaliertes Video bekommt seinen Ton…')
  // This stands outside the `try`, so a failed join is thrown to the caller and does not lead to
  // the other road.
  return join(task, [path])
}

/**
 * Cuts out one stretch and feeds the result of each pass into the next. The object URL of the last
 * pass is returned unrevoked; the caller has to release it.
 */
async function upscalePiece(task: Task, startS: number, endS: number): Promise<string> {
  const { deps, src, slice, passes, signal } = task
  const crop = slice && { x: slice.x, y: slice.y, w: slice.w, h: slice.h }
  const cut = await deps.extractVideoClip(src, { startS, endS, inline: true, ...(crop && { crop }) })
  if (!cut.success || !cut.base64)
    throw new Error(`Ausschnitt fehlgeschlagen: ${(!cut.success && cut.error) || 'kein Ergebnis'}`)
  // An uncropped cut would have the whole picture forced into the output size that was worked out
  // for the slice.
  if (crop && !cut.cropped)
    throw new Error('Die App muss neu gestartet werden (Zuschneiden beim Ausschnitt fehlt)')
  let piece = { base64: cut.base64, mimeType: cut.mimeType ?? 'video/mp4' }
  for (const [index, { outW, outH }] of passes.entries()) {
    const { url } = await deps.upscaleVideo(piece, { width: outW, height: outH, signal })
    if (index === passes.length - 1) return url
    const response = await fetch(url)
    // Revoked before the status is checked, so that a failed read releases it too; the response
    // already fetched stays readable.
    URL.revokeObjectURL(url)
    if (!response.ok) throw new Error(`Zwischenergebnis nicht lesbar (${response.status})`)
    piece = { base64: await base64Of(await response.blob()), mimeType: 'video/mp4' }
  }
  // Reached only without passes, which `upscaleClip` rules out beforehand.
  throw new Error('kein Ergebnis')
}

/** In pieces that fit into the generation server's memory. */
async function inPieces(task: Task): Promise<string> {
  const { deps, clip, media, startS, endS, passes, signal, onStatus, onProgress } = task
  // Seconds per piece. For one pass from 960×540 to 1920×1080 a frame counts 55,987,200 bytes, so
  // 153 frames fit, which is 5.1 s at 30 fps.
  const length = framesPerPiece(passes) / (media?.fps || USUAL_FPS)
  // The small deduction keeps a rounding error from adding an empty last piece. With pieces of 5.1
  // s, 12 s give three, the last of 1.8 s.
  const count = Math.ceil((endS - startS) / length - 1e-6)
  const pieces: string[] = []
  try {
    for (let index = 0; index < count; index++) {
      signal?.throwIfAborted()
      const from = startS + index * length
      const to = Math.min(from + length, endS)
      onStatus?.(`Teil ${index + 1}/${count} (${seconds(from)}–${seconds(to)} s) wird hochskaliert…`)
      const url = await upscalePiece(task, from, to)
      pieces.push(await deps.saveTemp(url, `${clip.id}-${index}`).finally(() => URL.revokeObjectURL(url)))
      onProgress?.((index + 1) / count)
    }
  } catch (error) {
    // Covers failures and stops within the loop only; once `join` is called, it deletes the pieces
    // itself.
    for (const piece of pieces) await deps.deleteTemp(piece)
    throw error
  }
  onStatus?.('Hochskalierte Teile werden zusammengefügt…')
  return join(task, pieces)
}

interface Swap {
  clip: TimelineClip
  media?: MediaItem | null
  saved: PersistedMedium
  size: { width: number; height: number }
  /** Seconds of the new file. */
  length: number
  slice: VisibleSliceResult | null
}

/**
 * What a clip's placing counts as where its props leave a value out.
 */
const PLACE = { scale: 100, posX: 0, posY: 0, fitMode: 'contain', fitX: 50, fitY: 50 }

/** Adds the new film to the media and has the clip play it where it played its source. */
export function swapActions({ clip, media, saved, size, length, slice }: Swap): EditorAction[] {
  const name = `${media?.name ?? clip.title ?? 'Clip'} (${size.width}×${size.height})`
  const item: MediaItem = {
    name,
    type: 'video',
    ...saved,
    ...size,
    duration: length,
    source: 'ai-upscaled',
    ...(media && pick(media, ['fps', 'thumbnail', 'masterClipEffects'])),
  }
  // Second 0 of the new file is second `start` of the source, which lies before the played stretch
  // when a crossfade needs more. Played from 10 s with a fade of 1 s at normal speed and 30 fps,
  // `start` is 9.5 and the new in point 0.5.
  const { start } = spanOf(clip, media)
  const played = clipWindow(clip, media?.duration ?? 0) ?? { start, end: start + length }
  // Origins are kept by moving them along: a medium that began at 20 s of its origin gives, with
  // `start` 9.5, one that begins at 29.5 s.
  if (media?.changeOf) item.changeOf = { ...media.changeOf, from: media.changeOf.from + start }
  if (media?.partOf) item.partOf = { ...media.partOf, from: media.partOf.from + start }
  if (slice && media) {
    // Only the props that the slice sets are noted, with the clip's old values beside the new
    // ones. This replaces a `partOf` taken over above, as the new film is now a part of this
    // medium's picture.
    const names = Object.keys(slice.props) as (keyof typeof PLACE)[]
    const wholePlace = Object.fromEntries(names.map((name) => [name, clip.props?.[name] ?? PLACE[name]]))
    item.partOf = { mediaId: media.id, from: start, wholePlace, place: slice.props }
  }
  return [
    { type: 'ADD_MEDIA', payload: item },
    actionWith('REPLACE_CLIP_SOURCE', {
      clipId: clip.id,
      ...newSourceOf(item),
      newInPoint: played.start - start,
      newOutPoint: Math.min(length, played.end - start),
      sameTakeFrom: start,
    }),
    ...(slice
      ? [{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: slice.props } } as EditorAction]
      : []),
  ]
}

/** Makes a clip anew with more pixels. Changes nothing itself: `actions` do. Null when nothing is to be done. */
export async function upscaleClip(options: UpscaleClipOptions) {
  const { clip, media, canvas, projectPath, onStatus, signal } = options
  const need = upscaleNeed(clip, media, canvas)
  if (!need.needs) return null
  const deps = options.deps ?? buildUpscaleDeps()
  const src = clipFile(clip, media)
  if (!src) throw new Error('Clip hat keine Quelldatei')
  const { start: startS, end: endS } = spanOf(clip, media)
  // Written as a negation so that NaN is refused as well.
  if (!(endS > startS)) throw new Error('Clip hat keine Länge')

  // The default applies to undefined only; a null handed in stays null and enlarges the whole
  // picture.
  const { slice = visibleSlice(clip, media, canvas, need) } = options
  const work = slice
    ? { ...need, source: { w: slice.w, h: slice.h }, width: slice.outW, height: slice.outH }
    : { ...need, source: need.source! }
  const passes = passSizes(work)
  // No pass is needed when the source's width is at most one pixel short of the target.
  if (passes.length === 0) return null
  const task: Task = { ...options, deps, src, startS, endS, slice, work, passes }
  const path = (await streamed(task)) ?? (await inPieces(task))
  // From here on the temporary file is deleted whatever happens, also when the stop comes before
  // saving.
  try {
    signal?.throwIfAborted()
    onStatus?.('Hochskaliertes Video wird gespeichert…')
    const saved = await deps.persist(projectPath, path)
    if (!saved?.id) throw new Error('Hochskaliertes Video konnte nicht gespeichert werden')
    const { width, height } = work
    const actions = swapActions({ clip, media, saved, size: { width, height }, length: endS - startS, slice })
    return { need: work, slice, saved, actions }
  } finally {
    await deps.deleteTemp(path)
  }
}

interface UpscaleFileOptions extends Pick<UpscaleClipOptions, 'deps' | 'signal' | 'onProgress'> {
  path: string
  width: number
  height: number
}

/** Enlarges a whole file, where the quick road is there; else null, and the caller takes its own. */
export async function upscaleFile(
  options: UpscaleFileOptions,
): Promise<{ url: string; path: string } | null> {
  const { path: src, width, height, deps = buildUpscaleDeps(), ...watch } = options
  // The file is probed only when the road is open, so a closed one costs no reading of metadata.
  const facts = src && (await deps.upscaleAvailable()) ? await deps.probe(src) : null
  if (!facts?.width || !facts.height || !facts.duration) return null
  const work = { source: { w: facts.width, h: facts.height }, width, height }
  const passes = passSizes(work)
  if (passes.length === 0) return null
  const all = { deps, src, startS: 0, endS: facts.duration, slice: null, work, passes, media: facts }
  // Null stands for a closed or broken road only; a stop or a failed join is thrown.
  const path = await streamed({ ...watch, ...all }, { faces: false })
  return path === null ? null : { path, url: toLocalMediaUrl(path)! }
}

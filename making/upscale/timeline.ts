import { mayFail, messageOf, recordsIn, thousandths } from '@/common/basics'
import { type EditorAction, isHeld } from '@/common/editing'
import { canvasOf, type EditorState, type TimelineClip } from '@/common/project'
import { isDiskFull } from '@/common/reasons'
import { leadingIds, runsForwards } from '@/common/timeline'
import { swapActions, type UpscaleClipOptions, upscaleClip } from './clip'
import { buildUpscaleDeps } from './deps'
import { findEarlier, geometryKey, originSpan, readEarlier, type UpscaleIndexEntry } from './earlier'
import { spanOf, type UpscaleNeedResult, upscaleNeed } from './need'
import { visibleSlice } from './slice'

/** The clips that have too few pixels for the frame, in the order in which they are seen. */
export function clipsToUpscale(state: EditorState, options?: { minShortSide?: number }) {
  const media = new Map(state.media.map((item) => [item.id, item]))
  const canvas = canvasOf(state)
  return state.tracks
    .flatMap((track) => track.clips.filter((clip) => !isHeld(track, clip)))
    .filter((clip) => clip.type === 'video' && runsForwards(clip))
    .map((clip) => {
      const item = media.get(clip.mediaId ?? '')
      return { clip, media: item, need: upscaleNeed(clip, item, canvas, options) }
    })
    .filter(({ need }) => need.needs)
    .sort((one, other) => one.clip.start - other.clip.start)
}

type ClipToUpscale = ReturnType<typeof clipsToUpscale>[number]

/** The progress is that of all clips together. */
interface TimelineOptions
  extends Pick<UpscaleClipOptions, 'projectPath' | 'deps' | 'onStatus' | 'onProgress' | 'signal'> {
  /** Asked again before each clip: it takes minutes, in which people go on cutting. */
  isMeant?: (clip: TimelineClip) => boolean
  /** Gets the changes of each clip as soon as it is finished. */
  dispatch?: (actions: EditorAction[]) => void
}

export interface TimelineUpscale {
  done: { clip: TimelineClip; need: UpscaleNeedResult; reused?: boolean }[]
  failed: { clip: TimelineClip; error: string }[]
}

/** Tells how far all clips are together, each by its length. */
function progressOf(clips: readonly ClipToUpscale[], { onStatus, onProgress }: TimelineOptions) {
  const lengths = clips.map(({ clip, media }) => {
    const { start, end } = spanOf(clip, media)
    return Math.max(0, end - start)
  })
  const weights = lengths.some(Boolean) ? lengths : lengths.map(() => 1)
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  return (index: number) => {
    const before = weights.slice(0, index).reduce((sum, weight) => sum + weight, 0)
    let fraction = 0
    let text = ''
    const say = () => {
      const done = Math.min(1, (before + fraction * weights[index]!) / total)
      onProgress?.(done)
      if (clips.length === 1) return onStatus?.(text)
      const percent = Math.floor(100 * done)
      const section = `Abschnitt ${index + 1}/${clips.length}${text && `: ${text}`}`
      onStatus?.(`KI-Hochskalierung ${percent} % — ${section}`)
    }
    say()
    return {
      onStatus(next: string) {
        text = next
        say()
      },
      onProgress(next: number) {
        fraction = next
        say()
      },
    }
  }
}

/** Makes every clip sharp that needs it; one that fails doesn't stop the others. */
export async function upscaleTimeline(
  state: EditorState,
  options: TimelineOptions,
): Promise<TimelineUpscale> {
  const { projectPath, signal, dispatch, isMeant = () => true } = options
  const result: TimelineUpscale = { done: [], failed: [] }
  const clips = clipsToUpscale(state).filter(({ clip }) => isMeant(clip))
  if (clips.length === 0) return result
  const deps = options.deps ?? buildUpscaleDeps()
  const canvas = canvasOf(state)
  const leading = leadingIds(state.tracks)
  /** A part of a picture lies elsewhere than all of it, so whoever follows the clip would go there. */
  const sliceOf = ({ clip, media }: ClipToUpscale) =>
    leading.has(clip.id) ? null : visibleSlice(clip, media, canvas, upscaleNeed(clip, media, canvas))
  const entries = await readEarlier(deps, projectPath)
  const known = entries.length
  await deps.releaseGpu().catch(() => {})
  const progressAt = progressOf(clips, options)

  const reuse = async (entry: UpscaleIndexEntry, item: ClipToUpscale, from: number) => {
    const { clip, media } = item
    const { start, end } = spanOf(clip, media)
    const length = thousandths(end - start)
    const startS = Math.max(0, from - entry.a)
    const saved = await deps.cutFile(projectPath, entry.path, { startS, endS: startS + length })
    const size = { width: entry.width, height: entry.height }
    dispatch?.(swapActions({ clip, media, saved, size, length, slice: sliceOf(item) }))
  }

  const one = async (item: ClipToUpscale, index: number) => {
    const { clip, media, need } = item
    const progress = progressAt(index)
    const origin = originSpan(state, clip, media)
    const slice = sliceOf(item)
    const geo = geometryKey(clip, media, canvas, slice)
    const earlier = origin && (await findEarlier(deps, entries, origin, geo))
    if (earlier) {
      progress.onStatus('schon hochskaliert — wird wiederverwendet')
      await reuse(earlier, item, origin.a)
      result.done.push({ clip, need, reused: true })
      return
    }
    const made = await upscaleClip({ ...item, ...options, ...progress, canvas, deps, slice })
    if (!made) return
    // Noted first: a clip that can't take it now needn't be calculated again.
    const film = origin && made.saved.path ? await deps.identify(origin.file) : null
    if (origin && film) {
      const { width, height } = made.need
      const { key, a, b } = origin
      entries.push({ key, ...film, geo, a, b, path: made.saved.path, width, height })
    }
    dispatch?.(made.actions)
    result.done.push({ clip, need: made.need })
  }

  try {
    for (const [index, item] of clips.entries()) {
      try {
        signal?.throwIfAborted()
        if (isMeant(item.clip)) await one(item, index)
      } catch (error) {
        signal?.throwIfAborted()
        // Each takes minutes, and would be lost, too.
        const lost = isDiskFull(error) ? clips.slice(index) : [item]
        result.failed.push(...lost.map(({ clip }) => ({ clip, error: messageOf(error) })))
        if (isDiskFull(error)) break
      }
    }
  } finally {
    // Also of a run that was stopped: its finished clips took hours.
    const made = entries.slice(known)
    if (made.length > 0)
      await mayFail('[videoUpscale] index not saved:', async () =>
        // Read anew: another run may have ended meanwhile, or nobody could read it when this one began.
        deps.writeIndex(projectPath, [...recordsIn(await deps.readIndex(projectPath)), ...made]),
      )
  }
  return result
}

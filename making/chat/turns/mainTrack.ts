import { clipEnd, inTimeOrder, isOfClip, isPieceOf, isSameTime, type TimelineClip } from '@/common/project'
import { inFormerOrder } from './order'

interface Rows {
  before: TimelineClip[]
  after: TimelineClip[]
  current: TimelineClip[]
}

type Gaps = ReadonlyMap<string, number>

/** How much time lies before each clip. */
function gapsIn(clips: TimelineClip[]): Gaps {
  let end = 0
  return new Map(
    inTimeOrder(clips).map((clip) => {
      const gap = clip.start - end
      end = clipEnd(clip)
      return [clip.id, gap]
    }),
  )
}

/** Puts what comes back behind the clip that it followed. */
function inTurn({ before, current }: Rows, clips: readonly TimelineClip[]): TimelineClip[] {
  const here = new Map(clips.map((clip) => [clip.id, clip]))
  const former = inTimeOrder(before)
  /** What is whole again lies where its pieces did. */
  const wholeOf = (piece: string) => former.flatMap(({ id }) => (isPieceOf(piece, id) && here.get(id)) || [])
  const row = [...new Set(inTimeOrder(current).flatMap(({ id }) => here.get(id) ?? wholeOf(id)))]
  for (const [at, { id }] of former.entries()) {
    const back = here.get(id)
    if (!back || row.includes(back)) continue
    const isEarlier = (clip: TimelineClip) => former.slice(0, at).some((one) => isOfClip(clip.id, one.id))
    row.splice(row.findLastIndex(isEarlier) + 1, 0, back)
  }
  return row
}

/** On the main track a place is an order: its clips follow each other, with the gaps that people have left. */
export function laidInTurn(rows: Rows, clips: readonly TimelineClip[]): TimelineClip[] {
  const [was, then, now] = [rows.before, rows.after, rows.current].map(gapsIn) as [Gaps, Gaps, Gaps]
  const former = new Map(rows.before.map(({ id, start }) => [id, start]))
  const made = rows.after.filter(({ id }) => !was.has(id))
  /** Its first piece, or the composition that it went into, has the gap that people left before it since. */
  const standsFor = (id: string) =>
    now.has(id) ? id : made.find(({ start }) => isSameTime(start, former.get(id) ?? Number.NaN))?.id
  let end = 0
  return inFormerOrder(rows, inTurn(rows, clips)).map((clip) => {
    const old = was.get(clip.id)
    const here = standsFor(clip.id) ?? clip.id
    const left = now.get(here)
    const gap = left === undefined ? (old ?? 0) : left + (old === undefined ? 0 : old - (then.get(here) ?? 0))
    const start = end + Math.max(0, gap)
    end = start + clip.duration
    return isSameTime(start, clip.start) ? clip : { ...clip, start }
  })
}

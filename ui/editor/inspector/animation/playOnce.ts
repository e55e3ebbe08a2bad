import type { TimelineClip } from '@/common/project'
import { playRange } from '@/ui/editor/commands'
import { picturesLoaded } from '@/ui/editor/preview'
import type { EditorContextValue } from '@/ui/editor/state'
import type { AnimationSlot } from './slots'

/** When one of a clip's animations runs, and when the clip stands in its place; null where it always does. */
function stretchOf({ start, duration, animation }: TimelineClip, slot: AnimationSlot, frame: number) {
  const end = start + duration
  const record = animation?.[slot]
  const length = Math.min(duration, (record?.durationMs ?? 0) / 1000)
  if (slot === 'out') return { from: end - length, to: end, rest: end - length }
  const to = Math.min(start + length, end - frame)
  return { from: start, to, rest: slot === 'loop' ? null : to }
}

let showing: { origin: number; leave(): void } | null = null

/** Where the playhead stays after `slot` was shown: at its earlier place, unless the clip is on its way there. */
function placeAfter(clip: TimelineClip, slot: AnimationSlot, frame: number, origin: number) {
  const isOnItsWay = (one: AnimationSlot) => {
    const { from, to, rest } = stretchOf(clip, one, frame)
    return clip.animation?.[one] && rest !== null && origin >= from && origin <= to ? rest : null
  }
  return isOnItsWay(slot) ?? isOnItsWay('in') ?? isOnItsWay('out') ?? origin
}

/**
 * Plays a stretch of the film to show what was chosen there. The playhead goes back to `place`, where it was before, or
 * to what `placeAfter` makes of it.
 */
export function playStretch(
  editor: EditorContextValue,
  { from, to }: { from: number; to: number },
  placeAfter = (origin: number) => origin,
  place?: number,
) {
  const { playhead } = editor
  const earlier = showing
  if (playhead.playing && !earlier) return
  earlier?.leave()
  const origin = place ?? earlier?.origin ?? playhead.getTime()
  playRange(editor, from, to)

  const { moves } = playhead
  const endings = [
    // Whoever goes elsewhere meanwhile wants to stay there.
    playhead.subscribeTime(() => {
      if (playhead.playing && playhead.moves !== moves) playhead.pause()
    }),
    playhead.subscribeStatus(() => {
      if (playhead.playing) return
      showing?.leave()
      if (Math.abs(playhead.getTime() - to) < 0.5 / playhead.fps) playhead.seek(placeAfter(origin))
    }),
  ]
  showing = {
    origin,
    leave() {
      showing = null
      for (const end of endings) end()
    },
  }
}

/** A stretch that waits for its pictures, and the playhead's earlier place. */
let loading: { origin: number; moves: number } | null = null

/** The same once its pictures are there: a transition would be over before both of its clips are seen. */
export async function playWhenLoaded(editor: EditorContextValue, { from, to }: { from: number; to: number }) {
  const { playhead } = editor
  if (playhead.playing && !showing) return
  const earlier = showing ?? (loading?.moves === playhead.moves ? loading : null)
  const origin = earlier?.origin ?? playhead.getTime()
  showing?.leave()
  playhead.pause()
  playhead.seek(from)
  const { moves } = playhead
  loading = { origin, moves }
  await picturesLoaded()
  if (playhead.moves !== moves || playhead.playing) return
  loading = null
  playStretch(editor, { from, to }, undefined, origin)
}

/** Shows a clip's chosen animation, and leaves the clip in sight. */
export function playOnce(editor: EditorContextValue, clip: TimelineClip, slot: AnimationSlot) {
  const frame = 1 / editor.playhead.fps
  playStretch(editor, stretchOf(clip, slot, frame), (origin) => placeAfter(clip, slot, frame, origin))
}

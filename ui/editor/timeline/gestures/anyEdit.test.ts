import { expect, test } from 'vitest'
import { createEditorHistory, type EditorAction, type EditorHistory, isSameWork } from '@/common/editing'
import { type Chance, chance, film } from '@/common/editing/anyEdit/testing'
import { newOverlap } from '@/common/editing/ops/overlaps'
import { round } from '@/common/editing/testing'
import { clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { mediumTime, sourceTimeAt } from '@/common/timeline'
import { BUILT_IN_COMMANDS } from '@/ui/editor/commands'
import { findClip } from '../selection'
import { GESTURES } from '.'
import type { DragMode } from './press'
import { hold } from './testing'

const MODES = [...Object.keys(GESTURES), 'move', 'move', 'move', 'move'] as DragMode[]

/** Sounds that are linked to several clips can't follow them all. */
const PLANNED = BUILT_IN_COMMANDS.filter(({ plan, emits }) => plan && !emits?.includes('LINK_CLIPS'))

/** Whatever changes the times at which a picture shows its source. */
function retimed(clip: TimelineClip, { one, below }: Chance): EditorAction {
  const { id: clipId, duration, inPoint: from = 0, outPoint: to = from + duration } = clip
  const curve = { easing: 'smooth', points: [0.5, 2, 1].map((v, i) => ({ t: [0, 0.6, 1][i]!, v })) } as const
  const values = [0, 0.2 + below(6) / 10, 1]
  const keyframes = values.map((value, i) => ({ time: duration * [0, 0.4, 1][i]!, value: duration * value }))
  const copy = { reversedMediaPath: '/back.mp4', reversedSourceIn: from, reversedSourceOut: to }
  return one<EditorAction>([
    { type: 'SET_TIME_REMAP', payload: { clipId, enabled: below(5) > 0, keyframes } },
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId, speed: { mode: 'standard', rate: one([0.5, 1, 2]) } } },
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId, speed: { mode: 'curve', curve } } },
    clip.isReversed
      ? { type: 'UPDATE_CLIP_REVERSED', payload: { clipId, isReversed: false } }
      : { type: 'UPDATE_CLIP_REVERSED', payload: { clipId, isReversed: true, ...copy } },
  ])
}

/** By how much each sound plays something else than its picture shows, at some moments that they share. */
function driftsOf({ tracks, linkedPairs }: EditorState): Map<string, number> {
  const drifts = linkedPairs.flatMap(({ videoClipId, audioClipId }) => {
    const [picture, sound] = [videoClipId, audioClipId].map((id) => findClip(tracks, id)?.clip)
    if (!picture || !sound) return []
    const from = Math.max(picture.start, sound.start)
    const length = Math.min(clipEnd(picture), clipEnd(sound)) - from
    const shown = (clip: TimelineClip, time: number) =>
      mediumTime(clip, sourceTimeAt(clip, time - clip.start, 60))
    const off = [0.1, 0.4, 0.7, 0.9]
      .map((share) => from + length * share)
      .map((time) => Math.abs(shown(sound, time) - shown(picture, time)))
    return length > 0.05 ? [[`${videoClipId} ${audioClipId}`, Math.max(...off)] as const] : []
  })
  return new Map(drifts)
}

const placesOf = ({ tracks }: EditorState) =>
  tracks
    .flatMap(({ clips }) =>
      clips.map(({ id, start, duration, inPoint = 0 }) =>
        [id, ...[start, duration, inPoint].map(round)].join(' '),
      ),
    )
    .sort()

/** An edit of a clip as people make it; answers what it was, and whether the clip's own sound was meant alone. */
function edit(history: EditorHistory, clip: TimelineClip, by: Chance): { name: string; isOwn: boolean } {
  const before = history.getState()
  const kind = by.below(4)
  if (kind === 0 && clip.type === 'video') {
    const action = retimed(clip, by)
    history.apply([action, { type: 'CLEANUP_TRACK_OVERLAPS' }])
    return { name: JSON.stringify(action), isOwn: false }
  }
  if (kind === 1) {
    const { id, enabled, plan } = by.one(PLANNED)
    const isPossible = !enabled || enabled(before)
    const actions = isPossible
      ? [plan!(before, { time: by.time(20) })].flat().filter((action) => !!action)
      : []
    history.apply(actions)
    return { name: `${id} ${JSON.stringify(actions)}`, isOwn: false }
  }
  const mode = by.one(MODES)
  const [travel, rows] = [by.time(16) - 8, by.below(2) ? 0 : by.below(7) - 3]
  const name = `${mode} by ${travel} s and ${rows} rows`
  const hand = hold(history, clip.id, mode)
  for (const share of [0.3, 0.7, 1]) hand.to(travel * share, rows * share)
  // With snapping on, a clip may catch beside its old place.
  const comesBack = !before.snapping && by.below(2) === 0
  if (comesBack) hand.to(0)
  hand.release()
  if (comesBack) expect(placesOf(history.getState()), `${name} and back`).toEqual(placesOf(before))
  return { name, isOwn: clip.type === 'audio' && mode !== 'move' }
}

test('whatever is edited, clips cover no others, sounds stay with their pictures, and a step goes back exactly', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const by = chance(seed)
    const history = createEditorHistory(film())
    for (const clipId of ['x', 'y', 'z', 'b', 'c', 'd'])
      history.dispatch({ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } })
    if (seed % 2) history.dispatch({ type: 'TOGGLE_SNAP' })
    for (const trackId of seed % 3 ? [] : ['title', 'v2', 'a1'])
      history.dispatch({ type: 'UPDATE_TRACK', payload: { trackId, updates: { syncLock: true } } })
    for (let count = 0; count < 8; count++) {
      const clips = history.getState().tracks.flatMap((track) => track.clips)
      const clip = by.one(clips)
      if (!clip) break
      const others = by.below(3) ? [] : [by.one(clips).id, by.one(clips).id]
      history.dispatch({ type: 'SELECT_CLIPS', payload: [...new Set([clip.id, ...others])] })
      const before = history.getState()
      const { name, isOwn } = edit(history, clip, by)
      const after = history.getState()
      const what = `seed ${seed}, edit ${count}: ${clip.id} ${name}`
      expect(newOverlap(before, after), what).toBeUndefined()
      const was = driftsOf(before)
      // A sound that was trimmed, slipped or sped up by itself has left its picture on purpose.
      for (const [pair, drift] of isOwn ? [] : driftsOf(after))
        if ((was.get(pair) ?? 1) < 0.02) expect(drift, `${what}, ${pair}`).toBeLessThan(0.05)
      if (isSameWork(before, after)) continue
      history.undo()
      expect(JSON.stringify(history.getState().tracks), what).toBe(JSON.stringify(before.tracks))
      history.redo()
    }
  }
})

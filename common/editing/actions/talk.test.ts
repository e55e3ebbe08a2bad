/*
 * Puts a filmed talk of 36 s through up to six random edits and asks after each step whether the
 * captions still stand under the sentences they belong to. The fixed sentence times are the
 * yardstick: the edited state is read back, times of the film are turned into times of the
 * recording, and these are compared with the sentences. Faults before and after a step are
 * compared too, so a new one is reported together with the steps that led to it.
 */
import { expect, test } from 'vitest'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { sourceTimeAt } from '@/common/timeline'
import { chance } from '../anyEdit/chance'
import { createEditorHistory } from '../history/history'
import type { EditorAction } from '../reducer/table'
import { caption, clip, project, track } from '../testing'

/** Seconds of each sentence of the talk; a short pause is between them. */
const EACH = 3
const SAID = 2.6
const SENTENCES = Array.from({ length: 12 }, (_, i) => ({ id: `s${i}`, from: i * EACH, to: i * EACH + SAID }))

/**
 * Film and recording run alike at first. The cut at 9 falls where s3 begins, the one at 20 inside
 * s6 (18 to 20.6), so the test starts with a sentence that no single clip holds.
 */
const CUTS = [0, 9, 20, 36] as const

const talk = (): EditorState =>
  project(
    [
      track(
        'captions',
        SENTENCES.map(({ id, from }) => caption(id, from, SAID + 0.15)),
        {
          type: 'text',
          name: 'Untertitel',
          syncLock: true,
        },
      ),
      track(
        't1',
        CUTS.slice(1).map((to, i) =>
          clip(`p${i}`, CUTS[i]!, to - CUTS[i]!, { mediaId: 'talk', ...sourceRange(CUTS[i]!, to) }),
        ),
      ),
    ],
    {
      media: [
        { id: 'talk', name: 'talk', type: 'video', duration: 36 },
        { id: 'street', name: 'street', type: 'video', duration: 60, hasAudio: false },
      ],
      fps: 25,
    },
  )

/**
 * Sorted by time, so that an index names a place in the film whatever order the track stores its
 * clips in.
 */
const filmOf = ({ tracks }: EditorState) => inTimeOrder(tracks.find(isMainTrack)!.clips)

/** What is said at a time of the film. */
function momentAt(state: EditorState, time: number): number | null {
  const shown = filmOf(state).find((one) => one.start <= time && time < clipEnd(one))
  // Null means that no sentence can be heard: a gap, another medium such as the street shot, or a
  // frozen frame.
  return shown?.mediaId === 'talk' && !shown.isFreezeFrame ? sourceTimeAt(shown, time - shown.start) : null
}

/** Seconds for which captions stand over other sentences, and sentences that are heard whole without one. */
function faultsOf(state: EditorState) {
  const captions = state.tracks.filter(({ name }) => name === 'Untertitel').flatMap(({ clips }) => clips)
  // Pieces of a cut caption carry a suffix, so s4_a still counts for s4.
  const idOf = (id: string) => id.replace(/_.*/, '')
  const wrong = captions.flatMap((one) => {
    const own = SENTENCES.find(({ id }) => id === idOf(one.id))!
    let foreign = 0
    // Samples lie 0.04 s apart, one frame at 25 fps, and begin 0.02 s in, away from the caption's
    // very edge. Eight foreign samples make 0.32 s and are a fault; seven, 0.28 s, are let pass.
    for (let time = one.start + 0.02; time < clipEnd(one); time += 0.04) {
      const moment = momentAt(state, time)
      const other = SENTENCES.find(({ from, to }) => moment !== null && from <= moment && moment < to)
      if (other && other !== own) foreign += 0.04
    }
    return foreign > 0.3
      ? [`${one.id} ${one.start.toFixed(2)}+${one.duration.toFixed(2)} over others for ${foreign.toFixed(2)}`]
      : []
  })
  const saysItself = ({ start, duration }: TimelineClip, { from, to }: (typeof SENTENCES)[0]) => {
    const moment = momentAt(state, start + duration / 2)
    return moment !== null && from <= moment && moment < to + 0.2
  }
  const missing = SENTENCES.flatMap((sentence) => {
    // A caption is demanded only where one clip holds the sentence from end to end, give or take
    // 0.05 s. s6, cut at 20 from the outset, needs none.
    const isWhole = filmOf(state).some((one) => {
      const [first, last] = [sourceTimeAt(one, 0), sourceTimeAt(one, one.duration)]
      return one.mediaId === 'talk' && first <= sentence.from + 0.05 && last >= sentence.to - 0.05
    })
    const own = captions.filter(({ id }) => idOf(id) === sentence.id)
    return isWhole && !own.some((one) => saysItself(one, sentence)) ? [`${sentence.id} has no caption`] : []
  })
  return { wrong, missing }
}

type Edit = (state: EditorState, at: number, by: number) => EditorAction[]
const EDITS: Record<string, Edit> = {
  'trim end': (state, at, by) => {
    const one = filmOf(state)[at]!
    // At least 0.4 s is asked for, so a large negative amount never requests an empty clip.
    return [{ type: 'TRIM_CLIP', payload: { clipId: one.id, newDuration: Math.max(0.4, one.duration + by) } }]
  },
  'trim start': (state, at, by) => {
    const one = filmOf(state)[at]!
    return [
      {
        type: 'TRIM_CLIP_LEFT',
        payload: { clipId: one.id, newStart: Math.min(clipEnd(one) - 0.4, one.start + by) },
      },
    ]
  },
  split: (state, at, by) => {
    const one = filmOf(state)[at]!
    return [
      {
        type: 'SPLIT_CLIP',
        payload: { clipId: one.id, splitTime: one.start + one.duration * (by > 0 ? 0.3 : 0.6) },
      },
    ]
  },
  roll: (state, at, delta) => {
    // The last clip has no right neighbour; the step then does nothing.
    const [left, right] = filmOf(state).slice(at)
    return right
      ? [{ type: 'ROLL_EDIT', payload: { leftClipId: left!.id, rightClipId: right.id, delta } }]
      : []
  },
  delete: (state, at) => [
    { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: [filmOf(state)[at]!.id], forceRipple: true } },
  ],
  move: (state, at, by) => {
    const film = filmOf(state)
    // With three clips, index 0 and a negative amount give index 2, so the clip goes behind its
    // neighbour. Index 2 and a positive amount wrap round to 0 and bring the last clip to the
    // front. A lone clip meets itself and stays.
    const other = film[(at + (by > 0 ? 1 : 2)) % film.length]!
    return other === film[at]
      ? []
      : [{ type: 'MOVE_CLIP', payload: { clipId: film[at]!.id, newStart: 0, beforeClipId: other.id } }]
  },
  insert: (state, at, by) => {
    const one = filmOf(state)[at]!
    return [
      { type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'street' } },
      { type: 'SET_SOURCE_IN', payload: { mediaId: 'street', time: 3 } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId: 'street', time: 4.4 } },
      {
        type: 'INSERT_FROM_SOURCE',
        payload: { targetTime: by > 0 ? one.start : one.start + one.duration / 2 },
      },
    ]
  },
}

/**
 * Setting FILMS changes the number of seeds and also prints the tally, even when nothing was
 * found.
 */
const FILMS = Number(process.env.FILMS ?? 60)

test('whatever is cut out of a talk, its captions stand under what is said', () => {
  const found: string[] = []
  for (let seed = 1; seed <= FILMS; seed++) {
    const by = chance(seed * 31)
    const history = createEditorHistory(talk())
    const steps: string[] = []
    for (let step = 0; step < 6; step++) {
      const state = history.getState()
      const count = filmOf(state).length
      if (count === 0) break
      const name = by.one(Object.keys(EDITS))
      const [at, amount] = [by.below(count), by.one([-4, -2, -0.8, 0.8, 2, 4])]
      const was = faultsOf(state)
      history.apply(EDITS[name]!(state, at, amount))
      steps.push(`${name} ${at} ${amount}`)
      const is = faultsOf(history.getState())
      const anew = [
        ...is.wrong.filter((one) => !was.wrong.includes(one)),
        ...is.missing.filter((one) => !was.missing.includes(one)),
      ]
      // The film ends with its first new fault, since later steps could merely carry it on.
      if (anew.length > 0) {
        found.push(`${seed}: ${steps.join(', ')} → ${anew.join('; ')}`)
        break
      }
    }
  }
  if (process.env.FILMS) console.log(`${found.length} of ${FILMS}\n${found.join('\n')}`)
  expect(found).toEqual([])
})

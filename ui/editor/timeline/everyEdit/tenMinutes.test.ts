/*
 * Builds a film of 150 pictures with captions, names, voices, music, a drawn volume curve and
 * chapters, then shortens it with randomly picked ripple edits until two thirds of its length
 * remain. Whatever belongs to a picture carries the picture's number in its id, so the test can
 * pair them again afterwards. Loudness is measured on the untouched film first, by clip and source
 * time, because places in the film shift with each edit. All findings are gathered and compared
 * with empty lists at the end, so one run shows every fault.
 */
import { expect, test } from 'vitest'
import { chance } from '@/common/editing/anyEdit/testing'
import { clipEnd, findClip, isMainTrack, isPieceOf, type TimelineClip } from '@/common/project'
import { clipOfMedium, sourceTimeAt } from '@/common/timeline'
import { registerBuiltInCommands } from '@/ui/editor/commands'
import { EDITS } from './commands'
import { filmOf } from './film'
import { type Hand, TIMELINES } from './timelines'

/**
 * 150 pictures of 4 seconds make 600 seconds.
 */
const PICTURES = 150
const S = 4

/** Ten minutes: each picture says something, some have a name, a chapter or a voice over them, and are quieter there. */
function film(): Hand {
  const hand = TIMELINES.plain!()
  const main = hand.state().tracks.find(isMainTrack)!
  const [beach, song] = ['beach', 'song'].map((id) => hand.state().media.find((item) => item.id === id)!)
  // The extra fields are spread last and so win over the defaults: a text sets its mediaId to
  // null, and a picture replaces the range that starts at 0.
  const at = (id: string, start: number, duration: number, more: Partial<TimelineClip>): TimelineClip => ({
    ...clipOfMedium(more.type === 'audio' ? song! : beach!, start),
    id,
    duration,
    outPoint: duration,
    sourceOut: duration,
    ...more,
  })
  const text = (id: string, start: number, duration: number, more: Partial<TimelineClip> = {}) =>
    at(id, start, duration, { type: 'text', mediaId: null, title: id, props: { text: id }, ...more })
  const rows = Array.from({ length: PICTURES }, (_, i) => i)
  const lay = (name: string, type: 'text' | 'audio', clips: TimelineClip[]) =>
    hand.do({ type: 'ADD_TRACK', payload: { track: { id: name, name, type, clips } } })
  hand.do({ type: 'CLEAR_TRACK', payload: { trackId: main.id } })
  hand.do(
    ...rows.map((i) => {
      // Neighbours start 7 seconds apart in the source: p0 at 0, p1 at 7, p8 at 6. Starts repeat
      // only after 50 pictures, so a wrong place is noticed.
      const from = (i * 7) % 50
      const range = { inPoint: from, sourceIn: from, outPoint: from + S, sourceOut: from + S }
      return {
        type: 'ADD_CLIP_TO_TRACK',
        payload: { trackId: main.id, clip: at(`p${i}`, i * S, S, range) },
      } as const
    }),
  )
  lay(
    'Untertitel',
    'text',
    rows.map((i) => text(`u${i}`, i * S + 0.4, 3.2, { isCaption: true })),
  )
  lay(
    'Namen',
    'text',
    rows.filter((i) => i % 5 === 2).map((i) => text(`n${i}`, i * S + 0.5, 2.5)),
  )
  lay(
    'Sprecher',
    'audio',
    rows
      .filter((i) => i % 3 === 1)
      .map((i) => at(`v${i}`, i * S + 0.2, 1.5, { type: 'audio', props: { isSpeech: true } })),
  )
  lay('Musik', 'audio', [at('musik', 0, PICTURES * S, { type: 'audio', props: { isDuckable: true } })])
  // Looked up by its flag, since its id is not known here.
  const trackId = hand.state().tracks.find((track) => track.isMainAudioTrack)!.id
  // The same pictures that have a voice dip from 100 to 30 and come back before they end. For p1
  // the points lie at 4, 4.2, 7.8 and 8 seconds.
  for (const i of rows.filter((one) => one % 3 === 1))
    for (const [time, value] of [
      [0, 100],
      [0.2, 30],
      [3.8, 30],
      [4, 100],
    ] as const)
      hand.do({
        type: 'ADD_AUTOMATION_KEYFRAME',
        payload: { trackId, param: 'volume', time: i * S + time, value },
      } as never)
  for (const i of rows.filter((one) => one % 10 === 0))
    hand.do({
      type: 'ADD_MARKER',
      payload: { id: `k${i}`, time: i * S, label: `Kapitel ${i}`, isChapter: true } as never,
    })
  return hand
}

/** The picture at a moment, and its source second. */
function seenAt(hand: Hand, time: number) {
  // The end is exclusive, so a moment on a cut belongs to the later picture. The tiny margin
  // absorbs rounding in sums of starts and durations.
  const clip = hand
    .state()
    .tracks.find(isMainTrack)!
    .clips.find((one) => one.start <= time + 1e-6 && time < clipEnd(one) - 1e-6)
  return clip && { id: clip.id, at: sourceTimeAt(clip, time - clip.start) }
}

/** How loud each picture is in each quarter of a second of its source. */
function levelsOf(hand: Hand) {
  const levels = new Map<string, [least: number, most: number]>()
  for (const { heard } of filmOf(hand.state()))
    for (const { what, clipId, at, level } of heard) {
      // Source second 21.3 of p3 falls into "p3 85". Source time stays the same when the clip
      // moves, which makes the film before and after comparable.
      const moment = `${clipId} ${Math.floor(at * 4)}`
      const [least, most] = levels.get(moment) ?? [level, level]
      // Only the pictures' own sound counts; voices and music are made from the song.
      if (what === 'beach') levels.set(moment, [Math.min(least, level), Math.max(most, level)])
    }
  return levels
}

test.each([1, 2, 3])(
  'a film of ten minutes that is shortened by a third has all that belongs to its pictures (%s)',
  (seed) => {
    registerBuiltInCommands()
    const hand = film()
    const levels = levelsOf(hand)
    const by = chance(seed)
    const lengthOf = () => Math.max(...hand.state().tracks.find(isMainTrack)!.clips.map(clipEnd))
    // Stops at 400 seconds or just below.
    while (lengthOf() > (PICTURES * S * 2) / 3) {
      const clip = by.one(hand.state().tracks.find(isMainTrack)!.clips)
      // Some way into the picture, rounded to a whole frame at 25 fps.
      const time = Math.round((clip.start + by.one([0.8, 1.6, 2.4, 3.2])) * 25) / 25
      const name = by.one(['timeline.rippleDelete', 'timeline.rippleTrimPrev', 'timeline.rippleTrimNext'])
      // The clip is chosen and the playhead set before the command runs, as a person would do it.
      hand.click(clip.id)
      hand.history.dispatch({ type: 'SET_PLAYHEAD_POSITION', payload: time })
      EDITS[name]!.run(hand, time)
    }
    const { tracks, markers } = hand.state()
    const off: string[] = []
    for (const { clips, name } of tracks.filter((track) => /Untertitel|Namen|Sprecher/.test(track.name)))
      for (const clip of clips) {
        // The first number in the id names the picture, so u12 belongs to p12, and so does any
        // piece of it with a suffix.
        const own = `p${clip.id.match(/\d+/)![0]}`
        // A voice may go on over the next pictures, and stays when its own one is deleted.
        const isSpoken = clip.type === 'audio'
        // A caption or name is checked at its middle. A voice is checked just after its start,
        // because it may run on past its picture.
        const seen = seenAt(hand, clip.start + (isSpoken ? 0.1 : clip.duration / 2))
        // What outlives its picture is not held against the edit. If the picture is still there,
        // another picture or a hole at that moment is an error.
        const isGone = !tracks.find(isMainTrack)!.clips.some(({ id }) => id === own || isPieceOf(id, own))
        const isOver = isGone || (seen && (seen.id === own || isPieceOf(seen.id, own)))
        if (!isOver)
          off.push(
            `${name}: ${clip.id} over ${seen?.id} at ${clip.start.toFixed(2)} for ${clip.duration.toFixed(2)}`,
          )
      }
    for (const picture of tracks.find(isMainTrack)!.clips) {
      const i = Number(picture.id.match(/\d+/)![0])
      const isThere = (id: string) => findClip(tracks, id) !== undefined
      // Only a picture that kept its full 4 seconds must still have its caption; a trimmed one may
      // have lost it.
      if (picture.duration > S - 0.01 && !isThere(`u${i}`)) off.push(`${picture.id} has lost its words`)
      const chapter = markers.find(({ id }) => id === `k${i}`)
      // A chapter that was removed is fine, but one that remains must start with its picture.
      if (chapter && Math.abs(chapter.time - picture.start) > 0.05)
        off.push(`chapter ${i} is at ${chapter.time}, not ${picture.start}`)
    }
    const louder = [...levelsOf(hand)].filter(([moment, [least, most]]) => {
      // Moments that did not exist under this clip id before, such as those of a new piece, get a
      // range wide enough for usual levels. The others may leave their old range by 5 points,
      // which shows whether the volume curve moved along with the pictures.
      const [from, to] = levels.get(moment) ?? [0, 200]
      return least < from - 5 || most > to + 5
    })
    expect([off, louder]).toEqual([[], []])
  },
)

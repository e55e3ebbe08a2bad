import { clipEnd, type EditorState, isMainTrack, type TimelineClip } from '@/common/project'
import { sourceTimeAt } from '@/common/timeline'
import type { Edit } from './edits'
import { BEGINNINGS } from './film'

/** Moments of the talk in tenths of a second. */
type Moments = Set<number>

const isAt = (clip: TimelineClip, time: number) => clip.start <= time && time < clipEnd(clip)
const isTalk = ({ mediaId, isFreezeFrame }: TimelineClip) => (mediaId ?? '') in BEGINNINGS && !isFreezeFrame
const momentOf = (clip: TimelineClip, time: number) =>
  sourceTimeAt(clip, time - clip.start) + BEGINNINGS[clip.mediaId!]!
/** Both halves of a tenth: at double speed it holds two. */
const tenthsAt = (clip: TimelineClip, time: number) =>
  [time, time + 0.05].map((each) => Math.floor(momentOf(clip, each) * 10 + 0.1))

/** What is seen and heard of the talk, tenth by tenth of the film. */
export function watched(state: EditorState) {
  const clips = state.tracks.flatMap((track) => track.clips)
  const film = state.tracks.find(isMainTrack)!.clips
  const sounds = clips.filter((clip) => clip.type === 'audio' && isTalk(clip))
  const pictures = new Map(clips.map((clip) => [clip.id, clip]))
  const leaders = (id: string) =>
    state.linkedPairs.flatMap((pair) =>
      pair.audioClipId === id ? (pictures.get(pair.videoClipId) ?? []) : [],
    )
  const led = new Map(sounds.map((sound) => [sound, leaders(sound.id)]))
  const seen: Moments = new Set()
  const rows = ['camera', 'recorder'].map((name) => ({ name, said: new Set() as Moments, doubled: 0 }))
  let drift: string | undefined
  for (let time = 0.033; time < Math.max(0, ...clips.map(clipEnd)); time += 0.1) {
    const picture = film.find((clip) => isAt(clip, time))
    if (picture && isTalk(picture)) for (const tenth of tenthsAt(picture, time)) seen.add(tenth)
    const heard = sounds.filter((sound) => isAt(sound, time))
    for (const row of rows) {
      const own = heard.filter(({ mediaId }) => (mediaId === 'recorder') === (row.name === 'recorder'))
      for (const tenth of own.flatMap((sound) => tenthsAt(sound, time))) row.said.add(tenth)
      const moments = own.map((sound) => momentOf(sound, time))
      if (Math.max(...moments) - Math.min(...moments) > 1) row.doubled += 0.1
    }
    const isOff = (sound: TimelineClip, leader: TimelineClip) =>
      isTalk(leader) && isAt(leader, time) && Math.abs(momentOf(leader, time) - momentOf(sound, time)) > 0.05
    drift ??= heard.find((sound) => led.get(sound)!.some((leader) => isOff(sound, leader)))?.id
  }
  return { seen, rows, drift }
}

export interface Fault {
  rule: string
  what: string
  seconds: number
}

const missing = (some: Moments, others: Moments) => [...some].filter((one) => !others.has(one)).length / 10

/**
 * So much may go at the ends of a picture: what was heard of it beside others goes with it, and a faster one has less room
 * before its neighbours speak.
 */
const AT_ENDS_S = 2
const CHANGES_ENDS = new Set<Edit['name']>(['delete', 'move', 'speed'])

/** What people would hear that an edit has done wrong, and for how long. */
export function faultsBetween(
  { name }: Edit,
  was: ReturnType<typeof watched>,
  is: ReturnType<typeof watched>,
): Fault[] {
  const seenAnew = missing(is.seen, was.seen)
  const gone = missing(was.seen, is.seen) + (CHANGES_ENDS.has(name) ? AT_ENDS_S : 0)
  const inRows = is.rows.flatMap(({ name: what, said, doubled }, i) => {
    const old = was.rows[i]!
    return [
      { rule: 'nobody says two things at once', what, seconds: doubled - old.doubled },
      {
        rule: 'what was cut out stays out',
        what,
        // Who is seen may be heard where another one spoke before.
        seconds: Math.min(
          missing(said, old.said) - seenAnew,
          missing(said, new Set([...old.said, ...is.seen])),
        ),
      },
      { rule: 'what is said stays while its picture does', what, seconds: missing(old.said, said) - gone },
    ]
  })
  const isTrim = name === 'trim start' || name === 'trim end'
  const mute = isTrim
    ? is.rows.flatMap(({ name: what, said }, i) => {
        const old = was.rows[i]!.said
        return old.size > 0
          ? [{ rule: 'who is seen longer is heard longer', what, seconds: seenAnew - missing(said, old) }]
          : []
      })
    : []
  return [
    ...(is.drift && !was.drift ? [{ rule: 'sounds are in step', what: is.drift, seconds: 100 }] : []),
    ...inRows,
    ...mute,
  ]
}

import { getOrMake, oneLine, padded } from '@/common/basics'
import type { TimelineClip, Transition } from '@/common/project'
import { dropsFrameNumbers, frameTimecode } from '@/common/time'
import { transitionKind } from '@/common/timeline'
import { comingOf, leavingOf, type PlacedClip, placedClips, sourceAt, withPrevious } from './placed'
import { heardTracks } from './prepare'
import {
  cameraPictureOf,
  clipName,
  type InterchangeProject,
  pictureTracks,
  rateOf,
  shownClips,
  sourceNameOf,
  sourceOf,
  wholeRate,
} from './source'

const MOST_EVENTS = 999

const REEL_LENGTH = 8
const BLACK = 'BL'

const reelName = (file: string | null) =>
  (file ?? '')
    .replace(/\.[^.]*$/, '')
    .replace(/[^a-z\d]/gi, '')
    .toUpperCase()
    .slice(0, REEL_LENGTH) || 'AX'

/** By their reel and time others look for pictures: films that begin alike, as those of telephones, need names apart. */
function createReels(media: InterchangeProject['media']) {
  const reels = new Map<string | null, string>()
  const taken = new Set([BLACK])
  return (clip: TimelineClip): string => {
    if (clip === NOTHING) return BLACK.padEnd(REEL_LENGTH)
    return getOrMake(reels, sourceOf(clip, media), () => {
      const name = reelName(sourceNameOf(clip, media))
      let reel = name
      for (let n = 2; taken.has(reel); n++) reel = name.slice(0, REEL_LENGTH - `${n}`.length) + n
      taken.add(reel)
      return reel.padEnd(REEL_LENGTH)
    })
  }
}

const CUT = 'C'

/** What the list calls a transition; most kinds are cuts there. Alone, one through black only fades. */
export function editCode(transition: Transition, isAlone: boolean): string {
  const kind = transitionKind(transition)
  return /dissolve|cross|^fade$/i.test(kind) || (isAlone && /black$/.test(kind))
    ? 'D'
    : /wipe/i.test(kind)
      ? 'W001'
      : CUT
}

interface Event extends PlacedClip {
  code: string
  /** How many pictures it shares with the clip before it, if that goes over into it. */
  length: number
  before: PlacedClip | null
}

const NOTHING: TimelineClip = { id: 'black', type: 'solid', start: 0, duration: 0 }

/** A clip that is faded out goes over into black, which has an entry of its own. */
function withFadeOut(event: Event, isFollowed: boolean, fps: number): Event[] {
  const leaving = leavingOf(event, isFollowed, fps)
  const code = leaving ? editCode(leaving.transition, true) : CUT
  const length = Math.min(leaving?.length ?? 0, event.to - event.from - 1)
  if (code === CUT || length < 1) return [event]
  const from = event.to - length
  return [
    { ...event, to: from, length: Math.min(event.length, from - event.from) },
    { clip: NOTHING, from, to: event.to, source: 0, code, length, before: event },
  ]
}

/** All others look the same at any time of their source. */
const PLAYED = new Set<TimelineClip['type']>(['video', 'audio'])

/** Both clips are seen around a cut with a transition, so a list has the coming one from where that begins. */
function eventsOf(clips: readonly PlacedClip[], fps: number): Event[] {
  const events = withPrevious(clips).map(({ placed, previous: before }): Event => {
    const coming = comingOf(placed, before, fps)
    const code = coming ? editCode(coming.transition, !before) : CUT
    if (!coming || code === CUT) return { ...placed, code: CUT, length: 0, before }
    const pace = PLAYED.has(placed.clip.type) ? rateOf(placed.clip) : 0
    const inSource = pace > 0 ? Math.floor(placed.source / pace) : Number.POSITIVE_INFINITY
    const early = before ? Math.min(coming.before, inSource, before.to - before.from - 1) : 0
    const source = Math.max(0, Math.round(placed.source - early * Math.max(0, pace)))
    const length = early + coming.after
    return { ...placed, from: placed.from - early, source, code: length ? code : CUT, length, before }
  })
  return events.flatMap((event, i) => {
    const next = events[i + 1]
    const to = next?.before ? next.from : event.to
    const whole = { ...event, to, length: Math.min(event.length, to - event.from) }
    return withFadeOut(whole, Boolean(next?.before), fps)
  })
}

/** Lists know four sounds beside each other. */
export const MOST_SOUNDS = 4
const soundField = (index: number) => `A${index > 0 ? index + 1 : ''}`.padEnd(4)

/** The film's main track and what is heard, as an edit decision list in the form CMX 3600. */
export function exportEDL(project: InterchangeProject): string {
  const { tracks, media, fps, projectName } = project
  const drops = (project.dropFrame ?? true) && dropsFrameNumbers(fps)
  const reelOf = createReels(media)
  // Clocks begin anew after a day.
  const label = (frame: number) =>
    frameTimecode(frame, fps, drops).replace(/^\d+/, (hours) => padded(Number(hours) % 24))
  const speedLine = (reel: string, speed: number, source: number) =>
    `M2   ${reel}       ${(wholeRate(fps) * speed).toFixed(2)}${' '.repeat(22)}${label(source)}`

  const lastOf = (placed: PlacedClip, at: number) =>
    cameraPictureOf(placed.clip, Math.max(0, Math.round(sourceAt(placed, at - placed.from))), project, drops)

  function linesOf(event: Event, field: string, index: number): string[] {
    const { clip, from, to, code, length, before } = event
    const source = cameraPictureOf(clip, event.source, project, drops)
    const isCut = code === CUT
    const file = sourceNameOf(clip, media)
    const left = before && sourceNameOf(before.clip, media)
    const reel = reelOf(clip)
    const line = (name: string, edit: string, start: number, count: number) => {
      const times = [start, start + count, from, from + count].map(label)
      return [padded(Math.min(MOST_EVENTS, index + 1), 3), name, field, edit, ...times].join(' ')
    }
    const name = oneLine(clipName(clip))
    const speed = rateOf(clip)
    return [
      // Readers take the line before a transition for what it begins with.
      !isCut &&
        line(
          before ? reelOf(before.clip) : BLACK.padEnd(REEL_LENGTH),
          CUT.padEnd(9),
          before ? lastOf(before, from) : 0,
          0,
        ),
      line(reel, isCut ? CUT.padEnd(9) : `${code.padEnd(4)} ${padded(length, 3)}`, source, to - from),
      !isCut && left && `* FROM CLIP NAME: ${left}`,
      file && `* ${isCut ? 'FROM' : 'TO'} CLIP NAME: ${file}`,
      name && name !== file && `* CLIP NAME: ${name}`,
      speed !== 1 && speedLine(reel, speed, source),
    ].filter((text): text is string => Boolean(text))
  }

  const [picture] = pictureTracks(tracks)
  const written = [
    ...(picture ? [{ track: picture, field: 'V   ' }] : []),
    ...heardTracks(project)
      .slice(0, MOST_SOUNDS)
      .map((track, i) => ({ track, field: soundField(i) })),
  ].flatMap(({ track, field }) =>
    eventsOf(placedClips(shownClips(track), fps), fps).map((event) => ({ event, field })),
  )
  return [
    `TITLE: ${(projectName || 'Untitled').replace(/[^ -~]/g, '_')}`,
    `FCM: ${drops ? 'DROP FRAME' : 'NON-DROP FRAME'}`,
    '',
    ...written.flatMap(({ event, field }, index) => [...linesOf(event, field, index), '']),
  ].join('\r\n')
}

import { clipAudioOf, drawnAt, volumeKeyframesOf } from '@/common/audio'
import { clamp, isRecord, mapValues, pick, thousandths } from '@/common/basics'
import {
  actionWith,
  type EditorAction,
  editorReducer,
  isDrawnLow,
  loweredAnew,
  propertyActions,
  soundBeside,
} from '@/common/editing'
import { freePartOf } from '@/common/frame'
import { keyframeValueAt } from '@/common/keyframes'
import { withoutBox } from '@/common/layout'
import {
  canvasOf,
  clipProperty,
  type EditorState,
  isSameTime,
  type Keyframe,
  type KeyframeMap,
  propertyOfClip,
  type TimelineClip,
} from '@/common/project'
import { courseOf, faultOfStart, keyed, shiftedKeys } from '../../moves/course'
import { TEXT_KEYFRAME_PROPS, textKeyframes } from '../../texts/keyframes'
import { numberFrom, numberOfMove, parsed, percentFrom } from '../fields'
import { captionStands, clipNamed, listed, refuse } from '../input'
import { fullVolumeOf } from '../sound/givingWay'
import { lateFadeNotes } from '../tail'

const setCourse = (clipId: string, keyframes: KeyframeMap): EditorAction =>
  actionWith('UPDATE_CLIP_KEYFRAMES', { clipId, keyframes })

/** What moves keeps its course when it gets another place or size, as does a drawn volume; null where nothing moves. */
export function withCourse(state: EditorState, clip: TimelineClip, name: string, value: unknown) {
  const isSound = name === 'volume'
  if (!isSound && !TEXT_KEYFRAME_PROPS.includes(name)) return null
  const one = isSound ? (soundBeside(state, clip) ?? clip) : clip
  const course = isSound
    ? drawnAt(one, value as number, fullVolumeOf(one))
    : shiftedKeys(courseOf(one, name), name, value as number, [one.duration, canvasOf(state)])
  if (course.length === 0) return null
  const moved = setCourse(one.id, { ...one.keyframes, [name]: course })
  // What draws it anew, such as apply_ducking, goes by the volume beneath.
  const still = { ...one, keyframes: {} }
  return [moved, ...propertyActions({ ...state, autoKeyframe: false }, still, name, value)]
}

/** Seconds in which a sound becomes louder or quieter without a click, and those in which it fades into silence. */
const RAMP_S = 0.5
const FADE_S = 3
/** Where a sound ends as soon as this, a fade without a length lasts until there. */
const NEAR_END_S = 10

type Fields = Readonly<Record<string, unknown>>

/** The numbers of a move, and the part of its clip that it takes: without an end it lasts as long as that. */
function readMove(move: Fields, { duration: whole }: TimelineClip, name = 'volume') {
  const { unit } = clipProperty(name)!
  const read = (field: string) => numberOfMove(move, field, unit)
  const [value, length, until] = [read('value'), read('duration'), read('end')]
  const start = read('time') ?? read('start') ?? 0
  const end = Math.min(whole, length ? start + length : (until ?? whole))
  return { from: read('from'), to: read('to') ?? value, value, start, end, length, until }
}

/** The course without the passage of a value that is there at a time: wished for once more, it lasts shorter or begins later. */
function withoutPassage(keys: Keyframe[], value: number, time: number): Keyframe[] {
  if (keyframeValueAt({ keys }, 'keys', time, value) !== value) return keys
  const before = keys.findLastIndex((key) => key.time <= time && key.value !== value)
  const behind = keys.findIndex((key) => key.time > time && key.value !== value)
  return [...keys.slice(0, before + 1), ...(behind < 0 ? [] : keys.slice(behind))]
}

/**
 * One value for a while, with all else as it was; the value alone when it holds for the whole clip, null for other
 * moves.
 */
function keptFor(state: EditorState, clip: TimelineClip, name: string, move: Fields, notes: string[]) {
  const { from, to, value: point, start: begin, length, until, ...given } = readMove(move, clip, name)
  const { unit, range, initial } = clipProperty(name)!
  const keys = clip.keyframes?.[name] ?? []
  const frame = 1 / (state.fps || 30)
  // Music that was drawn low where somebody speaks stays as much lower there.
  const isLow = name === 'volume' && from !== to && isDrawnLow(clip)
  const stood = keyframeValueAt({ keys }, 'keys', begin)
  const isMet = from === undefined ? until === undefined && to !== stood : from >= stood
  const way = isLow && isMet && given.end + RAMP_S < clip.duration ? given.end - begin : 0
  const end = way ? clip.duration : given.end
  const isPart = begin > 0 || end < clip.duration
  const isPoint = point !== undefined && from === undefined && keys.length === 0
  const isSlow = !way && from !== undefined && (length ?? until) !== undefined
  const isBegun = begin > 0 || (numberFrom(move.start) === 0 && from === undefined)
  const isFromThen = name === 'volume' && isBegun && end + RAMP_S >= clip.duration && !isSlow
  const isUntil = name === 'volume' && from === undefined && until !== undefined
  if (to === undefined || !(from === to || isFromThen || (isPart && (isPoint || isUntil)))) return null
  const value = clamp(unit === '%' ? percentFrom(to, range[1]) : to, ...range)
  const fade = isFromThen ? Math.min(way || (to === 0 ? FADE_S : 0), end - begin) : 0
  if (!isPart && !fade && !isLow) return value
  const late = faultOfStart(begin, clip.duration)
  if (late) refuse(late)
  if (end < begin) refuse(`end ${end}s lies before start ${begin}s`)
  const start = begin + fade
  const ramp = fade || (name === 'volume' ? RAMP_S : frame)
  const [first, last] = [Math.max(0, start - ramp), end + ramp]
  const usual = Number(clip.props?.[name] ?? initial)
  const isOther = value !== usual && (!isLow || value === 0)
  const known = isOther ? withoutPassage(keys, value, isFromThen ? clip.duration : begin + frame) : keys
  const valueAt = (at: number) => keyframeValueAt({ known }, 'known', at, usual)
  const drawn = isLow ? drawnAt(loweredAnew(state, clip), value, fullVolumeOf(clip)) : []
  const heldAt = (at: number) => keyframeValueAt({ drawn }, 'drawn', at, value)
  const onWay = ({ time: at }: Keyframe) =>
    keyed(at, valueAt(at) + ((heldAt(at) - valueAt(at)) * (at - first)) / (start - first), 'linear')
  const kept = [
    ...known.filter((one) => one.time < first),
    ...(start > 0 ? [keyed(first, valueAt(first), 'linear')] : []),
    ...drawn.filter(({ time: at }) => at > first && at < start).map(onWay),
    keyed(start, heldAt(start), 'linear'),
    ...drawn.filter(({ time: at }) => at > start && at < end),
    ...(isSameTime(start, end) ? [] : [keyed(end, heldAt(end), 'linear')]),
    ...(last < clip.duration ? [keyed(last, valueAt(last), 'linear')] : []),
    ...known.filter((one) => one.time > last),
  ]
  const isGone = ({ time: at }: Keyframe) => !kept.some((one) => Math.abs(one.time - at) <= RAMP_S)
  const gone = known.filter(isGone).map(({ time: at }) => `${thousandths(at)}s`)
  if (gone.length > 0 && known.some((one) => one.value !== known[0]!.value))
    notes.push(
      `its keyframes at ${listed(gone)} are gone, such as those of a fade or for speech — set them again if they are still wanted`,
    )
  return kept
}

/**
 * Music that comes in or dies away gets a fade, which outlives whatever becomes of the volume; null for other moves.
 */
function fadeActions(
  state: EditorState,
  clip: TimelineClip,
  sound: TimelineClip,
  move: Fields,
  notes: string[],
) {
  const { from, to, start, end, length, until } = readMove(move, sound)
  const isNearEnd = sound.duration - start <= (from === undefined ? FADE_S : NEAR_END_S)
  const isWay = from !== undefined && (start === 0 || until !== undefined)
  const isTimed = isNearEnd || isWay || Boolean(length)
  const isOut = to === 0 && from !== 0 && isTimed && end + RAMP_S >= sound.duration && start < end
  const isIn = from === 0 && Boolean(to) && start === 0
  const name = isOut ? 'fadeOut' : 'fadeIn'
  const seconds = isOut ? sound.duration - start : end
  const row = propertyOfClip(clip, name)
  if (move.time !== undefined || !(isOut || isIn) || row?.kind !== 'number' || seconds > row.range[1])
    return null
  const keys = sound.keyframes?.volume ?? []
  const known = isOut ? withoutPassage(keys, 0, sound.duration) : keys
  const earlier =
    known.length === keys.length ? [] : [setCourse(sound.id, { ...sound.keyframes, volume: known })]
  const faded = [...earlier, ...propertyActions(state, clip, name, seconds)]
  notes.push(`this is its ${name} now, of ${thousandths(seconds)}s: ${name} with 0 ends it`)
  if (isOut) notes.push(...lateFadeNotes(state, sound))
  const level = isIn ? percentFrom(to!, clipProperty('volume')!.range[1]) : 100
  // Whoever lets it come in up to 100 means all that it has.
  if (level === 100) return faded
  const now = faded.reduce(editorReducer, state)
  const { clip: fading } = clipNamed(now, clip.id)
  return [
    ...faded,
    ...(withCourse(now, fading, 'volume', level) ?? propertyActions(now, fading, 'volume', level)),
  ]
}

/** The clip that is heard, with its volume where other values stand. */
function soundOf(state: EditorState, clip: TimelineClip): TimelineClip {
  const sound = soundBeside(state, clip) ?? clip
  const volume = volumeKeyframesOf(sound) as Keyframe[]
  return {
    ...sound,
    props: { ...sound.props, volume: clipAudioOf(sound).volume },
    keyframes: { ...sound.keyframes, volume },
  }
}

/** One value for the whole clip, without keyframes that would let it move again once it is changed by hand. */
function stillActions(
  state: EditorState,
  clip: TimelineClip,
  one: TimelineClip,
  name: string,
  value: number,
) {
  const ended = setCourse(one.id, { ...one.keyframes, [name]: [] })
  const still = { ...editorReducer(state, ended), autoKeyframe: false }
  return [ended, ...propertyActions(still, clipNamed(still, clip.id).clip, name, value)]
}

/** Told of a time that is as likely one of the film: the music would become quieter later than anybody wanted. */
function filmTimeNotes({ start, duration }: TimelineClip, moves: Fields[]): string[] {
  const times = moves.map((move) => numberFrom(move.time ?? move.start) ?? 0)
  const time = times.find((one) => start > 0 && one >= start && one < duration)
  return time === undefined
    ? []
    : [`times count from its own start: ${time}s there is ${thousandths(start + time)}s of the film`]
}

/** Two keyframes of a sound are the way between them; before the first, nothing of it is meant. */
function asOneMove(moves: Fields[]): Fields[] {
  const [first, last] = moves
  const isWay =
    moves.length === 2 && moves.every(({ time, value }) => time !== undefined && value !== undefined)
  return isWay ? [{ from: first!.value, to: last!.value, start: first!.time, end: last!.time }] : moves
}

/** Moments of a picture as its sound counts them, which may begin before it; its own ends stay ends. */
function inSound(moves: Fields[], picture: TimelineClip, sound: TimelineClip): Fields[] {
  const ahead = picture.start - sound.start
  if (!ahead) return moves
  const timeOf = (value: unknown) => {
    const time = numberFrom(value)
    if (!time || time < 0) return value
    return time < picture.duration ? thousandths(Math.max(0, time + ahead)) : time
  }
  return moves.map((move) => ({ ...move, ...mapValues(pick(move, ['time', 'start', 'end']), timeOf) }))
}

/** A value that changes over time: a slow zoom, or one keyframe after the other. Alone, a move takes the whole clip. */
export function movingActions(
  state: EditorState,
  clip: TimelineClip,
  name: string,
  value: unknown,
  notes: string[],
): EditorAction[] | null {
  const given = [parsed(parsed(value, '{'), '[')].flat()
  if (given.length === 0 || !given.every(isRecord)) return null
  let moves = name === 'volume' ? asOneMove(given) : given
  if (clip.captionData) refuse(captionStands(clip.id))
  const names = [...TEXT_KEYFRAME_PROPS, 'volume']
  if (!names.includes(name)) refuse(`${name} takes one value — ${listed(names)} can change over time`)
  // Two quieter passages of a song are each as if they were wished for alone.
  if (name === 'volume' && moves.length > 1 && moves.every(({ time }) => time === undefined)) {
    let now = state
    return moves.flatMap((move) => {
      const actions = movingActions(now, clipNamed(now, clip.id).clip, name, move, notes) ?? []
      now = actions.reduce(editorReducer, now)
      return actions
    })
  }
  const one = name === 'volume' ? soundOf(state, clip) : clip
  const fps = state.fps || 30
  if (name === 'volume') {
    notes.push(...filmTimeNotes(clip, moves))
    moves = inSound(moves, clip, one)
  }
  const faded =
    name === 'volume' && moves.length === 1 ? fadeActions(state, clip, one, moves[0]!, notes) : null
  if (faded) return faded
  const kept = moves.length === 1 ? keptFor(state, one, name, moves[0]!, notes) : null
  if (typeof kept === 'number') {
    const { fadeIn, fadeOut } = clipAudioOf(one)
    if (name === 'volume' && (fadeIn || fadeOut))
      notes.push('it still fades at its ends — fadeIn and fadeOut with 0 end that')
    return stillActions(state, clip, one, name, kept)
  }
  if (kept) return [setCourse(one.id, { ...one.keyframes, [name]: kept })]
  const entries = moves.map((move) => {
    const isWhole = ['time', 'duration', 'end'].every((field) => move[field] === undefined)
    const start = numberFrom(move.start) ?? 0
    // Models believe a sound to be as loud as ever: it never jumps up to there.
    const from = percentFrom(numberFrom(move.from) ?? 0, 200)
    const isGuess =
      name === 'volume' && start > 0 && from > keyframeValueAt(one.keyframes, name, start, one.props!.volume)
    return {
      easing: 'linear',
      ...move,
      property: name,
      ...(isWhole && { duration: one.duration - start }),
      ...(isGuess && { from: undefined }),
    }
  })
  const actions = [
    setCourse(one.id, textKeyframes(one, entries, notes, fps, names) ?? refuse(notes.join(' '))),
  ]
  // A small picture would leave the box of the frame that it is limited to on its way.
  if ((name === 'posX' || name === 'posY') && freePartOf(clip.props)) {
    const medium = state.media.find(({ id }) => id === clip.mediaId)
    const props = withoutBox(clip, medium, canvasOf(state))
    actions.push({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props } })
  }
  return actions
}

/*
 * Builds a complete clip from the loose fields a model gives and puts it on a track. The draft
 * step settles medium, type, start and length; then defaults and properties are filled in, and
 * only a clip with its final times is given a place. Notes gather in one array through all steps
 * and go back with the answer. Nothing is applied until the end, when track, clip and the title's
 * moves go in together, so a refusal leaves no half-made clip.
 */
import { filterValues, isNumber, isRecord } from '@/common/basics'
import { actionWith, allClips, type EditorAction, editorReducer } from '@/common/editing'
import { scaleInFrame } from '@/common/frame'
import {
  CLIP_KINDS,
  type ClipProps,
  CUT_TOLERANCE_S,
  canvasOf,
  clipIs,
  clipPropertiesOf,
  type EditorState,
  holdsSounds,
  initialClipProps,
  isSameTime,
  mediumOf,
  SAME_TIME_S,
  type TimelineClip,
} from '@/common/project'
import { soundOfMedium } from '@/common/timeline'
import { hiddenNotes } from '../../shapes/ground'
import { buildTextClipAnimation } from '../../texts'
import type { AgentTool, FieldSchema, ToolInput } from '../../types'
import { refuse, withWarnings } from '../input'
import { type Draft, draftOf } from './clipDraft'
import { placeOf } from './clipPlace'
import { withSettings } from './property'
import { lineBreaks, underCaptionsNotes, withinFrame } from './text'

const TITLE_LETTERS = 40
const text: FieldSchema = { type: 'string' }
const seconds = (...names: string[]): Record<string, FieldSchema> =>
  Object.fromEntries(names.map((name) => [name, { type: 'number' }]))

/** Keyframes count from the start of their clip; models also write the film's time there, when nobody would see them. */
function keysInClip({ start = 0, duration = 0, keyframes }: Draft, notes: string[]) {
  // Entries that aren't a filled list of records are left out of the check, and are handed back as
  // they came.
  const isWay = (keys: unknown) => Array.isArray(keys) && keys.length > 0 && keys.every(isRecord)
  const ways = Object.entries(keyframes ?? {}).filter(([, keys]) => isWay(keys))
  const times = ways.flatMap(([, keys]) => keys!.map(({ time }) => time))
  // A first key of opacity or scale with value 0 right at the clip's start is an entrance written
  // in film time, even if no key lies beyond the clip's length.
  const comesIn = ways.some(([name, keys]) => {
    const { value, time } = keys![0]!
    return ['opacity', 'scale'].includes(name) && value === 0 && isSameTime(time, start)
  })
  // Late keys alone prove nothing, so a second sign is needed. With start 10 and duration 4, keys
  // at 10 and 12 all lie from 10 on and exceed 4, so they become 0 and 2. With start 1 and
  // duration 5, keys at 2 and 3 could be meant within the clip and stay, unless it enters as
  // above.
  const isOfFilm = start > 0 && times.every((time) => time > start - SAME_TIME_S)
  if (!isOfFilm || !(comesIn || times.some((time) => time > duration))) return keyframes
  notes.push(`times of keyframes count from the start of the clip: they were read as ${start}s earlier`)
  const earlier = ways.map(([name, keys]) => [name, keys!.map((key) => ({ ...key, time: key.time - start }))])
  return { ...keyframes, ...Object.fromEntries(earlier) }
}

function fromMedium({ media }: EditorState, clip: Draft): Partial<TimelineClip> {
  const item = media.find(({ id }) => id === clip.mediaId)
  if (!item) return {}
  const { name: title, url, path, thumbnail, duration: originalDuration } = item
  return { title, url, path, thumbnail, originalDuration, ...soundOfMedium(item) }
}

/** What a clip keeps beside its properties. */
const FIELDS = {
  id: text,
  type: { type: 'string', enum: Object.keys(CLIP_KINDS) },
  title: text,
  text,
  mediaId: { ...text, also: ['media_id', 'media'] },
  url: text,
  ...seconds('inPoint', 'originalDuration'),
  duration: { type: 'number', filmTime: 'length' },
  outPoint: { type: 'number', filmTime: 'length' },
  start: { type: 'number', filmTime: 'put' },
  end: { type: 'number', filmTime: 'to' },
  props: { type: 'object', description: 'Properties, such as {color, fontSize, posX, posY, volume}.' },
  keyframes: {},
  effects: {},
  effectInstances: {},
  effectId: text,
  compositionId: text,
  graphicDocument: {},
  modelData: {},
} as const satisfies Record<string, FieldSchema>

/** Told of a copy of a faster or slower clip, which plays at its own pace at first. */
function paceNotes({ mediaId, type, inPoint = 0, duration }: TimelineClip, wanted: unknown): string[] {
  // A clip from 2s with a duration of 4s ends at 6s of its medium; if outPoint was given as 10,
  // the model is told that the last 4s don't play.
  const end = inPoint + duration
  return mediaId && type !== 'image' && isNumber(wanted) && Math.abs(wanted - end) > CUT_TOLERANCE_S
    ? [`it plays ${inPoint}s to ${end}s of its medium at normal speed, not up to ${wanted}s — see set_speed`]
    : []
}

function wholeClip(state: EditorState, draft: Draft, notes: string[]): TimelineClip {
  const { text: said, props: { text: written, ...props } = {}, ...given } = draft
  // Names that FIELDS doesn't know are taken for properties written beside props, and are set as
  // such at the end.
  const loose = filterValues(given, (_, name) => !Object.hasOwn(FIELDS, name))
  // What was given wins over what the medium says, such as a title of its own.
  const fields = { ...fromMedium(state, draft), ...filterValues(given, (_, name) => !(name in loose)) }
  const clip = fields as TimelineClip
  const words =
    clip.type === 'text' ? lineBreaks(String(said ?? written ?? clip.title ?? clip.id)) : undefined
  const {
    duration,
    inPoint = 0,
    title = words?.split('\n')[0]?.slice(0, TITLE_LETTERS) || CLIP_KINDS[clip.type].name,
  } = clip
  const standard = initialClipProps([...clipPropertiesOf('place', 'opacity'), 'volume'])
  const isDrawn = clip.type === 'text' || clip.type === 'sticker'
  // Any property that speaks of size, scale or caption switches off the automatic scaling of texts
  // and stickers, which would otherwise compete with it.
  const isSized = Object.keys({ ...loose, ...props }).some((name) => /size|scale|caption/i.test(name))
  // outPoint is worked out anew from inPoint and duration, whatever was given, so the three agree.
  const whole: TimelineClip = {
    ...clip,
    title,
    originalDuration: clip.originalDuration || duration,
    inPoint,
    outPoint: inPoint + duration,
    props: {
      ...standard,
      ...(mediumOf(clip, state.media)?.spokenBy && { isSpeech: true }),
      ...(isDrawn && !isSized && scaleInFrame({}, canvasOf(state))),
      ...(words !== undefined && { text: words }),
    },
    keyframes: keysInClip(clip, notes) ?? {},
    effects: clip.effects ?? [],
  }
  // Settings come last, over the defaults above. Where a name stands both beside and inside props,
  // the one inside wins.
  return withSettings(state, whole, { ...loose, ...props }, notes)
}

/** A title's ready-made moves, as text_preset takes them; a single one lets it enter. */
const presetsIn = (animation: unknown) => (isRecord(animation) ? animation : { in: animation })

export const addClip: AgentTool = {
  name: 'add_clip',
  description:
    'Put a clip on the timeline. Times are seconds. Clips on one track never overlap. Without trackId it finds its track: footage or a colour behind the last clip continues the film, all else lies over it, whole pictures below titles and logos. Footage that goes before or between clips: insert_from_source. For footage give clip {type, mediaId, start, duration, inPoint, outPoint} with a media id from list_state; for words clip {text, start, duration, props {color, fontSize, fontFamily, posX, posY}} (posX and posY are pixels from the centre).',
  // Models also write properties beside `props`.
  input: { trackId: { type: 'string' }, clip: { type: 'object', properties: FIELDS, isOpen: true } },
  required: ['clip'],
  changes: true,
  run(project, { trackId: wanted, clip: given }) {
    const state = project.state()
    const notes: string[] = []
    // The animation is kept out of the draft because for a text it turns into actions of its own
    // further down.
    const { animation, ...fields }: ToolInput = given
    const clip = draftOf(state, fields, notes)
    // Others are told how they move.
    if (animation && clip.type !== 'text') Object.assign(clip, { animation })
    const made = wholeClip(state, clip, notes)
    const { track, position, isNamed, notes: ofPlace } = placeOf(state, made, wanted)
    // Compared by identity: a place on an existing track hands back that very object from the
    // state, while a made one isn't in the list yet.
    const isNew = !state.tracks.includes(track)
    notes.push(...ofPlace)
    // It would only leave the picture black.
    const known = [...state.media, ...allClips(state.tracks)].map(({ url }) => url)
    // Without a mediaId, a url will do if a medium or another clip of the project already has it,
    // as when a clip is copied.
    if (clipIs(made, 'medium') && !made.mediaId && !(made.url && known.includes(made.url)))
      refuse(
        `a ${made.type} clip needs mediaId — media ids are in list_state.media, and import_media brings a new file in`,
      )
    const whole = { ...made, props: { ...made.props, ...withinFrame(state, made, notes) } as ClipProps }
    // The outPoint is taken from the input, since the clip's own was replaced by inPoint plus
    // duration.
    notes.push(...underCaptionsNotes(state, whole), ...paceNotes(whole, given.outPoint))
    // Built from the finished clip. Its errors become notes, so a move that fails doesn't keep the
    // title from being added.
    const moves =
      animation && clip.type === 'text' ? buildTextClipAnimation(whole, presetsIn(animation)) : null
    notes.push(...(moves?.errors ?? []))
    const actions: EditorAction[] = [
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip: whole } },
      ...(moves?.actions ?? []),
    ]
    // The track goes in front of the clip's action, which refers to it by id. For a track of
    // sounds the position is left out.
    if (isNew) actions.unshift(actionWith('ADD_TRACK', holdsSounds(track) ? { track } : { track, position }))
    // Runs the actions on the state without applying them, to see what would hide the clip. This
    // is for a track that was asked for; a place found above the film brings its own notes.
    if (isNamed) notes.push(...hiddenNotes(actions.reduce(editorReducer, state), whole, canvasOf(state)))
    project.apply(actions)
    return {
      trackId: track.id,
      clipId: clip.id,
      start: clip.start,
      duration: clip.duration,
      relocated: false,
      ...(isNew && { madeTrack: track.id }),
      ...withWarnings(notes),
    }
  },
}

import {
  ENTRANCE_ANIMATION_PRESETS,
  EXIT_ANIMATION_PRESETS,
  LOOP_ANIMATION_PRESETS,
} from '@/common/animations'
import { AUDIO_ROLES } from '@/common/audio'
import { isRecord } from '@/common/basics'
import { clipPropertyLabel, propertyOfClip, type TimelineClip } from '@/common/project'
import { TRANSITION_CATALOGUE } from '@/common/transitions'
import { colourValues, number, seconds, settingsIn, shownValue } from './values'

/** What things are called in a plan, by their ids. */
export interface Names {
  clip(id: unknown): string
  isCaption(id: unknown): boolean
  /** As it is before the plan; a new one as the plan adds it. */
  saved(id: unknown): TimelineClip | undefined
  track(id: unknown): string
  medium(id: unknown): string
}

// biome-ignore lint/suspicious/noExplicitAny: texts take from a payload whatever is there
type Payload = any

const transitionName = (kind: string) =>
  TRANSITION_CATALOGUE.find(({ id }) => id === kind)?.nameDe ?? (kind === 'dissolve' ? 'Überblendung' : kind)

const ANIMATIONS = [...ENTRANCE_ANIMATION_PRESETS, ...EXIT_ANIMATION_PRESETS, ...LOOP_ANIMATION_PRESETS]
const PARTS = { in: 'am Anfang', out: 'am Ende', loop: 'durchgehend' } as const

function animationWords(animation: Payload): string {
  const parts = Object.entries(PARTS).flatMap(([part, place]) => {
    const id = animation?.[part]?.presetId
    return id ? [`${place} „${ANIMATIONS.find((preset) => preset.id === id)?.nameDe ?? id}“`] : []
  })
  return parts.join(', ') || 'keine'
}

function transitionLine({ clipAId, clipBId, transition }: Payload, { clip }: Names): string {
  const place = clipBId ? `am Anfang von ${clip(clipBId)}` : `am Ende von ${clip(clipAId)}`
  // The record counts each side of the cut for itself.
  const sides = clipAId && clipBId ? 2 : 1
  return transition
    ? `Übergang „${transitionName(transition.type)}“ (${seconds(sides * transition.duration)}) ${place}`
    : `Übergang ${place} entfernen`
}

function propertyLine({ clipId, property, value, props, others: moved }: Payload, names: Names): string {
  const clip = names.clip(clipId)
  const change = props ?? (property === undefined ? {} : { [property]: value })
  if ('duckAmount' in change) return `${clip} wird leiser, solange jemand spricht`
  // They follow from the film's new format, or from the kind of sound.
  if (moved || 'isSpeech' in change || 'isDuckable' in change) return ''
  if ('simpleColor' in change)
    return `Farben von ${clip}: ${colourValues(change.simpleColor) || 'zurückgesetzt'}`
  // A first shadow comes with all that makes it visible, and so does the box behind a title.
  const isShadow = 'shadowDistance' in change && 'shadowBlur' in change
  if (isShadow && !('shadowColor' in change)) return `Schatten von ${clip}`
  const saved = names.saved(clipId)
  const all = saved ? settingsIn(saved, change) : []
  // Its lines break with its words and letters.
  if ('wrapToWidth' in change && all.every(({ row }) => row.kind === 'record')) return ''
  const needed = new Set(all.flatMap(({ row }) => Object.keys(row.needs ?? {})))
  const main = isShadow ? 'shadowColor' : 'bgBoxColor'
  const told = all.find(({ name }) => name === main) ?? all.filter(({ name }) => !needed.has(name))
  const [only, ...others] = [told].flat()
  // Else it is size, place and the like at once.
  if (!only || others.length > 0) return `Einstellungen von ${clip}`
  const shown = shownValue(only)
  // The same for one and for all, which is told once.
  if (names.isCaption(clipId) && only.name !== 'text') return `Untertitel: ${only.row.label} ${shown}`
  return `${only.row.label} von ${clip}${shown && `: ${shown}`}`
}

const CAPTION = { id: '', type: 'text', start: 0, duration: 0, captionData: {} } as TimelineClip

function captionLine({ caption }: Payload): string | undefined {
  const [only] = settingsIn(CAPTION, { captionData: caption })
  return only ? `Untertitel: ${only.row.label} ${shownValue(only)}` : caption?.style && 'Untertitel: Aussehen'
}

const trimLine =
  (end: string) =>
  ({ clipId, newDuration }: Payload, { clip }: Names) =>
    `${clip(clipId)} ${end} zuschneiden: dann ${seconds(newDuration)} lang`

const upright = (width: number, height: number) =>
  width === height ? 'Quadrat' : width < height ? 'Hochformat' : 'Querformat'

const switched = (on: unknown, ifOn: string, ifOff: string) =>
  `${typeof on === 'boolean' ? (on ? ifOn : ifOff) : 'an- oder aus'}schalten`

/** What an action says to people; an empty line belongs to the one before it. */
export const LINES: Readonly<Record<string, (payload: Payload, names: Names) => string | undefined>> = {
  SET_PROJECT_NAME: ({ value }) => `Projekt umbenennen in „${value}“`,
  SET_PLAYHEAD_POSITION: ({ value }) => `Abspielkopf auf ${seconds(value)} setzen`,
  ADD_MEDIA: ({ name, id }) => `Medium „${name || id}“ importieren`,
  CREATE_BIN: ({ name }) => `Neuer Ordner „${name}“`,
  APPLY_LUT: ({ clipId, lutFilename, lutIntensity }, { clip }) =>
    `LUT „${lutFilename}“ auf ${clip(clipId)}: ${number(100 * lutIntensity)} %`,
  UPDATE_CLIP_PROPS: propertyLine,
  UPDATE_CAPTION: captionLine,
  SPLIT_CLIP: ({ clipId, splitTime }, { clip }) => `${clip(clipId)} bei ${seconds(splitTime)} teilen`,
  TRIM_CLIP_FULL: ({ clipId, newStart, newDuration }, { clip }) =>
    `${clip(clipId)} zuschneiden: ab ${seconds(newStart)}, ${seconds(newDuration)} lang`,
  RIPPLE_TRIM_START: trimLine('vorne'),
  TRIM_CLIP_LEFT: trimLine('vorne'),
  RIPPLE_TRIM_CLIP: trimLine('hinten'),
  TRIM_CLIP: trimLine('hinten'),
  TRIM_AWAY_BEFORE: ({ clipId, time }, { clip }) => `${clip(clipId)} bis ${seconds(time)} wegschneiden`,
  TRIM_AWAY_BEHIND: ({ clipId, time }, { clip }) => `${clip(clipId)} ab ${seconds(time)} wegschneiden`,
  DELETE_CLIP: ({ clipId, forceRipple }, { clip }) =>
    `${clip(clipId)} löschen${forceRipple ? ' und die Lücke schließen' : ''}`,
  DELETE_SELECTED_CLIPS: ({ clipIds, forceRipple }, { clip }) => {
    if (!Array.isArray(clipIds)) return undefined
    const names = clipIds.length > 3 ? `${clipIds.length} Clips` : clipIds.map(clip).join(', ')
    return `${names} löschen${forceRipple ? ' und die Lücke schließen' : ''}`
  },
  CLOSE_GAP: ({ trackId, time }, { track }) => `Lücke bei ${seconds(time)} auf ${track(trackId)} schließen`,
  MOVE_CLIP: ({ clipId, newStart }, { clip }) => `${clip(clipId)} nach ${seconds(newStart)} verschieben`,
  MOVE_CLIP_BETWEEN_TRACKS: ({ clipId, newStart, targetTrackId }, { clip, track }) =>
    `${clip(clipId)} auf ${track(targetTrackId)} nach ${seconds(newStart)} verschieben`,
  ADD_CLIP_TO_TRACK: ({ clip: added, trackId }, { clip, track }) =>
    `${clip(added?.id)} auf ${track(trackId)} einfügen: ab ${seconds(added?.start)}, ${seconds(added?.duration)} lang`,
  REPLACE_CLIP_SOURCE: ({ clipId }, { clip }) => `Anderes Video für ${clip(clipId)}`,
  UPDATE_TRACK: ({ updates }) => ('locked' in updates ? '' : undefined),
  ADD_TRACK: ({ track }) => `Neue Spur „${track?.name}“`,
  ADD_TRANSITION: transitionLine,
  ADD_TRANSITION_TO_CLIP: () => '',
  SET_CANVAS_SETTINGS: ({ width, height, backgroundBlur }) => {
    if (backgroundBlur) return ''
    return width && height ? `Bildformat: ${upright(width, height)}, ${width} × ${height}` : undefined
  },
  // They go with the film's new format, or with a picture's new place.
  SET_GUIDES: () => '',
  SET_KEYFRAMES: () => '',
  UPDATE_CLIP_SPEED: ({ clipId, speed }, { clip }) =>
    speed?.mode === 'standard' ? `Tempo von ${clip(clipId)}: ${number(speed.rate)}-fach` : undefined,
  CLEANUP_TRACK_OVERLAPS: ({ trackId }, { track }) => `Clips auf ${track(trackId)} machen Platz`,
  ADD_EFFECT_INSTANCE: ({ clipId, effectInstance }, { clip }) =>
    `Effekt „${effectInstance?.name ?? effectInstance?.effectId}“ auf ${clip(clipId)}`,
  ADD_EFFECT_KEYFRAME: ({ clipId, keyframe }, { clip }) =>
    `Effekt auf ${clip(clipId)} nach ${seconds(keyframe?.time)} auf ${number(keyframe?.value)} setzen`,
  UPDATE_EFFECT_INSTANCE: ({ clipId }, { clip }) => `Effekt auf ${clip(clipId)} anpassen`,
  UPDATE_CLIP_ANIMATION: ({ clipId, animation }, { clip }) =>
    `Animation von ${clip(clipId)}: ${animationWords(animation)}`,
  UPDATE_CLIP_KEYFRAMES: ({ clipId, keyframes }, { clip, saved }) => {
    const known = saved(clipId)
    const labelOf = (name: string) => (known && propertyOfClip(known, name)?.label) ?? clipPropertyLabel(name)
    const moved = Object.keys(isRecord(keyframes) ? keyframes : {}).map(labelOf)
    return `Bewegung von ${clip(clipId)}: ${moved.join(', ') || 'keine'}`
  },
  ADD_MARKER: ({ time, label }) => `Marker${label && ` „${label}“`} bei ${seconds(time)}`,
  UPDATE_MARKER: ({ updates: { time, label } }) => {
    const moved = time !== undefined && `auf ${seconds(time)} verschieben`
    const named = label && `umbenennen in „${label}“`
    return `Marker ${[moved, named].filter(Boolean).join(' und ') || 'ändern'}`
  },
  EXTRACT_RANGE: ({ inTime, outTime }) => `${seconds(inTime)} bis ${seconds(outTime)} herausschneiden`,
  LIFT_RANGE: ({ inTime, outTime, trackIds }, { track }) =>
    `${seconds(inTime)} bis ${seconds(outTime)} leeren${trackIds ? `: ${trackIds.map(track).join(', ')}` : ''}`,
  SET_LOUDNESS_TARGET: ({ targetLUFS }) => `Lautheit des Films: ${number(targetLUFS)} LUFS`,
  SET_TRACK_VOLUME: ({ trackId, volume }, { track }) =>
    `Lautstärke von ${track(trackId)}: ${number(volume)} %`,
  TOGGLE_MUTE: ({ trackId, on }, { track }) => `Ton von ${track(trackId)} ${switched(on, 'aus', 'an')}`,
  TOGGLE_SOLO: ({ trackId, on }, { track }) => `Solo von ${track(trackId)} ${switched(on, 'an', 'aus')}`,
  UPDATE_CLIP_AUDIO: ({ clipId, audio = {} }, { clip }) => {
    const { muted, volume = 100, fadeIn, fadeOut } = audio
    if (muted) return `Ton von ${clip(clipId)}: stumm`
    const fades = [fadeIn && `${seconds(fadeIn)} einblenden`, fadeOut && `${seconds(fadeOut)} ausblenden`]
    return `Lautstärke von ${clip(clipId)}: ${[`${number(volume)} %`, ...fades.filter(Boolean)].join(', ')}`
  },
  SET_SOURCE_TEXTS: ({ clipId, texts }, { clip }) =>
    `${texts?.length ? 'Wechselnder' : 'Fester'} Text von ${clip(clipId)}`,
  SET_SOURCE_MEDIA: () => '',
  SET_SOURCE_IN: () => '',
  SET_SOURCE_OUT: () => '',
  INSERT_FROM_SOURCE: ({ mediaId, targetTime }, { medium }) =>
    `${medium(mediaId)} bei ${seconds(targetTime)} einfügen`,
  OVERWRITE_FROM_SOURCE: ({ mediaId, targetTime }, { medium }) =>
    `${medium(mediaId)} bei ${seconds(targetTime)} über das Vorhandene legen`,
  SET_ESSENTIAL_SOUND_TYPE: ({ clipId, soundType }, { clip }) =>
    `Clip-Typ von ${clip(clipId)}: ${AUDIO_ROLES.find(({ value }) => value === soundType)?.label ?? soundType}`,
  ADD_TO_EXPORT_QUEUE: ({ label }) => `Export „${label}“ vormerken`,
}

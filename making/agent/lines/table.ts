/*
 * Turns editor actions into the German lines of a plan. LINES picks a function by the type of the
 * action and gives it the payload together with Names, which looks up what ids are called and how
 * a clip stands before and after the change. Functions for clip settings and effects compare those
 * two states, so that they tell only what becomes different; simpler ones put the payload straight
 * into words. A function may also return an empty string, for a change that needs no line of its
 * own, or undefined, when it has no words for the payload, and callers have to keep these two
 * apart.
 */
import { AUDIO_ROLES } from '@/common/audio'
import { filterValues } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { createEffectInstance } from '@/common/editing/effects'
import { definitionOfUse } from '@/common/effects'
import { valuesEqual } from '@/common/graphics'
import { transitionIn } from '@/common/plan'
import { type Keyframe, type KeyframeMap, propertyOfClip, type TimelineClip } from '@/common/project'
import { PRESETS } from '../texts/presets'
import { colourChanges, moment, number, type Setting, seconds, settingsIn, shownValue } from './values'

/** What things are called in a plan, by their ids. */
export interface Names {
  /**
   * Comes with its quotation marks, or as a general phrase such as „einem Clip“ when there is no
   * name. The lines below therefore add no marks around it.
   */
  clip(id: unknown): string
  /** As it is before the change; a new one as the change adds it. */
  saved(id: unknown): TimelineClip | undefined
  /** As the change leaves it. */
  made(id: unknown): TimelineClip | undefined
  /**
   * Brings the word „Spur“ along, as in „Spur „Bilder““, so a line must not write it again.
   */
  track(id: unknown): string
  bin(id: unknown): string
  /** With the piece of it that is marked for the film. */
  medium(id: unknown): string
}

// biome-ignore lint/suspicious/noExplicitAny: texts take from a payload whatever is there
type Payload = any

/**
 * Needs an entry for each part in PRESETS; a part without one would be printed as undefined.
 */
const PARTS: Readonly<Record<string, string>> = { in: 'am Anfang', out: 'am Ende', loop: 'durchgehend' }

/**
 * Follows the order of PRESETS and not that of the payload. A preset that is not in the list is
 * told by its id, and an animation that is null or has no preset in any part reads „keine“.
 */
function animationWords(animation: Payload): string {
  const parts = Object.entries(PRESETS).flatMap(([part, presets]) => {
    const id = animation?.[part]?.presetId
    return id ? [`${PARTS[part]} „${presets.find((preset) => preset.id === id)?.nameDe ?? id}“`] : []
  })
  return parts.join(', ') || 'keine'
}

/**
 * The later clip names the place when there is one, so a cut between two clips is told as the
 * start of the second. A payload without a transition means that it is taken away. With two clips
 * and 0.35 s on each side the line says 0,7 s.
 */
function transitionLine({ clipAId, clipBId, transition }: Payload, { clip }: Names): string {
  const place = clipBId ? `am Anfang von ${clip(clipBId)}` : `am Ende von ${clip(clipAId)}`
  // The record counts each side of the cut for itself.
  const sides = clipAId && clipBId ? 2 : 1
  return transition
    ? `Übergang „${transitionIn(transition.type)?.nameDe ?? transition.type}“ (${seconds(sides * transition.duration)}) ${place}`
    : `Übergang ${place} entfernen`
}

const settingWords = (one: Setting) => `${one.row.label} ${shownValue(one)}`.trim()

/** A title is called by its words, and a first shadow or ground comes with all that makes it visible. */
const MAIN = ['text', 'shadowColor', 'shadowEnabled', 'bgBoxColor']

/**
 * Takes a change either as props or as one property with its value. The early returns depend on
 * their order: duckAmount has to be seen before isDuckable, which alone would silence the line.
 * After them the wording depends on how many settings are left: none or several give
 * „Einstellungen von …“, exactly one gives its own label.
 */
function propertyLine({ clipId, property, value, props, others: moved }: Payload, names: Names): string {
  const clip = names.clip(clipId)
  const change = props ?? (property === undefined ? {} : { [property]: value })
  if ('duckAmount' in change) return `${clip} wird leiser, solange jemand spricht`
  // They follow from the film's new format, or from the kind of sound.
  if (moved || 'isSpeech' in change || 'isDuckable' in change) return ''
  const [before, after] = [names.saved(clipId), names.made(clipId)]
  if ('simpleColor' in change)
    return `Farben von ${clip}: ${colourChanges(change.simpleColor, before?.props?.simpleColor)}`
  // Needs both states to know what really differs. If one of them is missing the list stays empty,
  // and the line falls back to „Einstellungen von …“ without values.
  const all = before && after ? settingsIn(after, before, change) : []
  // Its lines break with its words and letters.
  if ('wrapToWidth' in change && all.every(({ row }) => row.kind === 'record')) return ''
  // Collects the settings that others depend on, so that those switched on merely to make another
  // one work are not listed beside it.
  const needed = new Set(all.flatMap(({ row }) => Object.keys(row.needs ?? {})))
  // The order of MAIN decides, not the order of the change: when a shadow's colour and its switch
  // are set together, only the colour is told.
  const main = MAIN.map((name) => all.find((one) => one.name === name)).find(Boolean)
  const told = main ? [main] : all.filter(({ name }) => !needed.has(name))
  const [only, ...others] = told
  const words = told.map(settingWords).join(', ')
  // The same for one and for all, which is told once.
  if (after && isCaption(after) && only?.name !== 'text') return `Untertitel: ${words || 'Aussehen'}`
  if (!only || others.length > 0) return `Einstellungen von ${clip}${words && `: ${words}`}`
  // Muting on means sound off, hence „aus“ for true. The general form would give a less natural
  // sentence.
  if (only.name === 'muted') return `Ton von ${clip} ${switched(only.value, 'aus', 'an')}`
  const shown = shownValue(only)
  return `${only.row.label} von ${clip}${shown && `: ${shown}`}`
}

/**
 * The end is fixed when LINES is built, and the returned function reads the payload. Cutting
 * „Meer“ from 6 to 4.8 s at its start gives „vorne zuschneiden: dann 4,8 s lang“.
 */
const trimLine =
  (end: string) =>
  ({ clipId, newDuration }: Payload, { clip }: Names) =>
    `${clip(clipId)} ${end} zuschneiden: dann ${seconds(newDuration)} lang`

const upright = (width: number, height: number) =>
  width === height ? 'Quadrat' : width < height ? 'Hochformat' : 'Querformat'

/**
 * Some toggles do not say which way they go. Without a boolean the line leaves it open with „an-
 * oder ausschalten“.
 */
const switched = (on: unknown, ifOn: string, ifOff: string) =>
  `${typeof on === 'boolean' ? (on ? ifOn : ifOff) : 'an- oder aus'}schalten`

const muteLine = ({ trackId, on }: Payload, { track }: Names) =>
  `Ton von ${track(trackId)} ${switched(on, 'aus', 'an')}`

/** It goes where it finds room, which may be elsewhere than was asked. */
function moveLine({ clipId, newStart, targetTrackId }: Payload, { clip, made, track }: Names): string {
  // The start after the change goes before the one asked for. A clip sent to 30 s in a row without
  // gaps may land at 6, and 6 is what people will see; newStart serves only when the clip cannot
  // be found afterwards.
  const place = `nach ${moment(made(clipId)?.start ?? newStart)} verschieben`
  return [clip(clipId), targetTrackId && `auf ${track(targetTrackId)}`, place].filter(Boolean).join(' ')
}

/**
 * The default turns a single clipId into a list, so one function serves both delete actions. The
 * limit of three applies to different names, after equal ones have been merged.
 */
function deleteLine({ clipId, clipIds = [clipId], forceRipple }: Payload, { clip }: Names): string {
  // A film and its own sound are one to people.
  const names = [...new Set<string>(clipIds.map(clip))]
  return `${names.length > 3 ? `${names.length} Clips` : names.join(', ')} löschen${forceRipple ? ' und die Lücke schließen' : ''}`
}

const rangeLine =
  (what: string) =>
  ({ inTime, outTime, trackIds }: Payload, { track }: Names) =>
    `${moment(inTime)} bis ${moment(outTime)} ${what}${trackIds ? `: ${trackIds.map(track).join(', ')}` : ''}`

/** "Skalierung 100 % → 130 %, 2 s bis 4 s"; of many values the last ones say where it ends. */
function courseWords(clip: TimelineClip | undefined, name: string, keys: readonly Keyframe[]): string {
  const row = clip && propertyOfClip(clip, name)
  const [first, last] = [keys[0], keys.at(-1)]
  // Without a row or without keys there is no course to tell. An empty list of keys means that the
  // movement is gone, which reads as the label followed by „ohne“.
  if (!row || !first || !last) return `${row?.label ?? name}${first ? '' : ' ohne'}`
  const values = keys.map(({ value }) => shownValue({ row, value }))
  // Compares the shown words, so neighbours that look the same after rounding merge too: 100 %,
  // 100 %, 130 % becomes 100 % → 130 %.
  const steps = values.filter((value, at) => value !== values[at - 1])
  // Five steps or more are shortened to the first and the last two: 0, 10, 20, 30, 40 reads 0 → …
  // → 30 → 40.
  const course = steps.length > 4 ? [steps[0], '…', ...steps.slice(-2)] : steps
  // Keys count from the start of their clip. In a clip that starts at 4 s, keys at 1 and 3 read 5
  // s to 7 s.
  const [from, to] = [first, last].map(({ time }) => moment(clip.start + time))
  return `${row.label} ${course.join(' → ')}, ${from} bis ${to}`
}

/** "Effekt „Weichzeichner“ auf „Meer“: Radius 20": what is other of it now. */
function effectLine({ clipId, effectInstance, paramName, keyframe, ...use }: Payload, names: Names) {
  // An added effect arrives as a whole instance, while the other actions carry the instanceId
  // directly in the payload. Both lead to the same search in the clip before and after.
  const { instanceId } = effectInstance ?? use
  const [was, now] = [names.saved(clipId), names.made(clipId)].map((one) =>
    one?.effectInstances?.find((effect) => effect.instanceId === instanceId),
  )
  const effect = now ?? was
  if (!effect) return undefined
  const place = `Effekt „${effect.name}“ auf ${names.clip(clipId)}`
  if (!now) return `${place} entfernen`
  // A new effect is measured against a fresh instance with default values, an existing one against
  // what it was. An effect added without settings of its own is thus told by name alone.
  const usual = (was ?? createEffectInstance(effect.effectId))?.params
  // The value beneath goes with a first keyframe.
  const isOther = (value: unknown, name: string) =>
    !valuesEqual(value, usual?.[name]) && !now.keyframes?.[name]?.length
  // A keyframe tells only its own parameter, even if others differ as well.
  const set: Payload = keyframe ? { [paramName]: keyframe.value } : filterValues(now.params, isOther)
  const rows = definitionOfUse(effect)?.parameters.filter(({ name }) => name in set) ?? []
  const values = rows.map((row) => {
    const value = set[row.name]
    const choice = 'options' in row && row.options.find((one) => one.value === value)?.label
    const shown =
      typeof value === 'boolean' ? (value ? 'an' : 'aus') : typeof value === 'object' ? '' : number(value)
    return `${row.displayName} ${choice || shown}`.trim()
  })
  if (values.length > 0)
    return `${place}: ${values.join(', ')}${keyframe ? `, nach ${seconds(keyframe.time)}` : ''}`
  // Reached when no value is left to tell. A new effect still deserves its line; an old one speaks
  // only if it was switched on or off, and is silent otherwise.
  if (!was) return place
  return was.enabled === now.enabled ? '' : `${place} ${switched(now.enabled !== false, 'an', 'aus')}`
}

/** What an action says to people; an empty line belongs to the one before it. */
export const LINES: Readonly<Record<string, (payload: Payload, names: Names) => string | undefined>> = {
  SET_PROJECT_NAME: ({ value }) => `Projekt umbenennen in „${value}“`,
  SET_PLAYHEAD_POSITION: ({ value }) => `Abspielkopf auf ${moment(value)} setzen`,
  SET_PROJECT_NOTES: ({ value }) => `Projektnotizen ersetzen durch „${value}“`,
  APPEND_PROJECT_NOTES: ({ text }) => `Projektnotizen ergänzen um „${text}“`,
  ADD_MEDIA: ({ name, id }) => `Medium „${name || id}“ importieren`,
  CREATE_BIN: ({ name }) => `Neuer Ordner „${name}“`,
  MOVE_MEDIA_TO_BIN: ({ mediaId, binId }, { medium, bin }) =>
    `${medium(mediaId)} in den Ordner ${bin(binId)} verschieben`,
  // The intensity is kept as a fraction and told in percent: 0.55 reads 55 %.
  APPLY_LUT: ({ clipId, lutFilename, lutIntensity }, { clip }) =>
    `LUT „${lutFilename}“ auf ${clip(clipId)}: ${number(100 * lutIntensity)} %`,
  UPDATE_CLIP_PROPS: propertyLine,
  UPDATE_CAPTION: propertyLine,
  UPDATE_CLIP_AUDIO: propertyLine,
  SPLIT_ALL_AT_TIME: ({ time }) => `Alle Spuren bei ${moment(time)} teilen`,
  SPLIT_CLIP: ({ clipId, splitTime }, { clip }) => `${clip(clipId)} bei ${moment(splitTime)} teilen`,
  TRIM_CLIP_FULL: ({ clipId, newStart, newDuration }, { clip }) =>
    `${clip(clipId)} zuschneiden: ab ${moment(newStart)}, ${seconds(newDuration)} lang`,
  RIPPLE_TRIM_START: trimLine('vorne'),
  TRIM_CLIP_LEFT: trimLine('vorne'),
  RIPPLE_TRIM_CLIP: trimLine('hinten'),
  TRIM_CLIP: trimLine('hinten'),
  TRIM_AWAY_BEFORE: ({ clipId, time }, { clip }) => `${clip(clipId)} bis ${moment(time)} wegschneiden`,
  TRIM_AWAY_BEHIND: ({ clipId, time }, { clip }) => `${clip(clipId)} ab ${moment(time)} wegschneiden`,
  DELETE_CLIP: deleteLine,
  DELETE_SELECTED_CLIPS: deleteLine,
  FREEZE_FRAME: ({ clipId, freezeTime, duration }, { clip }) =>
    `Standbild aus ${clip(clipId)} bei ${moment(freezeTime)}: ${seconds(duration)} lang`,
  CLOSE_GAP: ({ trackId, time }, { track }) => `Lücke bei ${moment(time)} auf ${track(trackId)} schließen`,
  MOVE_CLIP: moveLine,
  MOVE_CLIP_BETWEEN_TRACKS: moveLine,
  ADD_CLIP_TO_TRACK: ({ clip: added, trackId }, { clip, track }) =>
    `${clip(added?.id)} auf ${track(trackId)} einfügen: ab ${moment(added?.start)}, ${seconds(added?.duration)} lang`,
  REPLACE_CLIP_SOURCE: ({ clipId }, { clip }) => `Anderes Video für ${clip(clipId)}`,
  // Muting wins when both are set. Locking alone gets an empty line, since tracks are locked and
  // released around other changes.
  UPDATE_TRACK: ({ trackId, updates: { locked, muted } }, names) =>
    muted === undefined ? (locked === undefined ? undefined : '') : muteLine({ trackId, on: muted }, names),
  ADD_TRACK: ({ track }) => `Neue Spur „${track?.name}“`,
  ADD_TRANSITION: transitionLine,
  ADD_TRANSITION_TO_CLIP: () => '',
  // The size is looked at first, so a payload with size and frame rate tells only the size. A
  // background blur is silent.
  SET_CANVAS_SETTINGS: ({ width, height, fps, backgroundBlur }) => {
    if (width && height) return `Bildformat: ${upright(width, height)}, ${width} × ${height}`
    return backgroundBlur ? '' : fps && `Bildrate: ${number(fps)} fps`
  },
  // They go with the film's new format, or with a picture's new place.
  SET_GUIDES: () => '',
  SET_KEYFRAMES: () => '',
  UPDATE_CLIP_SPEED: ({ clipId, speed }, { clip }) =>
    speed?.mode === 'standard' ? `Tempo von ${clip(clipId)}: ${number(speed.rate)}-fach` : undefined,
  ADD_EFFECT_INSTANCE: effectLine,
  REMOVE_EFFECT_INSTANCE: effectLine,
  ADD_EFFECT_KEYFRAME: effectLine,
  UPDATE_EFFECT_INSTANCE: effectLine,
  UPDATE_CLIP_ANIMATION: ({ clipId, animation }, { clip }) =>
    `Animation von ${clip(clipId)}: ${animationWords(animation)}`,
  // Compares each property's keys with those from before and tells only the ones that differ. Null
  // keyframes, or none that differ, read „keine“.
  UPDATE_CLIP_KEYFRAMES: ({ clipId, keyframes }, { clip, saved }) => {
    const known = saved(clipId)
    const moved = Object.entries((keyframes ?? {}) as KeyframeMap)
      .filter(([name, keys]) => !valuesEqual(keys, known?.keyframes?.[name]))
      .map(([name, keys]) => courseWords(known, name, keys))
    return `Bewegung von ${clip(clipId)}: ${moved.join('; ') || 'keine'}`
  },
  ADD_MARKER: ({ time, label }) => `Marker${label && ` „${label}“`} bei ${moment(time)}`,
  // Time and notes are compared with undefined, so a move to 0 s and an emptied note are still
  // told. Several changes are joined by „und“, as in „auf 7 s verschieben und umbenennen in
  // „Kuss““.
  UPDATE_MARKER: ({ updates: { time, label, color, notes } }) => {
    const moved = time !== undefined && `auf ${moment(time)} verschieben`
    const named = label && `umbenennen in „${label}“`
    const others = [color && 'umfärben', notes !== undefined && `mit Notiz „${notes}“ versehen`]
    return `Marker ${[moved, named, ...others].filter(Boolean).join(' und ') || 'ändern'}`
  },
  EXTRACT_RANGE: rangeLine('herausschneiden'),
  LIFT_RANGE: rangeLine('leeren'),
  // The loudness comes first; the peak limit is told only where no loudness is given.
  SET_LOUDNESS_TARGET: ({ targetLUFS, truePeakLimit }) =>
    targetLUFS === undefined
      ? `Spitzen des Films: höchstens ${number(truePeakLimit)} dB`
      : `Lautheit des Films: ${number(targetLUFS)} LUFS`,
  // The amount is kept as a negative gain, so the sign is turned: -12 reads 12 dB leiser. The
  // dialogue may be one track or a list, which flat() makes alike.
  APPLY_AUDIO_DUCKING: ({ dialogTrackId, musicTrackId, params }, { track }) =>
    `${track(musicTrackId)} wird ${number(-params?.duckAmount)} dB leiser, solange ${[dialogTrackId].flat().map(track).join(' oder ')} zu hören ist`,
  SET_TRACK_VOLUME: ({ trackId, volume }, { track }) =>
    `Lautstärke von ${track(trackId)}: ${number(volume)} %`,
  TOGGLE_MUTE: muteLine,
  TOGGLE_SOLO: ({ trackId, on }, { track }) => `Solo von ${track(trackId)} ${switched(on, 'an', 'aus')}`,
  // An empty list means the text no longer changes and reads „Fester Text“. Otherwise the first
  // and the last are quoted, and a lone text stands at both ends.
  SET_SOURCE_TEXTS: ({ clipId, texts: [first, ...others] = [] }, { clip }) =>
    `${first ? 'Wechselnder' : 'Fester'} Text von ${clip(clipId)}${first ? `: „${first.value}“ bis „${(others.at(-1) ?? first).value}“` : ''}`,
  SET_SOURCE_IN: () => '',
  SET_SOURCE_OUT: () => '',
  INSERT_FROM_SOURCE: ({ mediaId, targetTime }, { medium }) =>
    `${medium(mediaId)} bei ${moment(targetTime)} einfügen`,
  OVERWRITE_FROM_SOURCE: ({ mediaId, targetTime }, { medium }) =>
    `${medium(mediaId)} bei ${moment(targetTime)} über das Vorhandene legen`,
  SET_ESSENTIAL_SOUND_TYPE: ({ clipId, soundType }, { clip }) =>
    `Clip-Typ von ${clip(clipId)}: ${AUDIO_ROLES.find(({ value }) => value === soundType)?.label ?? soundType}`,
  ADD_TO_EXPORT_QUEUE: ({ label }) => `Export „${label}“ vormerken`,
}

import { isRecord } from '@/common/basics'
import { clipProperty, clipPropertyLabel, type EditorState } from '@/common/project'
import type { EditorAction } from '../reducer/table'

// biome-ignore lint/suspicious/noExplicitAny: texts take from a payload whatever is there
type Payload = any

const time = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? `${value.toFixed(2)}s` : '?'

const LINES: Record<string, (payload: Payload, raw: unknown) => string> = {
  SET_PROJECT_NAME: (_, name) => `Projekt umbenennen in „${name}“`,
  ADD_MEDIA: ({ name, id }) => `Medium „${name || id}“ importieren`,
  ADD_CLIP_TO_TRACK: ({ clip, trackId }) =>
    `Clip „${clip?.title || clip?.id}“ auf Spur ${trackId} bei ${time(clip?.start)} einfügen`,
  UPDATE_CLIP_PROPS: ({ clipId, property, value }) => {
    const unit = clipProperty(property)?.unit
    const shown = unit ? `${value}${unit === '°' ? '' : ' '}${unit}` : JSON.stringify(value)
    return `${clipPropertyLabel(property)} von Clip ${clipId} auf ${shown} setzen`
  },
  SPLIT_CLIP: ({ clipId, splitTime }) => `Clip ${clipId} bei ${time(splitTime)} teilen`,
  TRIM_CLIP_FULL: ({ clipId, newStart, newDuration }) =>
    `Clip ${clipId} trimmen — Start ${time(newStart)}, Dauer ${time(newDuration)}`,
  DELETE_CLIP: ({ clipId, forceRipple }) =>
    `Clip ${clipId} löschen${forceRipple ? ' und Lücke schließen' : ''}`,
  ADD_EFFECT_TO_CLIP: ({ clipId, effect }) =>
    `Effekt „${effect?.name || effect?.type}“ auf Clip ${clipId} legen`,
  ADD_TRACK: ({ track, position }) => `Spur „${track?.name}“ an Position ${position} anlegen`,
  ADD_TRANSITION: ({ transition, clipAId, clipBId }) =>
    `Übergang ${transition?.type} (${time(transition?.duration)}) zwischen ${clipAId || '–'} und ${clipBId || '–'}`,
  ADD_TRANSITION_TO_CLIP: ({ transition, clipId }) =>
    `Übergang ${transition?.type} für die Vorschau auf Clip ${clipId}`,
  SET_PLAYHEAD_POSITION: (_, at) => `Abspielkopf auf ${time(at)} setzen`,
}

const recordOf = (payload: unknown): Payload => (isRecord(payload) ? payload : {})

/** One German line that says what a change does. */
export function describeAction(action: Pick<EditorAction, 'type'> & { payload?: unknown }): string {
  if (!action?.type) return 'unbekannte Aktion'
  const line = Object.hasOwn(LINES, action.type) ? LINES[action.type] : undefined
  return line?.(recordOf(action.payload), action.payload) ?? action.type
}

/** The lines of a list of changes: clips and tracks by their names, repeated lines once with their number. */
export function describeChanges(actions: readonly EditorAction[], state?: EditorState): string[] {
  const titles = new Map<string, string>()
  for (const { clips } of state?.tracks ?? [])
    for (const { id, title, name } of clips) if (title || name) titles.set(id, (title || name)!)
  const tracks = new Map<string, string>(state?.tracks.map(({ id, name }) => [id, name]))
  const runs: { line: string; count: number }[] = []
  for (const action of actions) {
    const { clipId, trackId } = recordOf(action.payload)
    const [title, track] = [titles.get(clipId), tracks.get(trackId)]
    let line = describeAction(action)
    if (title) line = line.replace(`Clip ${clipId}`, () => `Clip „${title}“`)
    if (track) line = line.replace(`Spur ${trackId}`, () => `Spur „${track}“`)
    const last = runs.at(-1)
    if (last?.line === line) last.count++
    else runs.push({ line, count: 1 })
  }
  return runs.map(({ line, count }) => (count > 1 ? `${line} (${count}×)` : line))
}

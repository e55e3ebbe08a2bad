import { attempt } from '@/common/basics'
import type { EditorState } from '@/common/project'
import { definitionOf, type EditorAction } from '../reducer/table'
import { FURTHER_LABELS } from './furtherLabels'
import { actionTypeWords, clipTitle, composeHistoryLabel, trackName } from './names'
import { propertyChangeLabel } from './properties'

export const INITIAL_HISTORY_LABEL = 'Projekt geöffnet'

/** Actions that change one property of a clip; the step is named after it. */
const HISTORY_PROPERTY_ACTIONS: Readonly<Record<string, string>> = {
  SET_CLIP_VOLUME: 'volume',
  SET_CLIP_OPACITY: 'opacity',
  SET_CLIP_SPEED: 'speed',
  SET_CLIP_ROTATION: 'rotation',
  SET_CLIP_SCALE: 'scale',
}

/** Labels look at the few fields that many payloads share. */
type Loose = Record<string, never> | undefined

/** The name of a step in the history. Never fails: what can't be named falls back to the action's words. */
export function historyActionLabel(
  action: Partial<EditorAction> | null | undefined,
  after?: EditorState,
  before?: EditorState,
): string {
  if (!action?.type) return 'Änderung'
  const { type } = action
  const payload = action.payload as Loose
  const label = definitionOf(type)?.label
  if (typeof label === 'function') {
    // A payload that a label can't read still gets a name below.
    const built = attempt(() => label(payload, after, before))
    if (built) return built
  }
  const target = clipTitle(payload?.clipId, after, before) ?? trackName(payload?.trackId, after, before)
  const property = HISTORY_PROPERTY_ACTIONS[type]
  const change = property && propertyChangeLabel(property, payload?.value ?? payload?.[property])
  if (change && change.value !== undefined)
    return composeHistoryLabel(change.label, { targets: target, value: change.value })
  const base = typeof label === 'string' ? label : (FURTHER_LABELS[type] ?? actionTypeWords(type))
  return composeHistoryLabel(base, { targets: target })
}

/** What an action says of the thing that it changes. */
const NAMES_THING = /^(id|property|key|index)$|(Id|Index)$/

/** Actions with the same key in quick succession make one step; none for an action that stands alone. */
export function historyCoalesceKey(action: EditorAction): string | undefined {
  const { type } = action
  const payload = action.payload as Loose
  const definition = definitionOf(type)
  if (definition?.mergeKey) return definition.mergeKey(payload)
  if (definition?.undo !== 'merge') return undefined
  const named = Object.entries(payload ?? {}).filter(([name]) => NAMES_THING.test(name))
  return [type, ...named].join('|')
}

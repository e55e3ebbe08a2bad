import { isNumber, isRecord } from '@/common/basics'
import { isFiniteThroughout } from '@/common/graphics'
import { clipPropertiesOf, type EditorState, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { allClips } from './ops/find'
import { isEndless, sourceLengthOf } from './ops/limits'

/** No film lasts longer than a day; beyond it somebody has mistaken their unit. */
export const LONGEST_S = 86_400

const NUMBERS = clipPropertiesOf('place', 'opacity', 'stretch', 'space', 'light', 'sound')

const isText = (value: unknown): value is string => typeof value === 'string'
const isTime = (value: unknown) => isNumber(value) && value >= 0 && value <= LONGEST_S
const isLeftOut = (value: unknown) => value === undefined || value === null
const isListOfRecords = (value: unknown) =>
  isLeftOut(value) || (Array.isArray(value) && value.every(isRecord))

/** What a clip must be for the editor to show it; the first fault as a sentence for the model. */
function faultOfClip(clip: TimelineClip): string | null {
  if (!isRecord(clip) || !isText(clip.id) || !clip.id) return 'a clip must be a record with a text as its id'
  const { id, start, duration, inPoint = 0, title, text, props = {}, keyframes = {} } = clip
  if (!isTime(start) || !isTime(duration) || duration <= 0 || !isTime(inPoint))
    return `clip ${id} would lie at ${start}s for ${duration}s — start is 0 or later, duration more than 0, both in seconds`
  if (![title, text].every((words) => isLeftOut(words) || isText(words)))
    return `title and text of clip ${id} must be texts`
  if (!isRecord(props)) return `props of clip ${id} must be a record, such as {"color": "#ffffff"}`
  const wrong = NUMBERS.find((name) => !isLeftOut(props[name]) && !isNumber(props[name]))
  if (wrong) return `${wrong} of clip ${id} must be a number`
  if (!isRecord(keyframes) || !Object.values(keyframes).every(isListOfRecords))
    return `keyframes of clip ${id} must be a record of lists, such as {"opacity": [{"time": 0, "value": 0}]}`
  if (!isListOfRecords(clip.effects) || !isListOfRecords(clip.effectInstances))
    return `effects of clip ${id} must be a list of records — leave them out and call apply_effect`
  return null
}

/** Seconds that the length of a file may be off. */
const ROUGHLY_S = 0.05

/** A clip that goes on behind the end of what it plays, where there is nothing to see or hear, as none did before. */
function faultOfRange(clip: TimelineClip, old: readonly TimelineClip[], state: EditorState): string | null {
  const length = isEndless(clip) ? 0 : sourceLengthOf(state, clip)
  const end = length ? sourceRangeOf(clip).out : 0
  const { mediaId, compositionId } = clip
  const isAsLong = (one: TimelineClip) =>
    one.mediaId === mediaId && one.compositionId === compositionId && sourceRangeOf(one).out >= end
  if (!length || end <= length + ROUGHLY_S || old.some(isAsLong)) return null
  const what = compositionId ? 'composition' : 'medium'
  return `clip ${clip.id} would play up to ${end}s of a ${what} that is ${length}s long — make it shorter, or begin earlier in the ${what}`
}

/** Why changes would break the timeline; null when they don't. What was wrong before is nobody's fault now. */
export function faultOfChanges(before: EditorState, after: EditorState): string | null {
  if (after.graphicDocument !== before.graphicDocument && !isFiniteThroughout(after.graphicDocument))
    return 'a number is too large for the graphic — places and sizes are pixels of the picture'
  if (after.tracks === before.tracks) return null
  const old = allClips(before.tracks)
  const known = new Set(old)
  const counts = new Map<string, number>()
  const clips = allClips(after.tracks)
  for (const clip of clips) counts.set(clip?.id, (counts.get(clip?.id) ?? 0) + 1)
  for (const clip of clips) {
    if (known.has(clip)) continue
    const fault = faultOfClip(clip) ?? faultOfRange(clip, old, after)
    if (fault) return fault
    if (counts.get(clip.id)! > 1)
      return `clip id ${clip.id} already exists — leave the id out to get a new one`
  }
  return null
}

/*
 * Builds the note that shows the model its drawing beside the request. For a graphic document the
 * calls made so far are listed; for a film the layers are read back from the project. Both ways
 * then search the request for words that look like field names and report those that turn up
 * nowhere among the keys of what was drawn. Empty members are left out, which keeps the text
 * short.
 */
import { filterValues, isRecord, mapValues } from '@/common/basics'
import { allClips } from '@/common/editing'
import { type EditorState, type KeyframeMap, type TimelineClip, textLookWhere } from '@/common/project'
import { textOf } from '@/common/text'
import { executeToolCall } from '../tools/execute'
import { editedProject, type Run } from './run'
import { NUDGE_CANVAS_CHECK } from './texts'

const isEmpty = (value: unknown, withRecords: boolean) =>
  value === null ||
  value === undefined ||
  value === '' ||
  (Array.isArray(value) && value.length === 0) ||
  (withRecords && isRecord(value) && Object.keys(value).length === 0)

/** JSON without members that say nothing. */
const compact = (value: unknown, withRecords = false) =>
  JSON.stringify(value, (key, member) => (key && isEmpty(member, withRecords) ? undefined : member))

/**
 * One set is handed down through the recursion, so names from any depth land together; a key
 * counts whatever its value is.
 */
function keysIn(value: unknown, keys = new Set<string>()): Set<string> {
  if (Array.isArray(value)) for (const entry of value) keysIn(entry, keys)
  else if (isRecord(value))
    for (const [key, member] of Object.entries(value)) {
      keys.add(key)
      keysIn(member, keys)
    }
  return keys
}

/**
 * Finds “strokeWidth” or “posX” but not “stroke” or “StrokeWidth”: small letters must come first
 * and a capital must follow. The lookarounds count umlauts as letters, which \b would not.
 */
const FIELD_WORD = /(?<![\p{L}\p{N}_])[a-z]+[A-Z][A-Za-z]*(?![\p{L}\p{N}_])/gu
/**
 * These names have no capital, so the pattern above misses them; fromClips takes them as set once
 * a clipRect key exists.
 */
const HIDE_WORD = /(?<![\p{L}\p{N}_])hide_(?:below|above|left|right)(?![\p{L}\p{N}_])/gu

const wordsOf = (text: string, pattern: RegExp) => [...new Set(text.match(pattern) ?? [])]

const rounded = (value: unknown, digits: number) =>
  typeof value === 'number' ? Number(value.toFixed(digits)) : value

/**
 * A keyframe at 1.234 s with the value 50.04 becomes [1.23, 50]; properties with an empty list
 * drop out.
 */
const keyframesOf = (map: KeyframeMap | undefined) =>
  mapValues(
    filterValues(map, (list) => list.length > 0),
    (list) => list.map(({ time, value }) => [rounded(time, 2), rounded(value, 1)]),
  )

const SHOWN_PROPS = ['posX', 'posY', 'opacity', 'clipRect', ...textLookWhere(() => true)]

const describeText = (clip: TimelineClip) => ({
  id: clip.id,
  text: textOf(clip),
  ...Object.fromEntries(SHOWN_PROPS.map((name) => [name, clip.props?.[name]])),
  keyframes: keyframesOf(clip.keyframes),
  text_over_time: clip.sourceTextKeyframes?.map(({ time, value }) => [rounded(time, 2), value]),
  presets: clip.animation ?? {},
})

/** In a graphic the calls themselves say best what was drawn. */
function fromCalls({ done, instruction }: Run): string {
  const lines = done.map(({ name, input }, index) => `${index + 1}. ${name} ${compact(input)}`)
  const known = keysIn(done.map(({ input }) => input))
  const missing = wordsOf(instruction, FIELD_WORD).filter((word) => !known.has(word))
  const rest = `\n\nNamed in the request but sent in NO call: ${missing.join(', ')} — add them where the request gives them.`
  return lines.join('\n') + (missing.length > 0 ? rest : '')
}

async function fromClips(run: Run, state: EditorState): Promise<string> {
  const { result } = await executeToolCall(
    { id: 'check_g', name: 'list_graphic', input: {} },
    { project: editedProject(run), check: run.check },
  )
  const clips = allClips(state.tracks)
  const shapes = clips.filter(({ type }) => type === 'shape')
  const texts = clips.filter(({ type }) => type === 'text').map(describeText)
  const shapeKeyframes = Object.fromEntries(shapes.map(({ id, keyframes }) => [id, keyframesOf(keyframes)]))
  const known = keysIn([result, clips])
  const isSet = (word: string) =>
    known.has(word) ||
    (word.startsWith('hide_') && known.has('clipRect')) ||
    (word.startsWith('stroke') && known.has('stroke'))
  const missing = [...wordsOf(run.instruction, FIELD_WORD), ...wordsOf(run.instruction, HIDE_WORD)].filter(
    (word) => !isSet(word),
  )
  const rest = `\n\nNamed in the request but set on NO layer: ${missing.join(', ')} — set each on the layer the request gives it to.`
  // Without a shapes member the whole result is shown, so a refusal of the listing reaches the
  // model as well.
  const drawn = compact({ shapes: result.shapes ?? result, shapeKeyframes, texts }, true)
  return drawn + (missing.length > 0 ? rest : '')
}

/** Lays what was drawn beside the request, for the model to compare. */
export async function canvasCheck(run: Run): Promise<string> {
  // Being async, it turns a throw from either way into a rejection, which the catch below replaces
  // by a line of text, so the run goes on.
  const read = async () => {
    const state = editedProject(run).state()
    return state.graphicDocument ? fromCalls(run) : fromClips(run, state)
  }
  const canvas = await read().catch(() => '(could not read the canvas)')
  return `${NUDGE_CANVAS_CHECK}\n\nOn the canvas now:\n${canvas}\n\nThe request:\n${run.instruction}`
}

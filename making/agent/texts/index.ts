/*
 * Turns one request to animate a title into editor actions, together with messages and a summary.
 * buildTextClipAnimation refuses captions and clips that are no text, sorts the keyframe entries
 * by what they mean, and then works in a fixed order: hiding lines, presets, keyframes, texts over
 * time, count. The parts add to one shared TextAnimation, so a part that is refused leaves the
 * edits of the others in place. Nothing is applied here; the actions are returned.
 */
import { isNumber, isRecord, listIn, messageOf, recordIn } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { ClipAnimation, TimelineClip } from '@/common/project'
import { stepsWithin, wordSteps } from '../graphics/addText'
import { faultOfStart, inOwnTime } from '../moves/course'
import { captionStands, howItMoves, isText, listed } from '../tools/input'
import { COUNT_EASINGS, countSteps } from './count'
import { clipRectOf, HIDE_NAMES } from './hide'
import { countKeyframes, textKeyframes } from './keyframes'
import { PRESET_IDS, type PresetKind, resolveTextPreset } from './presets'

export { COUNT_EASINGS }

type Fields = Readonly<Record<string, unknown>>

interface TextAnimation {
  actions: EditorAction[]
  /** Refusals, or warnings when something was done. */
  errors: string[]
  summary: Record<string, unknown>
}

const WORD_PROPERTIES = new Set(['text', 'text_over_time', 'words', 'content'])
const isHideName = (name: unknown) => HIDE_NAMES.some((known) => known === name)

/** Keyframe entries that mean something else: lines that hide, and words. */
function sorted(entries: readonly unknown[]) {
  const fields = entries.map((entry): Fields => recordIn(entry))
  // {property: 'hide_below', value: 540} becomes {hide_below: 540}, the form in which clipRectOf
  // reads it. Other entries pass as they are, so a hide_below written straight into one counts as
  // well.
  const hiding = fields.map((entry) =>
    isHideName(entry.property) ? { [String(entry.property)]: entry.value ?? entry.to ?? entry.from } : entry,
  )
  const rest = fields.filter(({ property }) => !isHideName(property))
  const words = rest
    .filter(({ property }) => WORD_PROPERTIES.has(String(property)))
    .flatMap((entry) => {
      // A list of steps wins over a single text, and flatMap lays its items into one row with
      // those of other entries. Without either, the entry adds nothing.
      const list = [entry.values, entry.steps, entry.text_over_time, entry.keyframes].find(Array.isArray)
      const text = [entry.value, entry.to].find(isText)
      return list ?? (text === undefined ? [] : [{ at: entry.time ?? entry.start ?? 0, text }])
    })
  return { hiding, words, moves: rest.filter(({ property }) => !WORD_PROPERTIES.has(String(property))) }
}

/** So long the number at which a count ends has to stand. */
const READ_S = 0.2

/**
 * Matched against the whole word, so a preset whose name only begins with 'aus' isn't taken for a
 * refusal.
 */
const NO_PRESET = /^(?:none|off|false|keine?|ohne|aus)$/i

function presetsOf(clip: TimelineClip, request: Fields, { errors, summary }: TextAnimation) {
  // A copy, so the clip keeps its animation until the action is applied.
  const animation: ClipAnimation = { ...clip.animation }
  let isChanged = false
  for (const kind of ['in', 'out', 'loop'] as const satisfies PresetKind[]) {
    const given = request[kind]
    if (given === undefined || given === null) continue
    const field: Fields = isRecord(given) ? given : { preset: given }
    if (NO_PRESET.test(String(field.preset))) {
      // Without a preset to end, the movement may come from keyframes, which a none doesn't touch.
      // The message says so; the null is written all the same.
      const moving = Object.keys(countKeyframes(clip.keyframes ?? {}))
      if (!(clip.animation?.[kind] ?? clip.animation?.combo) && moving.length > 0)
        errors.push(
          `${kind}: it had none, and still moves by its keyframes of ${listed(moving)} — update_clip_prop with a value such as {"from": 100, "to": 100} ends them`,
        )
      animation[kind] = null
      summary[kind] = 'none'
      isChanged = true
      continue
    }
    const presetId = resolveTextPreset(kind, field.preset)
    if (!presetId) {
      errors.push(`${kind}: unknown preset "${field.preset}". Use one of: ${PRESET_IDS[kind].join(', ')}.`)
      continue
    }
    // seconds goes before duration, and a length that is zero, negative or no number falls to the
    // default.
    const length = [field.seconds, field.duration].find((one) => isNumber(one) && one > 0)
    const wanted = Number(length ?? (kind === 'loop' ? 1 : 0.5))
    // Longer ones would leave no time in which the text is there.
    const seconds = kind === 'loop' ? wanted : Math.min(wanted, clip.duration / 2)
    // A way in of 4 s on a clip of 5 s is cut to 2.5 s. Loops keep the length asked for.
    if (seconds < wanted) errors.push(`${kind}: shortened to ${seconds}s, half of what the text lasts`)
    animation[kind] = {
      presetId,
      durationMs: Math.round(seconds * 1000),
      ...(isNumber(field.delay) && field.delay !== 0 && { delayMs: Math.round(field.delay * 1000) }),
    }
    summary[kind] = presetId
    isChanged = true
  }
  // A way in and out at once would go on in place of single ones.
  if ('in' in summary || 'out' in summary) delete animation.combo
  return isChanged ? animation : null
}

/** What a title says from its first picture on: where words come later, its own text, or nothing before it types. */
function fromStart({ props }: TimelineClip, steps: readonly { at: number; text: string }[]) {
  const texts = steps.map(({ at, text }) => ({ time: at, value: text }))
  const [first, last] = [texts[0], texts.at(-1)]
  if (!first || !last) return []
  // Texts that grow, such as H, Ha, Hallo, count as typing, and before them the title is empty.
  // Others, such as Berlin at 2 s and then Rom, leave the clip's own text standing until 2 s. One
  // step alone doesn't type, as first and last are the same object.
  const types = first !== last && last.value.startsWith(first.value)
  if (first.time > 0) texts.unshift({ time: 0, value: types ? '' : String(props?.text ?? '') })
  // An empty first text would stand for the clip's own.
  return texts.with(0, { time: texts[0]!.time, value: texts[0]!.value || ' ' })
}

/** Turns a wish into the edits of one text clip; each part stands by itself. */
export function buildTextClipAnimation(
  clip: TimelineClip | null | undefined,
  request: Fields,
  canvas = { width: 1920, height: 1080 },
): TextAnimation {
  // The names below point into made, so what presetsOf and the others add is in the returned
  // object too.
  const made: TextAnimation = { actions: [], errors: [], summary: {} }
  const { actions, errors, summary } = made
  if (clip?.type !== 'text') {
    const help = clip && clip.type !== 'shape' ? howItMoves(clip) : 'use animate_shape for shapes'
    errors.push(`clip ${request.clipId ?? request.id} is not a text clip — ${help}`)
    return made
  }
  // The type check above lets captions through, so they are refused here, before an action is
  // made.
  if (clip.captionData) {
    errors.push(captionStands(clip.id))
    return made
  }
  const clipId = clip.id
  const { hiding, words, moves } = sorted(inOwnTime(clip.start, request.keyframes))

  const clipRect = clipRectOf([request, ...hiding], canvas)
  if (clipRect) {
    actions.push({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, property: 'clipRect', value: clipRect } })
    summary.clipRect = clipRect
  }
  const animation = presetsOf(clip, request, made)
  if (animation) actions.push({ type: 'UPDATE_CLIP_ANIMATION', payload: { clipId, animation } })

  // moves no longer holds hiding lines and words, which textKeyframes would refuse as unknown
  // properties.
  const keyframes = textKeyframes(clip, moves, errors)
  if (keyframes) {
    actions.push({ type: 'UPDATE_CLIP_KEYFRAMES', payload: { clipId, keyframes } })
    summary.keyframes = countKeyframes(keyframes)
  }
  // What typed or counted before is replaced as a whole.
  const say = (texts: { time: number; value: string }[]) => {
    if (texts.length > 0) actions.push({ type: 'SET_SOURCE_TEXTS', payload: { clipId, texts } })
  }
  const texts = [...listIn(request.text_over_time), ...words]
  if (texts.length > 0) {
    const given = wordSteps(texts)
    const steps = stepsWithin(given, clip.duration, errors)
    say(fromStart(clip, steps))
    if (steps.length > 0) summary.text_over_time = steps.length
    else if (given.length === 0) errors.push('text_over_time: give [{at: seconds, text: "…"}, …].')
  }
  // A count that can't be read throws, and the catch makes a message of it, so the actions
  // gathered above are still returned.
  if (isRecord(request.count))
    try {
      const count = countSteps(request.count)
      const late = faultOfStart(count.steps[0]!.time, clip.duration)
      if (late) throw new Error(`count: ${late}`)
      say(count.steps)
      summary.count = count.summary
      const { time, value } = count.steps.at(-1)!
      // A count from 0 s to 3 s in a clip of 3 s is made but told of, as 3 + 0.2 is more than 3; a
      // clip of 4 s is long enough.
      if (time + READ_S > clip.duration)
        errors.push(
          `count: nobody can read ${value}, since the text ends after ${clip.duration}s — give count a shorter duration, or the text a longer one`,
        )
    } catch (error) {
      errors.push(messageOf(error))
    }
  if (actions.length === 0 && errors.length === 0)
    errors.push('Nothing to animate: give in, out, loop, keyframes, text_over_time or count.')
  return made
}

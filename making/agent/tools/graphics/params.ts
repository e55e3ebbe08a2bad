import { isNumber, isRecord, mapValues } from '@/common/basics'
import { LONGEST_S } from '@/common/editing'
import { fpsToRational, normalizeMotionBlur } from '@/common/graphics'
import { secondsToTicks } from '@/common/time'
import { clipColor } from '../../shapes/color'
import { numberFrom, percentFrom, switchFrom } from '../fields'
import { isText, refuse } from '../input'

const TIMES: ReadonlySet<string> = new Set(
  't delta deltaTicks duration inPoint outPoint startTime'.split(' '),
)
const COLOR = /(?:^|\/)(?:\w*color|background)$/i
const WORDS = /(?:^|\/)content$/

/** Values that are percent; effects have numbers of their own by these names. */
const PERCENT = /^(?!effects\/).*\/(opacity|scale)$/
const MOST_PERCENT = { opacity: 100, scale: 500 }
/** Nobody lets a layer last a twentieth: that is a factor. */
const MOST_STRETCH = 500

/** Models also write 0.5 for half, one number for both sides, and a place as {x, y}. */
function asProperty(path: string, given: unknown, notes: string[]): unknown {
  const name = PERCENT.exec(path)?.[1] as keyof typeof MOST_PERCENT | undefined
  const value = isRecord(given) && isNumber(given.x) && isNumber(given.y) ? [given.x, given.y] : given
  if (!name) return value
  const percent = (part: unknown) => (isNumber(part) ? percentFrom(part, MOST_PERCENT[name]) : part)
  const read = Array.isArray(value) ? value.map(percent) : percent(value)
  if (String(read) !== String(value)) notes.push(`${path} ${value} was read as ${read} percent`)
  return name === 'scale' && isNumber(read) ? [read, read] : read
}

/** Settings of a composition that models write shorter than it keeps them. */
const SHORT: Readonly<Record<string, (value: unknown) => unknown>> = {
  fps: (value) => (numberFrom(value) === null ? value : fpsToRational(numberFrom(value))),
  motionBlur: (value) =>
    normalizeMotionBlur(
      isRecord(value) ? { enabled: true, ...value } : { enabled: switchFrom(value) === true },
    ),
}

/** The outline of a mask whose corners have no handles. */
function withHandles(path: Record<string, unknown>): Record<string, unknown> {
  if (!Array.isArray(path.vertices) || path.type) return path
  const none = path.vertices.map(() => [0, 0])
  return { closed: true, inTangents: none, outTangents: none, ...path }
}

/** Colours are no words, and what is too short for a picture is told in seconds. */
function asCommand(name: string, value: unknown, notes: string[]): unknown {
  if (isText(value) && COLOR.test(name))
    return (
      clipColor(value) ?? refuse(`${name} must be a colour such as #ff8800, got ${JSON.stringify(value)}`)
    )
  if (isNumber(value) && WORDS.test(name)) return String(value)
  if (isRecord(value)) return mapValues(withHandles(value), (entry, field) => asCommand(field, entry, notes))
  if (name === 'stretch' && isNumber(value) && Math.abs(value) <= MOST_STRETCH / 100) {
    notes.push(`${name} ${value} was read as ${100 * value} percent`)
    return 100 * value
  }
  if (!TIMES.has(name) || !isNumber(value) || value === 0 || Math.abs(value) > LONGEST_S) return value
  notes.push(`${name} ${value} was read as seconds`)
  return secondsToTicks(value)
}

/** Numbers and switches that were sent as text. */
function inNumbers(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inNumbers)
  if (isRecord(value)) return mapValues(value, (entry) => inNumbers(entry))
  if (value === 'true' || value === 'false') return value === 'true'
  return isText(value) ? (numberFrom(value) ?? value) : value
}

interface Reading {
  params: Record<string, unknown>
  notes: string[]
}

function readAs(id: string, given: Record<string, unknown>): Reading {
  const notes: string[] = []
  const read = ([name, value]: [string, unknown]) => {
    const short = id.startsWith('comp.') ? SHORT[name] : undefined
    if (short) return [name, short(value)]
    if (id === 'layer.new.text' && name === 'text' && isText(value)) return [name, { content: value }]
    if (id !== 'prop.set' || name !== 'value') return [name, asCommand(name, value, notes)]
    const path = String(given.path)
    return [name, asProperty(path, asCommand(path, value, notes), notes)]
  }
  return { params: Object.fromEntries(Object.entries(given).map(read)), notes }
}

/** What a model may mean by its parameters, the likeliest first. */
export function readingsOf(id: string, given: Record<string, unknown>): Reading[] {
  const { params, notes } = readAs(id, given)
  const { layerId, layerIds } = params
  const numbers = inNumbers(given) as Record<string, unknown>
  const readings = [{ params, notes }]
  // Some commands take several layers, others one.
  if (Array.isArray(layerIds) && layerIds.length === 1)
    readings.push({ params: { ...params, layerId: layerIds[0] }, notes })
  else if (layerId && !layerIds) readings.push({ params: { ...params, layerIds: [layerId] }, notes })
  return [...readings, readAs(id, numbers)]
}

import { useEffect, useSyncExternalStore } from 'react'
import { clamp, isNumber } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import { createListeners } from '@/common/store'
import { noteExpressionError } from './errors'
import { evaluateFormula } from './formulas'
import { type LoopInput, loopIn, loopOut } from './loops'
import { type HostFunctions, Sandbox } from './sandbox'
import type { ExpressionContext, ExpressionLayer, ExpressionParams } from './types'

let sandbox: Sandbox | null = null
let loading: Promise<void> | null = null
const ready = createListeners()

/** Loads what runs custom code. Until then such code adds nothing, so frames that count wait for it. */
export function loadExpressions(): Promise<void> {
  loading ??= Sandbox.create().then(
    (created) => {
      sandbox = created
      ready.tell()
    },
    (error) => {
      loading = null
      throw error
    },
  )
  return loading
}

export function useExpressions(isUsed = true): boolean {
  useEffect(() => {
    if (isUsed) void loadExpressions()
  }, [isUsed])
  return useSyncExternalStore(ready.subscribe, () => sandbox !== null)
}

type Source = ExpressionContext['compositedImageData']

/** Mean colour around a point, each part 0 to 1. */
function sampleImage(image: Source, [point, radius]: [number[] | null, number[]]): number[] {
  if (!image) return [0, 0, 0, 1]
  const { width, height, data } = image
  const range = (middle: number, reach: number, size: number): [number, number] => {
    const half = Math.max(0.5, reach || 0)
    return [Math.max(0, Math.floor(middle - half)), Math.min(size - 1, Math.ceil(middle + half))]
  }
  const [left, right] = range(point?.[0] ?? width / 2, radius[0] ?? 0, width)
  const [top, bottom] = range(point?.[1] ?? height / 2, radius[1] ?? 0, height)
  const sum = [0, 0, 0, 0]
  for (let y = top; y <= bottom; y++)
    for (let x = left; x <= right; x++)
      for (let channel = 0; channel < 4; channel++) sum[channel]! += data[(y * width + x) * 4 + channel]!
  const count = (right - left + 1) * (bottom - top + 1)
  return count > 0 ? sum.map((value) => value / count / 255) : [0, 0, 0, 1]
}

interface Call extends Omit<LoopInput, 'value'> {
  /** The property's own value; a text for titles. */
  value: number | string
}

/** Other clips are read at the same moment of the film, which lies elsewhere in their own time. */
function valueOfLayer(
  context: ExpressionContext | undefined,
  layer: ExpressionLayer | undefined,
  property: string,
  time: number,
) {
  const shift = (context?.thisLayer?.start ?? 0) - (layer?.start ?? context?.thisLayer?.start ?? 0)
  const fixed = Number(layer?.props?.[property] ?? 0)
  // Before and behind it, a clip is as at its edge.
  const at = clamp(time + shift, 0, layer?.duration ?? Number.POSITIVE_INFINITY)
  return Number(keyframeValueAt(layer?.keyframes, property, at, fixed)) || 0
}

function hostOf({ params, time, value: given, duration, context }: Call): HostFunctions {
  const value = Number(given) || 0
  const { __customCode, ...others } = params
  const parts: Record<string, () => unknown> = {
    layer: () => context?.thisLayer ?? {},
    comp: () => ({
      ...context?.comp,
      layers: context?.comp?.layers ?? [],
      markers: context?.comp?.markers ?? [],
      frameDuration: context?.fps ? 1 / context.fps : context?.comp?.frameDuration,
    }),
    compositions: () => context?.allCompositions ?? [],
    params: () => others,
    sound: () => ({
      audioLevels: context?.audioLevels ?? [0, 0],
      frequencyData: context?.frequencyData && [...context.frequencyData],
    }),
  }
  return {
    part: (name) => JSON.stringify(parts[name]!()),
    valueAt: (place, property, at) =>
      (place === -1
        ? context?.valueAtTime?.(String(property), Number(at))
        : valueOfLayer(context, context?.comp?.layers?.[Number(place)], String(property), Number(at))) ?? 0,
    loop: (name, loopType, numKeyframes) =>
      (name === 'loopOut' ? loopOut : loopIn)({
        params: { loopType, numKeyframes },
        time,
        value,
        duration,
        context,
      }),
    sampleImage: (request) =>
      JSON.stringify(sampleImage(context?.compositedImageData, JSON.parse(String(request)))),
  }
}

/** What the interpreter says, and what it says to people. A bracket may also be the one that closes all code. */
const MESSAGES: readonly [RegExp, string][] = [
  [/^interrupted$/, 'Die Expression rechnet zu lange'],
  [/^(.+) is not defined$/, '„$1“ ist unbekannt'],
  [/^cannot read property '(.+)' of .+$/, '„$1“ gibt es hier nicht'],
  [/^not a function$/, 'Eine dieser Funktionen gibt es nicht'],
  [/^unexpected token in expression: '\)'$/, 'Es fehlt etwas, oder eine Klammer ist zu viel'],
  [/^unexpected token in expression: '(.+)'$/, 'Bei „$1“ stimmt etwas nicht'],
  [/^expecting '(.+)'$/, 'Es fehlt „$1“'],
  [/^unexpected end of string$/, 'Es fehlt ein Anführungszeichen'],
  [/^unexpected character$/, 'Ein Zeichen gehört nicht in eine Expression'],
]

function messageOf(error: unknown) {
  const text = String((error as { message?: unknown } | null)?.message ?? error)
  const known = MESSAGES.find(([pattern]) => pattern.test(text))
  return known ? text.replace(...known) : text
}

const run = (runner: Sandbox, code: string, call: Call): unknown => {
  const { time, value, duration, context } = call
  return runner.run(code, { time, value, duration, property: context?.thisProperty ?? '' }, hostOf(call))
}

function faultOf(code: string, use: (runner: Sandbox) => unknown): string | null {
  if (!code.trim() || !sandbox) return null
  try {
    use(sandbox)
    return null
  } catch (error) {
    return messageOf(error)
  }
}

/** What is wrong with the form of custom code; null for sound code, and until that can be told. */
export const checkCustomCode = (code: string) => faultOf(code, (runner) => runner.check(code))

/** What goes wrong when custom code runs; null for code that answers, and until that can be told. */
export const tryCustomCode = (code: string, call: Call) => faultOf(code, (runner) => run(runner, code, call))

/** The value of custom code, or null where it fails; the failure is kept for whoever shows the clip. */
export function runCustomCode(code: string, call: Call): unknown {
  const { thisLayer, thisProperty } = call.context ?? {}
  const note = (message: string | null) => {
    if (thisLayer?.id && thisProperty) noteExpressionError(thisLayer.id, thisProperty, message)
  }
  if (!code.trim()) return null
  if (!sandbox) {
    void loadExpressions()
    return null
  }
  try {
    const result = run(sandbox, code, call)
    note(null)
    return result
  } catch (error) {
    note(messageOf(error))
    if (error instanceof WebAssembly.RuntimeError) {
      // The interpreter itself broke; the next evaluation gets a new one.
      sandbox = null
      loading = null
    }
    return null
  }
}

/**
 * What an expression adds to a property at a time inside the clip. `value` is the property's own value there.
 */
export function ExpressionEngine(
  type: string,
  params: ExpressionParams,
  time: number,
  value: number,
  duration: number,
  context?: ExpressionContext,
): number {
  const call = { params, time, value, duration, context }
  if (type !== 'custom') return evaluateFormula(type, call)
  const result = runCustomCode(String(params.__customCode ?? ''), call)
  // A scale is a pair for code and one number for the clip.
  const single = context?.thisProperty === 'scale' && Array.isArray(result) ? result[0] : result
  return isNumber(single) ? single : 0
}

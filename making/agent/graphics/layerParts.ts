/*
 * Holds the steps that give a new layer what its request says beyond its content: time, opacity,
 * angle, blur, moves, shadow and motion blur. Requests are untyped records, so values are read
 * through numberOf and textOf, which pass over anything of the wrong type. beginLayer sets the
 * time first and returns the layer's start, at which it also sets opacity and rotation. addExtras
 * then adds the optional parts, where a failure in one leaves the others standing.
 */
import { clamp, filterValues, isNumber, isRecord, pick } from '@/common/basics'
import { makeGraphicId } from '@/common/graphics'
import { secondsToTicks, ticksToSeconds } from '@/common/time'
import { lengthUntil } from '../moves/course'
import { normalizeShapeColor } from '../shapes/color'
import { moveLayer } from './moves'
import type { GraphicEditRunner } from './runner'

export type Request = Record<string, unknown>

/**
 * The order of names is their priority: the first that holds a number wins, and 0 counts as one.
 */
export const numberOf = (request: Request, ...names: string[]) =>
  names.map((name) => request[name]).find(isNumber)

/**
 * Blank strings are passed over, but the text found is returned untrimmed.
 */
export const textOf = (request: Request, ...names: string[]) =>
  names
    .map((name) => request[name])
    .find((value): value is string => typeof value === 'string' && value.trim() !== '')

/** Gives a new layer its time; a layer that ends later than the graphic makes that longer. */
export function setTiming(
  runner: GraphicEditRunner,
  layerId: string,
  request: Request,
  start: number,
  duration: number,
): number {
  const from = Math.max(0, start)
  const inPoint = runner.snap(secondsToTicks(from))
  // The end is counted from the clamped start, so start -1 with duration 3 runs from 0 to 3. A
  // duration of 0 still leaves one frame.
  const outPoint = Math.max(inPoint + runner.frame, runner.snap(secondsToTicks(from + duration)))
  // Comes before the layer's timing, so that the graphic already reaches to the layer's end when
  // that is set.
  if (outPoint > runner.comp.duration) runner.run('comp.settings', { duration: outPoint })
  // True only if the request itself named a duration, not if the length was worked out.
  const hasOwnEnd = numberOf(request, 'duration') !== undefined
  runner.run('layer.timing', { layerId, inPoint, outPoint, startTime: inPoint, hasOwnEnd })
  return inPoint
}

/** Gives a new layer the time, opacity and angle of its request; one that says no length lasts to the end. */
export function beginLayer(runner: GraphicEditRunner, layerId: string, request: Request): number {
  const start = numberOf(request, 'start') ?? 0
  const length = numberOf(request, 'duration') ?? lengthUntil(ticksToSeconds(runner.comp.duration), start)
  const t = setTiming(runner, layerId, request, start, length)
  for (const name of ['opacity', 'rotation'] as const) {
    const value = numberOf(request, name)
    if (value !== undefined)
      runner.set(layerId, `transform/${name}`, name === 'opacity' ? clamp(value, 0, 100) : value, t)
  }
  return t
}

/** What a request may add to any layer, its moves too: each by itself, with a warning where it fails. */
export function addExtras(
  runner: GraphicEditRunner,
  layerId: string,
  request: Request,
  label: string,
  drawnFrom?: Parameters<typeof moveLayer>[4],
) {
  const effect = (effectId: string, params: Request) =>
    runner.run('effect.add', { layerIds: [layerId], effectId, instanceId: makeGraphicId('fx'), params })
  // The still blur has to come before moveLayer: a blur that moves uses the effect it finds and
  // adds one only where there is none.
  const radius = numberOf(request, 'blur')
  if (radius !== undefined) runner.attempt(`${label}.blur`, () => effect('blur', { radius }))
  moveLayer(runner, layerId, request, label, drawnFrom)
  const shadow = [request.shadow, request.dropShadow].find(isRecord)
  if (shadow)
    runner.attempt(`${label}.shadow`, () => {
      const params = filterValues(pick(shadow, ['offsetX', 'offsetY', 'blur', 'opacity']), isNumber)
      // Black stands in for a shadow colour that is absent or can't be read.
      effect('dropShadow', { ...params, color: normalizeShapeColor(shadow.color) ?? '#000000' })
    })
  addMotionBlur(runner, [layerId], request.motionBlur, label)
}

/** Streaks of fast layers: true, or the angle of the shutter. */
export function addMotionBlur(
  runner: GraphicEditRunner,
  layerIds: readonly string[],
  wanted: unknown,
  label: string,
) {
  // false, like a missing value, adds nothing; it doesn't switch motion blur off.
  if (wanted !== true && !isNumber(wanted)) return
  const shutterAngle = isNumber(wanted) ? clamp(wanted, 1, 720) : 180
  const { motionBlur } = runner.comp
  // The shutter belongs to the whole composition. A number therefore replaces the angle for all
  // its layers, while true leaves an enabled setting as it is. True on a composition without
  // motion blur gives 180, with a phase of -90 and 16 samples.
  const isOther = isNumber(wanted) && motionBlur?.shutterAngle !== shutterAngle
  runner.attempt(`${label}.motionBlur`, () => {
    if (!motionBlur?.enabled || isOther)
      runner.run('comp.settings', {
        motionBlur: {
          enabled: true,
          shutterAngle,
          shutterPhase: -shutterAngle / 2,
          samples: shutterAngle > 360 ? 32 : 16,
        },
      })
    for (const layerId of layerIds) runner.run('layer.switch', { layerId, switch: 'motionBlur', value: true })
  })
}

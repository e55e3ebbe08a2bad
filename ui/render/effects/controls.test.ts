/*
 * Runs the whole effect catalogue through `runOnCpu` with small made-up pictures, or looks into
 * the shader text, to see that controls matter and that extreme settings still draw. Each test
 * gathers the names of what fails and compares the list with the expected one, so a failure names
 * the effect and control. `picture` and `frame` supply the input, `valuesOf` the settings to
 * compare, and `strong` switches on what a control may depend on.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { mean } from '@/common/basics'
import {
  EFFECT_CATALOG,
  type EffectDefinition,
  type EffectParameter,
  type SliderParameter,
} from '@/common/effects'
import { instanceOf, strongInstanceOf } from '@/tests/sheets/effects/instances'
import { NEED_A_CANVAS } from '@/tests/sheets/effects/needCanvas'
import { getGlEffectDefinition } from '@/ui/render/gpu'
import { effectSide } from './registry'
import { runOnCpu } from './stack'
import type { EffectFrame, Pixels } from './types'

const [WIDTH, HEIGHT] = [48, 32]

// Gives the console back after the last test has silenced it, also when that test fails.
afterEach(() => void vi.restoreAllMocks())

/** Colours in every direction, hard edges, and a hole with a soft rim. */
function picture(shift = 0): Pixels {
  const data = new Uint8ClampedArray(WIDTH * HEIGHT * 4)
  for (let y = 0, i = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++, i += 4) {
      const isBox = (x + shift) % 16 < 7 && y % 14 < 6
      const away = Math.hypot(x - 34 + shift, y - 20)
      // The array clamps what is out of range, so alpha is 0 up to 3 pixels from the middle of the
      // hole, 120 at 5 pixels and 255 from 7.25 on.
      data.set(
        [isBox ? 250 : 5 * x, isBox ? 40 : 255 - 7 * y, (x * y * 3) % 256, Math.min(255, 60 * (away - 3))],
        i,
      )
    }
  return { width: WIDTH, height: HEIGHT, data }
}

const frame = (scale: number, hasDepth: boolean): EffectFrame => ({
  time: 0.5,
  currentTime: 0.5,
  clipSourceTime: 0.5,
  clipDuration: 4,
  fps: 30,
  scale,
  // Earlier frames, other layers and the depth map are shifted by different amounts, so that an
  // effect reading one of them gets something other than the picture itself.
  earlierFrame: (framesAgo) => picture(3 * framesAgo),
  getLayerFrame: () => picture(9),
  getDepthMap: () => (hasDepth ? picture(5) : null),
})

/** Settings far from each other. */
function valuesOf(parameter: EffectParameter): unknown[] {
  switch (parameter.type) {
    case 'slider': {
      // A slider from 0 to 100 gives 0, 13, 37 and 100. The inner values matter for settings that
      // come round, as an angle of 0 looks like one of 360.
      const { min, max } = parameter
      return [min, min + 0.13 * (max - min), min + 0.37 * (max - min), max]
    }
    case 'select':
      return parameter.options.map(({ value }) => value)
    case 'toggle':
      return [false, true]
    case 'color':
      return ['#ff2000', '#0060ff']
    case 'clip-reference':
      return ['', 'other']
    case 'point':
      return [parameter.default, { x: parameter.default.x + 0.2, y: parameter.default.y + 0.3 }]
    case 'curve':
      return [
        parameter.default,
        parameter.default.map((value) => (typeof value === 'number' ? value + 0.4 : value)),
      ]
    // Without values there is nothing to compare, so a visible control of a type not handled here
    // is reported as idle.
    default:
      return []
  }
}

/** With all that other controls may need: switches on, another clip chosen. */
function strong(definition: EffectDefinition): Record<string, unknown> {
  const { params } = strongInstanceOf(definition)
  for (const { name, type } of definition.parameters) {
    if (type === 'toggle') params[name] = true
    if (type === 'clip-reference') params[name] = 'other'
  }
  return params
}

/**
 * Tries the control with plain and with strong settings at three moments, and stops at the first
 * difference. The tried value goes in last, so it also replaces what `strong` has set for this
 * control.
 */
function changesPicture(definition: EffectDefinition, parameter: EffectParameter): boolean {
  const plain = instanceOf(definition)
  const drawn = (params: object, moment: EffectFrame, value: unknown) =>
    runOnCpu(picture(), [{ ...plain, params: { ...params, [parameter.name]: value } }], moment).image.data
  // Distances in pixels need room, and others a picture of full size.
  const moments = [frame(1, false), frame(0.1, false), frame(1, true)]
  return [plain.params, strong(definition)].some((params) =>
    moments.some((moment) => {
      const [first, ...others] = valuesOf(parameter).map((value) => drawn(params, moment, value))
      // One code that moves by more than 2 from the picture of the first value is enough; smaller
      // steps may be mere rounding.
      return others.some((other) => other.some((code, i) => Math.abs(code - first![i]!) > 2))
    }),
  )
}

it('has no control without a use on the processor', () => {
  const idle = EFFECT_CATALOG.filter(({ id }) => effectSide(id) === 'cpu' && !NEED_A_CANVAS.has(id)).flatMap(
    (definition) =>
      definition.parameters
        .filter((parameter) => parameter.type !== 'hidden' && !changesPicture(definition, parameter))
        .map(({ name }) => `${definition.id}.${name}`),
  )
  // This one needs what an analysis has found.
  expect(idle).toEqual(['warpStabilizer.borders'])
})

it('has no control without a use on the graphics card', () => {
  const idle = EFFECT_CATALOG.flatMap(({ id, parameters }) => {
    const shader = getGlEffectDefinition(id)
    if (!shader) return []
    // Splitting at a name that occurs twice gives three pieces: a uniform must appear once beyond
    // its declaration. Shaders with textures pass without this search.
    const isRead = ({ name }: EffectParameter) =>
      shader.textures?.length ||
      shader.uniforms.some(
        (uniform) => uniform.paramName === name && shader.fragmentShader.split(uniform.name).length > 2,
      )
    return parameters.filter((parameter) => !isRead(parameter)).map(({ name }) => `${id}.${name}`)
  })
  expect(idle).toEqual([])
})

/** How much a picture changes on average when a control is keyed just before a moment. */
function changeAt(time: number, definition: EffectDefinition, { name, ...slider }: SliderParameter): number {
  const { default: value, min, max } = slider
  // Steps by a tenth of the range, and downwards where up would pass the end: of 0 to 100, a
  // default of 50 goes to 60, but 95 goes to 85.
  const next = value + (value + 0.1 * (max - min) > max ? -0.1 : 0.1) * (max - min)
  // The new value has held for a millisecond at most. An effect that multiplies time by speed
  // would leap from 200.1 to 400.2 when the speed goes from 1 to 2; one that adds up its past
  // hardly moves.
  const keyed = [
    { time: time - 0.001, value },
    { time, value: next },
  ]
  const [before, after] = [{}, { [name]: keyed }].map((keyframes) => {
    const image = picture()
    // Colours end at 85 and alpha stays, so there is room for brightening before codes are cut at
    // 255.
    for (const i of image.data.keys()) image.data[i]! /= i % 4 < 3 ? 3 : 1
    const instance = { ...instanceOf(definition), keyframes }
    return runOnCpu(image, [instance], { ...frame(0.1, false), time }).image.data
  })
  return mean([...before!].map((code, i) => Math.abs(code - after![i]!)))
}

it('lets things go on from where they are when their speed is keyed', () => {
  const jumping = EFFECT_CATALOG.flatMap((definition) =>
    definition.parameters.flatMap((parameter) => {
      if (!('hasPast' in parameter)) return []
      return changeAt(200.1, definition, parameter) > 3 ? `${definition.id}.${parameter.name}` : []
    }),
  )
  expect(jumping).toEqual([])
})

it('draws with every control at its ends and at nothing, also on the smallest pictures', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const failing = EFFECT_CATALOG.filter(
    ({ id }) => effectSide(id) === 'cpu' && !NEED_A_CANVAS.has(id),
  ).flatMap((definition) => {
    const plain = instanceOf(definition)
    const isDrawn = (image: Pixels, params: object) =>
      runOnCpu(image, [{ ...plain, params: { ...plain.params, ...params } }], frame(0.2, false)).undrawn
        .length === 0
    // The first pixel lies in a box and is opaque: 250, 40, 0, 255.
    const pixel = { width: 1, height: 1, data: picture().data.slice(0, 4) }
    // Zero is tried even when the slider does not reach it: one from 1 to 10 is drawn at 1, 0 and
    // 10.
    const ends = definition.parameters.flatMap((parameter) =>
      parameter.type === 'slider'
        ? [parameter.min, 0, parameter.max].map((value) => ({ [parameter.name]: value }))
        : [],
    )
    return ends
      .filter((params) => !isDrawn(picture(), params) || !isDrawn(pixel, params))
      .map((params) => [definition.id, params])
  })
  expect(failing).toEqual([])
})

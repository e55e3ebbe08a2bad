/*
 * These tests drive the expression engine from outside and compare the offset that it adds to a
 * property with numbers worked out by hand. Named motions go through a small helper with a fixed
 * duration, while custom code goes through another one that shares one clip, one composition and
 * one sound spectrum. Custom code needs the interpreter, so it has to be loaded before the second
 * group starts. Failures don't throw: the engine answers 0 and keeps a message under the clip and
 * property, which several tests read right after a run.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { createEffectInstance } from '@/common/editing/effects'
import { clip, clipOf, run as edited, project, track } from '@/common/editing/testing'
import { keyframeValueAt } from '@/common/keyframes'
import {
  checkCustomCode,
  ExpressionEngine,
  expressionErrorsFor,
  expressionOffsets,
  loadExpressions,
  runCustomCode,
} from '.'
import type { ExpressionContext } from './types'

/**
 * The duration is fixed at 4 s and the property's own value is 0 unless given, so what comes back
 * is the bare offset of the motion.
 */
const formula = (
  type: string,
  params: Record<string, unknown>,
  time: number,
  value = 0,
  context?: ExpressionContext,
) => ExpressionEngine(type, params, time, value, 4, context)

describe('named motions', () => {
  // Each row can be worked out by hand. Overshoot at half its length gives 16 · sin(π/2) · 0.5² =
  // 4; step at 0.99 s stands on the last of four steps, 50 · 3/3 − 25 = 25; sawtooth at a quarter
  // turn gives 50 · (0.5 − 1) = −25. The noise row asks for 1e12 octaves and only ends because
  // their number is capped, and an unknown name adds 0.
  test.each<[string, Record<string, unknown>, number, number]>([
    ['wiggle', { amplitude: 0 }, 0.3, 0],
    ['bounce', {}, 1.5, 0],
    ['overshoot', { duration: 1, oscillations: 1, overshootAmount: 16 }, 0.5, 4],
    ['spring', { damping: 100 }, 1, 0],
    ['sineWave', { phase: 90 }, 0, 30],
    ['sawtooth', { frequency: 1 }, 0.25, -25],
    ['step', { frequency: 1 }, 0.99, 25],
    ['noise', { octaves: 1e12 }, 0, 0],
    ['nothing', {}, 1, 0],
  ])('%s %j at %s s', (type, params, time, offset) => {
    expect(formula(type, params, time)).toBeCloseTo(offset, 9)
  })

  test('random values hold for a step and come back with their seed', () => {
    // At frequency 4 a step lasts 0.25 s: 0.26 and 0.49 share the second step, and 0.51 is already
    // in the third.
    const at = (time: number, seed = 7) => formula('random', { seed, frequency: 4 }, time)
    expect(at(0.26)).toBe(at(0.49))
    expect(at(0.26)).not.toBe(at(0.51))
    expect(at(0.26)).not.toBe(at(0.26, 8))
  })

  test('loops repeat the keyframes of their property', () => {
    // The property climbs from 0 to 100 within one second, so one pass of the loop is 1 s long and
    // worth 100.
    const keyframes = {
      posX: [
        { time: 0, value: 0 },
        { time: 1, value: 100 },
      ],
    }
    const context = {
      thisProperty: 'posX',
      thisLayer: { keyframes },
      valueAtTime: (name: string, time: number) => keyframeValueAt(keyframes, name, time),
    }
    // At 1.25 s the cycle is back at 0.25 s, where the keyframes say 25. The own value of 100 is
    // taken off because the engine answers an offset, not a value.
    expect(formula('loopOut', {}, 1.25, 100, context)).toBe(25 - 100)
    // With offset each finished pass adds its gain of 100: 125 − 100 = 25.
    expect(formula('loopOut', { loopType: 'offset' }, 1.25, 100, context)).toBe(25)
    // Continue goes on at the last speed of 100 a second, which is 200 at 2 s and so 100 above the
    // own value.
    expect(formula('loopOut', { loopType: 'continue' }, 2, 100, context)).toBeCloseTo(100)
    expect(formula('loopOut', { numLoops: 2 }, 2.25, 100, context)).toBe(25 - 100)
    // Once the passes are used up the property rests at its last value, so there is nothing left
    // to add.
    expect(formula('loopOut', { numLoops: 2 }, 9.25, 100, context)).toBeCloseTo(0)
  })
})

describe('custom code', () => {
  beforeAll(loadExpressions)

  // The clip starts at 2 s and the other layer at 0 s, so the two disagree about their local time.
  // At 0.5 s in this clip the other one is at 2.5 s, and its posX, which gains 10 a second, reads
  // 25.
  const context: ExpressionContext = {
    thisProperty: 'posX',
    thisLayer: { id: 'clip', start: 2, props: { posX: 12, scale: 50 }, keyframes: {} },
    comp: {
      layers: [
        {
          id: 'other',
          name: 'Titel',
          start: 0,
          props: { posY: 5 },
          keyframes: {
            posX: [
              { time: 0, value: 0 },
              { time: 10, value: 100 },
            ],
          },
        },
      ],
      markers: [
        { time: 1, label: 'a' },
        { time: 4, label: 'b' },
      ],
    },
    valueAtTime: (_, time) => time * 10,
    frequencyData: new Uint8Array([255, 0, 0, 0, 0, 0, 0, 0, 0, 0]),
  }
  // Runs code with value 7, duration 4 and a parameter strength of 3. The answer of the code is
  // itself the offset: `value + duration` gives 11, not 4.
  const run = (code: string, time = 0.5) =>
    ExpressionEngine('custom', { __customCode: code, strength: 3 }, time, 7, 4, context)

  // Besides the functions, the rows pin how the last statement becomes the answer without a
  // return. Line breaks may fall inside a call, a condition or a division, yet a line that opens
  // with a parenthesis after posterizeTime(1) starts anew. Semicolons inside texts and comments at
  // the end don't count. Markers count from 1, so the nearest to 3 s is number 2. A pair, a text
  // or empty code moves a number by 0.
  test.each([
    ['return Math.sin(time * 2) * 20;', 16.8294196962],
    ['value + duration', 11],
    ['const a = 2\na * strength', 6],
    ['let sum = 0; for (let i = 0; i < 4; i++) { sum += i }\nsum', 6],
    ['if (time > 0.2) { return 5 }\nreturn 1', 5],
    ['posterizeTime(1); time * 100 + 1', 1],
    ['clamp(linear(time, 0, 1, 0, 100), 0, 40)', 40],
    ['thisLayer.transform.posX.value', 12],
    ['thisComp.layer("Titel").transform.posX.value', 25],
    ['thisComp.layer(0).transform.position.value[1]', 5],
    ['marker.nearestKey(3).index', 2],
    ['thisProperty.valueAtTime(2)', 20],
    ['audioFrequency(0)', 1],
    ['[[1, [2]], 3].flat().length + [1, 2].flatMap((x) => [x, [x]]).length', 7],
    ['[3, 1, 2].sort().join("").replace("12", "4").indexOf("3")', 1],
    ['linear(time, 0, 2,\n  0, 100)', 25],
    ['time > 0.2\n  ? 5\n  : 3 // later', 5],
    ['const half = value\n  / 2\nhalf\n// done', 3.5],
    ['posterizeTime(1)\n(time * 100) + 1', 1],
    ['const twice = (x) => {\n  return x * 2\n}\ntwice(3);', 6],
    ['"Jetzt; neu".length', 10],
    ['"In 10min".length // oder 3ten', 8],
    ['[1, 2]', 0],
    ['"text"', 0],
    ['', 0],
  ])('%s', (code, offset) => {
    expect(run(code)).toBeCloseTo(offset, 6)
  })

  // Without a side, the name of the property decides: posY takes y. A side that the code names
  // wins over that, so posY with .x gets 500.
  test.each([
    ['posX', '', 500],
    ['posY', '', -250],
    ['posX', '[1]', -250],
    ['posY', '.x', 500],
  ])('a point that is set by hand gives %s its own side, or the one named%s', (thisProperty, named, side) => {
    const point = createEffectInstance('pointControl', { value: { x: 500, y: -250 } })!
    const thisLayer = { id: 'clip', effectInstances: [point] }
    const code = { __customCode: `effect("Punkt").value${named}` }
    expect(ExpressionEngine('custom', code, 0, 0, 4, { thisLayer, thisProperty })).toBe(side)
  })

  // #ff8033 has the shares 1, about 0.502 and 0.2, hence 100 · 0.2 = 20 for blue. Comparing with
  // the text must still work, even with === and !==, although the value is a list of shares.
  test.each([
    ['effect("Farbe").value[0] * 50', 50],
    ['100 * effect("Farbe").value[2]', 20],
    ['effect("Farbe").value == "#ff8033" ? 7 : 0', 7],
    ['effect("Farbe").value === "#ff8033" ? 7 : 0', 7],
    ["'#ff8033' !== effect('Farbe').value ? 7 : 0", 0],
  ])('a colour that is set by hand moves a clip by its shares: %s', (code, offset) => {
    const colour = createEffectInstance('colorControl', { value: '#ff8033' })!
    const thisLayer = { id: 'clip', effectInstances: [colour] }
    expect(ExpressionEngine('custom', { __customCode: code }, 0, 0, 4, { thisLayer })).toBeCloseTo(offset, 6)
  })

  test('a link to a scale is one number', () => {
    // The group scale answers a pair, here 50 and 50, as both sides fall back to the single scale.
    // For the property scale the engine has to make one number of it.
    const scale = { ...context, thisProperty: 'scale' }
    expect(
      ExpressionEngine('custom', { __customCode: 'thisLayer.transform.scale.value' }, 0, 0, 1, scale),
    ).toBe(50)
  })

  test('a linked property takes the other one’s value, whatever its own was', () => {
    // A link subtracts the own value of 7, so the offset is 5 − 7 = −2; adding 7 again gives what
    // the property finally shows. The layer is found by its name as well as by its id.
    expect(run('thisComp.layer("Titel").transform.posY.value - value') + 7).toBe(5)
    expect(run('thisComp.layer("other").transform.posY.value - value') + 7).toBe(5)
    expect(run('thisLayer.transform.scale.value[0] - value') + 7).toBe(50)
  })

  test.each([
    'time',
    'duration',
    'inPoint',
    'outPoint',
    'key(2).time',
    'loopOut()',
    'thisProperty.valueAtTime(1)',
    'thisComp.layer("Titel").transform.posX.value',
    'thisComp.layer(["gone", "other"]).transform.posX.value',
  ])('a clip that was cut goes on as if it were whole: %s', (code) => {
    // Cuts the same clip of 8 s at the front, at the end or at both and asks for the same picture.
    // A cut of 3 s moves the keyframes from 0 and 4 to −3 and 1, the start from 2 to 5 and the
    // moment from 5 to 2, while headStart and length tell the expression about the whole clip.
    const offsetIn = (cutOff: number, end = 8) => {
      const posX = [0, 4].map((time) => ({ time: time - cutOff, value: 10 * time }))
      const valueAtTime = (name: string, time: number) => keyframeValueAt({ posX }, name, time)
      const thisLayer = { id: 'clip', start: 2 + cutOff, duration: end - cutOff, keyframes: { posX } }
      const expression = {
        type: 'custom',
        params: { __customCode: code },
        ...((cutOff || end < 8) && { headStart: cutOff, length: 8 }),
      }
      const now = 5 - cutOff
      const ownValue = () => valueAtTime('posX', now)
      return expressionOffsets({ posX: expression }, now, end - cutOff, ownValue, {
        ...context,
        thisLayer,
        valueAtTime,
      }).posX
    }
    expect(offsetIn(3)).toBeCloseTo(offsetIn(0)!, 6)
    expect(offsetIn(3, 6)).toBeCloseTo(offsetIn(0)!, 6)
    expect(offsetIn(0, 6)).toBeCloseTo(offsetIn(0)!, 6)
    // Without this, the comparisons above would also hold if each run failed and answered 0.
    expect(offsetIn(0)).not.toBe(0)
  })

  test('a frozen picture stands where its expression had led it, also when it is cut', () => {
    const expressions = { posX: { type: 'custom', params: { __customCode: 'time * 10 + duration' } } }
    // Freezing at 4 s holds 4 · 10 + 10 = 50. Both halves of the still must stay at 50 after the
    // split, while the rest of the clip goes on from 4 s and reaches 59 after another 0.9 s.
    const frozen = edited(
      project([track('v1', [clip('A', 0, 10, { props: { expressions } })])]),
      { type: 'FREEZE_FRAME', payload: { clipId: 'A', freezeTime: 4, duration: 2 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'A_freeze', splitTime: 5 } },
    )
    const offsets = ['A_freeze_a', 'A_freeze_b', 'A_b'].map((id) => {
      const { props, duration } = clipOf(frozen, id)
      return [0, 0.9].map((time) => expressionOffsets(props!.expressions, time, duration, () => 0, {}).posX)
    })
    expect(offsets).toEqual([
      [50, 50],
      [50, 50],
      [50, 59],
    ])
  })

  test('names what is wrong until it is mended', () => {
    expect(run('nobody + 1')).toBe(0)
    expect(expressionErrorsFor('clip').get('posX')).toBe('„nobody“ ist unbekannt')
    // A run that succeeds clears the message of the same clip and property, so an old error
    // doesn't outlive its cause.
    expect(run('1')).toBe(1)
    expect(expressionErrorsFor('clip').size).toBe(0)
    // An if without return yields no value to answer. The check made without running says the
    // same, and it answers null where a return is present.
    expect(run('if (value) 5\nelse 3')).toBe(0)
    expect(expressionErrorsFor('clip').get('posX')).toMatch(/kein Wert/)
    expect(checkCustomCode('if (value) 5\nelse 3')).toMatch(/kein Wert/)
    expect(checkCustomCode('if (value) return 5')).toBeNull()
    expect(run('1 +')).toBe(0)
    expect(expressionErrorsFor('clip').get('posX')).toMatch(/^Es fehlt etwas/)
  })

  test('an endless loop or a flood of memory ends soon, and the next code runs as before', () => {
    expect(run('while (true) {}')).toBe(0)
    expect(expressionErrorsFor('clip').get('posX')).toBe('Die Expression rechnet zu lange')
    // The text doubles with each pass, so memory runs out long before the time would. The run
    // after it shows that the interpreter can still be used.
    expect(run('let a = "x"\nwhile (true) a += a')).toBe(0)
    expect(run('2')).toBe(2)
  })

  // Takes a symbol off the list prototype. Its constructor is Symbol, through which the cases
  // below reach well-known symbols such as split.
  const SYMBOL = 'const [it] = {}.constructor.getOwnPropertySymbols([].constructor.prototype);'
  // Each case hands one built-in function an enormous amount of work, by a claimed length, a huge
  // text or an object that turns into one. A native call can't be interrupted halfway, so the
  // message must come from the work counted before the call.
  test.each([
    '[].indexOf.call({ length: 9e15 }, 1)',
    'const a = []; a.length = 4e9; a.indexOf(1)',
    'const a = []; a.length = 4e9; [a].flat().length',
    '"x".repeat(4e6).indexOf("x".repeat(2e6) + "y")',
    '"".indexOf.call({ toString: () => "x".repeat(4e6) }, "x".repeat(2e6) + "y")',
    '"\\u0315\\u0301".repeat(1e6).normalize().length',
    '"".normalize.call({ toString: () => "\\u0315\\u0301".repeat(1e6) })',
    '"\\u0315\\u0301".repeat(1e6).localeCompare("a")',
    '"x".match("|".repeat(4e5))',
    `${SYMBOL} return /x/[it.constructor.split].call({ toString: () => "|".repeat(4e5) }, "x")`,
  ])('built-in functions get no endless work: %s', (code) => {
    expect(run(code)).toBe(0)
    expect(expressionErrorsFor('clip').get('posX')).toBe('Die Expression rechnet zu lange')
  })

  // Sixty doublings need only about sixty small lists, but written out they would hold 2^60
  // entries. Returning, throwing or passing on such a value must not walk through it.
  const ENDLESS = 'let o = []; for (let i = 0; i < 60; i++) { o = [o, o] };'
  test.each([
    `${ENDLESS} return o`,
    `${ENDLESS} throw o`,
    `${ENDLESS} return sampleImage(o)`,
    `${ENDLESS} return (function () { return this })().JSON.stringify(o)`,
    'return "".constructor.raw({ raw: { length: 9e15 } })',
    `${SYMBOL} return [].concat({ length: 9e15, [it.constructor.isConcatSpreadable]: true }).length - 1`,
    `${SYMBOL} return (function () { return arguments[it] })().call({ length: 9e15 }).drop(9e15).next()`,
    '/x/.constructor("|".repeat(1e6))',
    `1${'\n+1'.repeat(1e5)}`,
  ])('what has no end holds nobody up: %.99s', (code) => {
    const start = performance.now()
    expect(run(code)).toBe(0)
    expect(performance.now() - start).toBeLessThan(5000)
  })

  test.each([
    ['whose every step is long', '(function f(){try{f()}finally{f()}})()'],
    ['that has long texts worked on', 'let s = "a".repeat(1e7)\nwhile (true) s.toUpperCase()'],
    [
      'that asks for much and hears of no end',
      'while (true) try { sampleImage([50, 50], [2000, 2000]) } catch {}',
    ],
  ])('code %s is stopped once and not run again', (_, code) => {
    // The picture is large so that a single reading of colours around a point costs noticeable
    // time.
    const compositedImageData = { width: 3000, height: 3000, data: new Uint8ClampedArray(3000 * 3000 * 4) }
    const again = () =>
      ExpressionEngine('custom', { __customCode: code }, 0, 7, 4, {
        ...context,
        compositedImageData,
      } as never)
    expect(again()).toBe(0)
    const start = performance.now()
    // A thousand further calls have to fit into one second, which only works if code that was
    // stopped is remembered and not started again. Other code for the same clip still runs: 7 + 1
    // = 8.
    for (let i = 0; i < 1000; i++) again()
    expect(performance.now() - start).toBeLessThan(1000)
    expect(expressionErrorsFor('clip').get('posX')).toBe('Die Expression rechnet zu lange')
    expect(run('value + 1')).toBe(8)
  })

  // Powers of big integers run inside one native operation. The limit of 100 ms shows that they
  // are turned down before they are computed, also when the source is put together from pieces at
  // run time.
  test.each([
    '2n ** 1000000n',
    '[0x1fn ** 1000000n].length - 1',
    '[].constructor.constructor("return 3" + "n ** 1000000" + "n")()',
    'Math.max.constructor("return 3" + "n ** 1000000" + "n")()',
  ])('no code counts in huge numbers: %s', (code) => {
    const start = performance.now()
    expect(run(code)).toBe(0)
    expect(performance.now() - start).toBeLessThan(100)
  })

  test('code that fails at every frame leaves the memory to the others', () => {
    // Many failing runs in a row would use up the interpreter's memory if each left something
    // behind, and the last run would then fail too.
    for (let frame = 0; frame < 20_000; frame++) run('nobody + 1')
    expect(run('2')).toBe(2)
  }, 120_000)

  test('reaches neither the page nor the project nor the next code', () => {
    for (const code of [
      'window.x',
      'globalThis.x',
      'host("part", "layer")',
      '[].constructor.constructor("return this")().process.exit()',
      '[].constructor.constructor("return fetch")()',
    ])
      expect(run(code), code).toBe(0)
    // Writes to the clip, to built-in types and to an undeclared name, all in one run. The lines
    // after it check that the project still holds 12, that sin and map work, and that the name is
    // gone.
    run('thisLayer.props.posX = 99; Math.sin = 5; [].constructor.prototype.map = 5; leaked = 8; 1')
    expect(context.thisLayer!.props!.posX).toBe(12)
    expect(run('Math.sin(0) + [1].map((x) => x)[0]')).toBe(1)
    expect(run('leaked')).toBe(0)
    run('[].constructor.constructor("return this")().kept = 5; [1].values().__proto__.kept = 5; 1')
    expect(run('[].constructor.constructor("return this")().kept')).toBe(0)
    expect(run('[1].values().kept')).toBe(0)
  })

  // Chance depends on clip, property, parameters and frame, so drawing a frame again repeats it.
  // Two draws within one run differ, and so do two letters, because textIndex is one of the
  // parameters.
  test('chance is the same whenever a frame is drawn, and another one in the next', () => {
    for (const code of ['random(100)', 'gaussRandom(0, 50)', 'Math.random() * 100']) {
      expect(run(code, 1)).toBe(run(code, 1))
      expect(run(code, 1)).not.toBe(run(code, 1 + 1 / 60))
    }
    expect(run('random() - random()')).not.toBe(0)
    const letters = [0, 1].map((textIndex) =>
      ExpressionEngine('custom', { __customCode: 'random(100)', textIndex }, 1, 0, 4, context),
    )
    expect(letters[0]).not.toBe(letters[1])
  })

  test('can answer texts for titles', () => {
    // Here the answer may stay a text. At 1 s timeToFrames counts 30 frames with its default rate,
    // and seven million letters come back cut short.
    const written = (code: string) => runCustomCode(code, { params: {}, time: 1, value: 0, duration: 4 })
    expect(written('"Bild " + timeToFrames()')).toBe('Bild 30')
    expect(String(written('"endlos ".repeat(1e6)')).length).toBeLessThan(100_000)
  })
})

/*
 * Vitest checks of the ready-made animations, run against the real preset lists and the pure
 * evaluation functions, so no clock, canvas or browser takes part. The first tests sample each
 * preset directly by progress. The later ones go through `evaluateClipAnimation` with times in
 * seconds, which adds delays, ranges and the meeting of several parts. A failing preset is named
 * by passing its id as the message.
 */
import { describe, expect, test } from 'vitest'
import {
  animationStateToCss,
  COMBO_ANIMATION_PRESETS,
  ENTRANCE_ANIMATION_PRESETS,
  EXIT_ANIMATION_PRESETS,
  evaluateClipAnimation,
  LOOP_ANIMATION_PRESETS,
  NEUTRAL_STATE,
} from '.'

test('every way in ends at rest and every way out begins there, at any strength', () => {
  // The counts are fixed here on purpose of the loops below: an empty list would otherwise pass
  // them unnoticed. Adding or removing a preset means changing these numbers.
  expect([
    ENTRANCE_ANIMATION_PRESETS.length,
    EXIT_ANIMATION_PRESETS.length,
    LOOP_ANIMATION_PRESETS.length,
  ]).toEqual([18, 38, 21])
  for (const intensity of [50, 100]) {
    for (const preset of ENTRANCE_ANIMATION_PRESETS)
      expect(animationStateToCss(preset.evaluate(1, { intensity })), preset.id).toEqual({ opacity: 1 })
    // At rest the CSS has no `transform` key at all, so comparing with the opacity alone also
    // proves that nothing is moved, scaled or turned.
    for (const preset of EXIT_ANIMATION_PRESETS) {
      expect(animationStateToCss(preset.evaluate(0, { intensity })), preset.id).toEqual({ opacity: 1 })
      // Hidden means either transparent or shrunk to nothing: `shrink-out` keeps its opacity of 1
      // and ends at scale 0. Full strength is needed for that, since intensity shares out the
      // change of scale.
      const end = preset.evaluate(1, { intensity: 100 })
      expect(end.opacity === 0 || end.scale === 0, preset.id).toBe(true)
    }
  }
  // Combinations name their halves by plain strings, which the type checker can't match with
  // presets, so a misspelt id would show up only here.
  const ids = new Set([...ENTRANCE_ANIMATION_PRESETS, ...EXIT_ANIMATION_PRESETS].map(({ id }) => id))
  for (const combo of COMBO_ANIMATION_PRESETS)
    expect(ids.has(combo.inPresetId) && ids.has(combo.outPresetId), combo.id).toBe(true)
})

test('what comes or goes fades once, however it bounces, and what shakes does so while it is seen', () => {
  for (const { id, category, evaluate } of [...ENTRANCE_ANIMATION_PRESETS, ...EXIT_ANIMATION_PRESETS]) {
    // Both directions are put in order from hidden to rest: ways out are sampled from progress 1
    // down to 0. Opacities that equal their own sorted copy therefore never fall on the way in or
    // rise on the way out.
    const states = Array.from({ length: 21 }, (_, i) => evaluate(category === 'in' ? i / 20 : 1 - i / 20))
    // These two switch between dim and bright by design, so their opacity can't run in one
    // direction.
    if (!/flicker|decay/.test(id))
      expect(
        states.map(({ opacity }) => opacity).toSorted((a, b) => a - b),
        id,
      ).toEqual(states.map(({ opacity }) => opacity))
    // A swing counts only while the layer is clearly visible, here above an opacity of 0.6;
    // trembling at the hidden end would satisfy nobody.
    const seen = states.filter(({ opacity }) => opacity > 0.6).map(({ translateX }) => Math.abs(translateX))
    if (/glitch|shake/.test(id)) expect(Math.max(...seen), id).toBeGreaterThan(12)
  }
})

test('loops come back to where they started', () => {
  for (const { id, evaluate } of LOOP_ANIMATION_PRESETS) {
    // Phase 1 itself doesn't occur in a clip, because the remainder by the period starts again at
    // 0. The value just before it shows whether there is a jump at the seam.
    const [first, last] = [evaluate(0), evaluate(0.99999)]
    if (!/strobe|blink|flash|shake|glitch|spin/.test(id))
      for (const key of ['scale', 'translateX', 'translateY', 'rotation', 'opacity'] as const)
        expect(last[key], id).toBeCloseTo(first[key], 1)
  }
})

test.each(['loop-shake', 'loop-glitch'])('%s jumps to and fro instead of sliding', (presetId) => {
  const places = Array.from(
    { length: 38 },
    (_, i) => evaluateClipAnimation({ loop: { presetId } }, i / 25, 0, 10).translateX,
  )
  // Tiny offsets around zero are left out, so a change of side counts only when it lands more than
  // 1 pixel away.
  const changes = places.filter((x, i) => Math.sign(x) !== Math.sign(places[i - 1] ?? 0) && Math.abs(x) > 1)
  expect(changes.length).toBeGreaterThan(3)
})

test.each([24, 25, 30, 50, 60])('what shakes goes to and fro at %i pictures a second', (fps) => {
  const shaking = [...ENTRANCE_ANIMATION_PRESETS, ...EXIT_ANIMATION_PRESETS].filter(({ id }) =>
    /glitch|shake|scatter|crumble/.test(id),
  )
  expect(shaking).toHaveLength(5)
  for (const { id, evaluate, defaultDurationMs } of shaking) {
    // The length in pictures may be a fraction. At 24 a second, 500 ms give 12 pictures, about one
    // for each of the twelve steps in `jump`, which is the tightest case here.
    const pictures = (defaultDurationMs / 1000) * fps
    const places = Array.from({ length: Math.floor(pictures) }, (_, i) => evaluate(i / pictures).translateX)
    // A negative product means that two neighbouring pictures lie on opposite sides of rest.
    const turns = places.filter((x, i) => x * (places[i - 1] ?? 0) < 0)
    expect(turns.length, id).toBeGreaterThan(5)
  }
})

describe('the animation of a clip from 10 s to 15 s', () => {
  const at = (animation: Parameters<typeof evaluateClipAnimation>[0], time: number) =>
    evaluateClipAnimation(animation, time, 10, 15)
  const fades = {
    in: { presetId: 'fade-in', durationMs: 1000, delayMs: 500 },
    out: { presetId: 'fade-out', durationMs: 1000 },
  }

  test('waits hidden, comes in, rests and goes out', () => {
    // At 10.2 s the delay of 500 ms still holds progress at 0; at 11.5 s delay and duration have
    // just passed.
    expect([10.2, 11.5, 13, 15].map((time) => at(fades, time).opacity)).toEqual([0, 1, 1, 0])
  })

  test.each(['fade-out', 'drop-out'])('a film in 4K ends in black after %s', (presetId) => {
    // This is the last picture at 25 a second, 40 ms before the end, so progress hasn't reached 1
    // yet.
    expect(at({ out: { presetId } }, 15 - 1 / 25).opacity).toBeLessThan(0.02)
  })

  test('a loop runs only inside its own range', () => {
    const loop = { loop: { presetId: 'loop-pulse', durationMs: 1000, startMs: 500, endMs: 2000 } }
    expect(at(loop, 10.4)).toEqual(NEUTRAL_STATE)
    // 750 ms into the clip is 250 ms into the loop, a quarter of its period, where the sine peaks:
    // 1 + 0.12.
    expect(at(loop, 10.75).scale).toBeCloseTo(1.12)
    expect(at(loop, 12.75)).toEqual(NEUTRAL_STATE)
  })

  test('a loop blinks evenly, wherever its clip begins', () => {
    const loop = { loop: { presetId: 'loop-blink', durationMs: 400 } }
    for (let first = 0; first < 90; first++) {
      const opacities = Array.from({ length: 24 }, (_, frame) => {
        return evaluateClipAnimation(loop, (first + frame) / 30, first / 30, first / 30 + 5).opacity
      })
      // 400 ms at 30 pictures a second are 12 pictures, six lit and six dark. Many clip starts are
      // tried because dividing by 30 rounds differently for each.
      expect(opacities).toEqual(opacities.map((_, frame) => (frame % 12 < 6 ? 1 : 0)))
    }
  })

  test('a photo of three pictures is there in the first of them', () => {
    const quick = {
      in: { presetId: 'zoom-in', durationMs: 33 },
      out: { presetId: 'fade-out', durationMs: 33 },
    }
    for (const frame of [0, 1, 2])
      expect(evaluateClipAnimation(quick, frame / 30, 0, 0.1)).toEqual(NEUTRAL_STATE)
  })

  test('a combination replaces everything else', () => {
    const all = { ...fades, combo: { presetId: 'combo-pop' }, loop: { presetId: 'loop-spin' } }
    // Among the presets given here only `pop-in` touches the scale, so 0 proves that the
    // combination is in charge.
    expect(at(all, 10)).toMatchObject({ scale: 0 })
    expect(at(all, 12)).toEqual(NEUTRAL_STATE)
  })

  test('a combination goes over into its way out where the clip was cut too short for both', () => {
    const fade = { combo: { presetId: 'combo-fade', durationMs: 500 } }
    const seen = Array.from({ length: 22 }, (_, frame) => {
      return evaluateClipAnimation(fade, 10 + frame / 30, 10, 10.7).opacity
    })
    // Two halves of 500 ms overlap in a clip of 700 ms. A hard switch from one to the other would
    // show as a large step between neighbouring pictures.
    const steps = seen.slice(1).map((opacity, i) => Math.abs(opacity - seen[i]!))
    expect(Math.max(...steps)).toBeLessThan(0.2)
    expect(Math.max(...seen)).toBeGreaterThan(0.5)
  })

  test('unknown ones change nothing', () => {
    expect(at({ in: { presetId: 'x' }, out: { presetId: 'y' }, combo: null }, 10)).toEqual(NEUTRAL_STATE)
  })
})

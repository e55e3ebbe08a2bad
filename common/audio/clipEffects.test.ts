import { expect, test } from 'vitest'
import { type AudioEffectId, loudnessGainOffset, withAudioEffect } from '.'

test.each([
  ['quiet clips as far as their peaks allow', -20, -3, 2],
  ['loud clips fully', -8, -0.5, -6],
  ['nothing that is silent', Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY, 0],
])('brings %s to the target', (_, integrated, truePeakDb, gain) => {
  expect(loudnessGainOffset(integrated, truePeakDb, -14, -1)).toBe(gain)
})

test('sound effects turn themselves on and off', () => {
  const isOn = (effect: AudioEffectId, params: Record<string, unknown>) =>
    withAudioEffect(undefined, effect, params).effects?.[effect]?.enabled
  expect(isOn('reverb', { amount: 0 })).toBe(false)
  expect(isOn('reverb', { amount: 0, enabled: true })).toBe(true)
  expect(isOn('compressor', { ratio: 1.5 })).toBe(true)
  expect(isOn('parametricEQ', { bands: [{ gain: 0 }, { gain: -3 }] })).toBe(true)
  expect(isOn('voiceEnhance', { warmth: 0 })).toBe(false)
})

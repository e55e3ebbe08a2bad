import { describe, expect, test, vi } from 'vitest'
import { formatWallClock, stepDisplayLabel } from './steps'

vi.mock('@/making/runs', () => ({ runRegistry: {} }))

describe('the name of a step', () => {
  test.each([
    ['SCHRITT 3 — FARBKORREKTUR_UND_LOOK', 'FARBKORREKTUR UND LOOK'],
    ['Analyse Ziel 2', 'Dein Video 2 analysiert'],
    ['Analyse Ziel', 'Dein Video analysiert'],
    ['SCHRITT 1 - Analyse der Referenz', 'Stilvorlage analysiert'],
    ['Vorschau rendern', 'Video erstellt'],
    [undefined, ''],
  ])('%s', (label, shown) => {
    expect(stepDisplayLabel(label)).toBe(shown)
  })
})

test('lengths and times of an estimate', () => {
  expect([29, 30, 5340, 5400].map(formatWallClock)).toEqual([
    'unter 1 Min.',
    'ca. 1 Min.',
    'ca. 89 Min.',
    'ca. 1.5 Std.',
  ])
})

import { expect, test } from 'vitest'
import { VIDEO_STYLES } from '@/common/generation'
import { previewRandom, shadeColor } from './drawing/color'
import { STYLE_PATTERNS } from './drawing/patterns'
import { STYLE_SCENES } from './drawing/scenes'
import { findStyles } from './picker/search'

test.each([
  [0.5, '#c0c0c0'],
  [-0.5, '#404040'],
  [2, '#ffffff'],
])('a grey moved by %d is %s', (amount, color) => {
  expect(shadeColor('#808080', amount)).toBe(color)
})

test('a style is always drawn the same way', () => {
  const numbers = (id: string) => Array.from({ length: 3 }, previewRandom(id))
  expect(numbers('noir')).toEqual(numbers('noir'))
  expect(numbers('noir')).not.toEqual(numbers('neon'))
  for (const value of numbers('noir')) expect(value).toBeLessThan(1)
})

test('every style names a scene and a treatment that exist', () => {
  for (const { id, preview } of VIDEO_STYLES)
    expect([
      id,
      preview.scene in STYLE_SCENES,
      preview.pattern in STYLE_PATTERNS || preview.pattern === 'none',
    ]).toEqual([id, true, true])
  expect([Object.keys(STYLE_SCENES).length, Object.keys(STYLE_PATTERNS).length]).toEqual([33, 17])
})

test('styles are found by name, kind and look, within a category', () => {
  const ids = (search: string, category = 'all') => findStyles(search, category).map(({ id }) => id)
  expect(ids(' NOIR ')).toEqual(ids('noir'))
  expect(ids('retro')).toEqual(expect.arrayContaining(['vhs', 'polaroid', 'retrofilm']))
  expect(ids('retro', 'art')).toEqual([])
  expect(ids('', 'realfilm')).toEqual(['cinematic', 'photoreal', 'noir'])
})

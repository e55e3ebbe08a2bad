/*
 * Checks the colour and number helpers by fixed cases, and the list of styles against the scenes,
 * treatments and picture files it relies on.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { VIDEO_STYLES } from '@/common/generation'
import { previewRandom, shadeColor } from './color'
import { STYLE_PATTERNS } from './patterns'
import { STYLE_SCENES } from './scenes'

// 128 moved halfway to 255 is 191.5, rounded to 192 or c0; amounts beyond 1 count as 1.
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

// Paths start at the working directory. The id stands in both lists so that a failure names its
// style.
test('every style has its picture, and names a scene and a treatment that exist', () => {
  for (const { id, preview } of VIDEO_STYLES)
    expect([
      id,
      existsSync(`resources/public/style-previews/${id}.webp`),
      preview.scene in STYLE_SCENES,
      preview.pattern in STYLE_PATTERNS || preview.pattern === 'none',
    ]).toEqual([id, true, true, true])
})

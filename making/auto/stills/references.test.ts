/*
 * Checks which pictures an engine gets to see of a shot, and in what order, as its limit shrinks
 * or a look of the film competes for a place.
 */
import { expect, test } from 'vitest'
import type { ReferenceImage } from '@/making/generation'
import { referencesFor, type SheetReference } from './references'

/**
 * The label doubles as the picture data, so the result can be read as a row of names.
 */
const named = (label: string) => ({ label, base64: label, mimeType: 'image/png', dataUrl: '' })
const pack: SheetReference[] = [
  { ...named('Anna'), of: 'person' },
  { ...named('Ben'), of: 'person' },
  { ...named('jar'), of: 'object' },
  { ...named('yard'), of: 'place' },
]
const before = named('before')
const look = named('look')

function seen(maxRefImages: number, styles: ReferenceImage[], more = {}) {
  const shown = {
    pack,
    memory: [before],
    styleFrames: styles,
    lookFrame: styles[0] ?? null,
    isClosing: false,
  }
  const engine = { refImages: maxRefImages > 0, maxRefImages }
  const names = referencesFor({ ...shown, ...more }, engine).map(({ base64 }) => base64)
  return names.slice(0, maxRefImages).join(' ')
}

// With a limit of 3, Anna and jar fill all but one place and `before` gets the last, unless a look
// claims it. With 6 everything fits, so nothing is cut and the memory goes to the end.
test.each([
  [3, [], 'Anna jar before'],
  [3, [look], 'Anna jar look'],
  [6, [look], 'Anna jar Ben yard look before'],
  [1, [], 'Anna'],
  [0, [], ''],
])('an engine that looks at %i pictures sees the most telling ones', (limit, styles, expected) => {
  expect(seen(limit, styles)).toBe(expected)
})

test('the end of a clip is drawn after its beginning', () => {
  expect(seen(2, [], { isClosing: true })).toMatch(/^before /)
})

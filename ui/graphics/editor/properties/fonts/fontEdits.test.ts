/*
 * Tests that font picks keep the weight and survive late loading, on a real document with only the
 * loader replaced. A pick must be started before its font is released, because starting it is what
 * puts the release function into the map; awaiting it first would never end.
 */
import { expect, test, vi } from 'vitest'
import { textStyleAt } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { textFontEdits } from './fontEdits'

/** Fonts come when the test says so. */
const coming = vi.hoisted(() => new Map<string, () => void>())
// Vitest moves this call above the imports, so the map it uses has to come from vi.hoisted.
vi.mock('@/ui/render/graphics', () => ({
  loadFontSet: ({ families: [font = ''] }: { families: string[] }) =>
    new Promise<void>((come) => coming.set(font, come)),
}))

function title(text: object) {
  const work = new Desk().run('layer.new.text', { layerId: 'T', text: { content: 'Titel', ...text } })
  const edits = textFontEdits(
    (id, params) => void work.run(id, params),
    () => work.doc,
  )
  return { work, edits, style: () => textStyleAt(work.layer('T'), 0) }
}

test('a bold title is bold again after a font that has one weight', async () => {
  const { work, edits, style } = title({ font: 'Inter', weight: 700 })
  const weights = []
  for (const font of ['Anton', 'Montserrat']) {
    const picked = edits.pickFont(work.compId, ['T'], font)
    coming.get(font)!()
    await picked
    weights.push(style().weight)
  }
  // Anton gives 400, yet the 700 has to return with Montserrat.
  expect(weights).toEqual([400, 700])
})

test('a font that comes late does not replace one that was chosen after it', async () => {
  const { work, edits, style } = title({})
  const slow = edits.pickFont(work.compId, ['T'], 'Inter')
  const quick = edits.pickFont(work.compId, ['T'], 'Lobster')
  coming.get('Lobster')!()
  await quick
  expect(style().font).toBe('Lobster')
  // The older pick loads last and must leave the newer font alone.
  coming.get('Inter')!()
  await slow
  expect(style().font).toBe('Lobster')
})

import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { expressionPresets, presetExpression } from '@/ui/render/expressions'
import { ExpressionEditor } from './ExpressionEditor'

const presses = vi.hoisted(() => new Map<unknown, () => void>())
vi.mock('react', async (original) => ({
  ...(await original<typeof import('react')>()),
  useSyncExternalStore: (_: unknown, get: () => unknown) => get(),
}))
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  Modal: ({ children }: { children: unknown }) => children,
  Button: ({ children, onClick }: { children: string; onClick: () => void }) => {
    presses.set(children, onClick)
    return null
  },
}))

test('a motion that was chosen by its name is shown with it, and stays when nothing is written', () => {
  const wiggle = presetExpression(expressionPresets[0]!)
  const onApply = vi.fn()
  const shown = renderToStaticMarkup(
    <ExpressionEditor propertyName="X" currentExpression={wiggle} onApply={onApply} onClose={() => {}} />,
  )
  expect(shown).toContain('>Wiggle</span>')
  presses.get('Anwenden')!()
  presses.get('Clear')!()
  expect(onApply.mock.calls).toEqual([[wiggle], [null]])
})

test.each([
  ['"chor"', '"Chor"', '"chor"'],
  ['"Chor"', '"Chor"', '"chor"'],
  ["'Chor'", '"Chor"', '"chor"'],
  // Nobody can tell which of two is meant.
  ['"anna"', '"anna"', '"anna"'],
  ['"Anna"', '"Anna"', '"Anna"'],
])('code with the clip %s is read with %s and kept with %s', (given, read, kept) => {
  // A nested clip is another one.
  const codeWith = (name: string) => `thisComp.layer(${name}).time - comp("Szene").layer("Chor").time`
  const expressionWith = (name: string) => ({ type: 'custom', params: { __customCode: codeWith(name) } })
  const layers = ['Chor', 'Anna', 'Anna'].map((title) => ({ id: title.toLowerCase(), title }))
  const onApply = vi.fn()
  const props = { propertyName: 'X', context: { comp: { layers } }, onApply, onClose: () => {} }
  const shown = renderToStaticMarkup(
    <ExpressionEditor {...props} currentExpression={expressionWith(given)} />,
  )
  expect(shown.replaceAll('&quot;', '"')).toContain(codeWith(read))
  presses.get('Anwenden')!()
  expect(onApply).toHaveBeenCalledWith(expressionWith(kept))
})

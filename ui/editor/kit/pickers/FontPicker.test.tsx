import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { FontPicker } from './FontPicker'

vi.mock('@/ui/shell/fonts', async (original) => ({
  ...(await original<typeof import('@/ui/shell/fonts')>()),
  useMissingFont: (family: string | null) => family === 'Lobster',
}))

test.each([true, false])('a font that can’t be loaded says so, also in a narrow row: %s', (compact) => {
  const shown = (value: string) =>
    renderToStaticMarkup(<FontPicker {...{ compact, value }} onPick={() => {}} />).includes('role="status"')
  expect([shown('Lobster'), shown('Inter')]).toEqual([true, false])
})

import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { ClipContext } from '../panel/ClipContext'
import { LayerControl } from './LayerControl'

const open = vi.hoisted(() => ({ state: null as unknown }))
vi.mock('@/ui/editor/state', async (original) => ({
  ...(await original<typeof import('@/ui/editor/state')>()),
  useEditorSelector: (choose: (state: unknown) => unknown) => choose(open.state),
}))

test.each([
  ['the second piece of a photo that was cut', ['early', 'late'], 'Foto danach'],
  ['a photo that is gone', 'gone', 'Fehlt'],
  ['nothing', undefined, 'Keine'],
])('an effect that looks at %s says so', (_, value, said) => {
  const photos = [clip('early', 0, 4, { title: 'Foto davor' }), clip('late', 4, 4, { title: 'Foto danach' })]
  const film = clip('film', 4, 4)
  open.state = project([track('photos', photos), track('film', [film])])
  const page = renderToStaticMarkup(
    <ClipContext value={{ clip: film } as never}>
      <LayerControl label="Ebene" value={value} onChange={() => {}} />
    </ClipContext>,
  )
  expect(page).toContain(`>${said}<`)
})

import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { ClipProps } from '@/common/project'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { ColorSection } from './PaintSections'
import { TextStyleCard } from './StyleCard'
import { captureTextStyle } from './styles'

interface Row {
  onChange(color: string): void
  opacity?: number
}
const shown = vi.hoisted(() => ({ row: null as unknown }))
vi.mock('@/ui/editor/kit', async (original) => ({
  ...(await original<typeof import('@/ui/editor/kit')>()),
  ColorRow: (row: { label: string }) => {
    if (row.label === 'Schriftfarbe') shown.row = row
    return null
  },
}))

test.each<[string, ClipProps, ClipProps]>([
  ['plain letters', { colorOpacity: 50 }, { colorOpacity: 50 }],
  ['a gradient', { fillGradientEnabled: true }, { fillGradientEnabled: false }],
  ['gold', { textEffect: 'gradient-gold' }, { textEffect: null }],
])('a colour for the letters is seen over %s', (_, props, left) => {
  let state = project([track('t', [clip('T', 0, 4, { type: 'text', props })], { type: 'text' })])
  const editor = {
    getState: () => state,
    apply: (actions: readonly EditorAction[]) => {
      state = run(state, ...actions)
    },
    playhead: { getTime: () => 0 },
  }
  const services = createClipServices(editor as never, clipOf(state, 'T'), () => {})
  renderToStaticMarkup(
    <ClipContext value={services}>
      <ColorSection />
    </ClipContext>,
  )
  const { onChange, opacity } = shown.row as Row
  expect(opacity).toBe(props.colorOpacity)
  onChange('#ff0000')
  expect(clipOf(state, 'T').props).toMatchObject({ color: '#ff0000', ...left })
})

test.each<[string, ClipProps, RegExp]>([
  ['faint letters', { colorOpacity: 40 }, /rgba\(255, ?255, ?255, ?0\.4\)/],
  ['a gradient', { fillGradientEnabled: true, fillGradientTop: '#112233' }, /#112233/],
  ['gold', { textEffect: 'gradient-gold' }, /#e2a72e/],
  ['depth', { extrusionDepth: 9, materialColor: '#123456' }, /#123456/],
])('the card of a style that was saved with %s shows them', (_, props, look) => {
  const style = { id: 's', name: 'Chor', category: 'custom', config: captureTextStyle(props) }
  expect(renderToStaticMarkup(<TextStyleCard style={style} isApplied={false} onApply={() => {}} />)).toMatch(
    look,
  )
})

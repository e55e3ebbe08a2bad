import { expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import { MEDIA_LAYERS } from './MediaLayers'
import type { LayerProps } from './types'

test('a coloured area fades with its transitions and animations', () => {
  const clip = { id: 'c', props: { opacity: 80, solidColor: '#123456' } } as unknown as ActiveClip
  const style = { opacity: 0.2, transform: '' }
  const drawn = MEDIA_LAYERS.solid.Layer({ clip, style } as LayerProps)
  expect(drawn.props.style).toEqual({ ...style, background: '#123456' })
})

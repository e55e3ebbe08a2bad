import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import { ClipMask } from './ClipMask'
import type { Scene } from './scene'

test('the mask of a title that is held at an edge lies on the title', () => {
  const props = { mask: { enabled: true, presetId: 'circle' }, responsive: { anchorX: 'left', marginX: 10 } }
  const clip = { id: 't', layerKey: 't', type: 'text', start: 0, duration: 4, props } as unknown as ActiveClip
  const scene = { width: 1000, height: 500, time: 1, fps: 30, clips: [clip], tracks: [] } as unknown as Scene
  const drawn = renderToStaticMarkup(
    <ClipMask clip={clip} scene={scene} transform="rotate(5deg)">
      {() => 'Titel'}
    </ClipMask>,
  )
  expect(drawn).toContain('transform:translate(-400px, 0px) rotate(5deg)')
})

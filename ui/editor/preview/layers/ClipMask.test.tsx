import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { pinTransform } from '@/common/motion'
import type { ActiveClip } from '@/common/timeline'
import { ClipMask } from './ClipMask'
import type { Scene } from './scene'

const mask = { enabled: true, presetId: 'circle' }

function drawn(more: object, transform: string) {
  const clip = { id: 't', layerKey: 't', start: 0, duration: 4, ...more } as unknown as ActiveClip
  const scene = { width: 1000, height: 500, time: 1, fps: 30, clips: [clip], tracks: [] } as unknown as Scene
  return renderToStaticMarkup(
    <ClipMask clip={clip} scene={scene} transform={transform} takesMask>
      {(cut) => <p style={cut}>Titel</p>}
    </ClipMask>,
  )
}

test('the mask of a title that is held at an edge lies on the title', () => {
  const props = { mask, responsive: { anchorX: 'left', marginX: 10 } }
  expect(drawn({ type: 'text', props }, 'rotate(5deg)')).toContain(
    'transform:translate(-400px, 0px) rotate(5deg)',
  )
})

test('a film that is pinned to a screen in the picture is tilted with its mask', () => {
  const corners = [20, 15, 90, 5, 80, 90, 10, 85]
  const pin = Object.fromEntries(
    ['TLX', 'TLY', 'TRX', 'TRY', 'BRX', 'BRY', 'BLX', 'BLY'].map((name, i) => [
      `cornerPin${name}`,
      corners[i],
    ]),
  )
  const transform = pinTransform(pin, { width: 1000, height: 500 })
  expect(drawn({ type: 'video', props: { ...pin, mask } }, transform)).toMatch(/<p style="mask-image:url/)
})

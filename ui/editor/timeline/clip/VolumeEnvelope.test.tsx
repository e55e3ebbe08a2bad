import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { clip } from '@/common/editing/testing'
import { EnvelopeShape } from './VolumeEnvelope'

test('a volume that is held jumps where the sound does', () => {
  const volume = [
    { time: 0, value: 100, easing: 'hold' as const },
    { time: 2, value: 0 },
    { time: 4, value: 200 },
  ]
  const drawn = renderToStaticMarkup(<EnvelopeShape clip={clip('song', 0, 4, { keyframes: { volume } })} />)
  expect(/<polyline points="([^"]*)"/.exec(drawn)?.[1]).toBe('0,50 50,50 50,100 100,0')
})

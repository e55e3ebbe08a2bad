import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { clip } from '@/common/editing/testing'
import { StageContext } from '../stage'
import { EnvelopeShape, VolumeEnvelopeEditor } from './VolumeEnvelope'

test('a volume that is held jumps where the sound does', () => {
  const volume = [
    { time: 0, value: 100, easing: 'hold' as const },
    { time: 2, value: 0 },
    { time: 4, value: 200 },
  ]
  const drawn = renderToStaticMarkup(<EnvelopeShape clip={clip('song', 0, 4, { keyframes: { volume } })} />)
  expect(/<polyline points="([^"]*)"/.exec(drawn)?.[1]).toBe('0,50 50,50 50,100 100,0')
})

test('Entf on a dot of the volume means that, and not the chosen sound', () => {
  const song = clip('song', 0, 4, { keyframes: { volume: [1, 2].map((time) => ({ time, value: 50 })) } })
  const page = renderToStaticMarkup(
    <StageContext value={{ editor: {} } as never}>
      <VolumeEnvelopeEditor clip={song} locked={false} />
    </StageContext>,
  )
  expect(page.match(/<button[^>]+data-owns-keys="Delete Backspace"/g)).toHaveLength(2)
})
